// The server's actions: all of them, joined to the endpoint of the Second Layers.
import type { Trait } from '../app/shared/action-traits.ts';
import { UPLOAD_BYTES } from '../app/shared/layers/media-type.ts';
import { SERVER_ACTIONS, type ServerActions } from '../app/shared/server-actions.ts';
import { type Answers, answerActions, callerIn, SIGNED_OUT } from './actions.ts';
import { consoleAnswers } from './console/console-answers.ts';
import { conversationAnswers } from './conversations/conversation-answers.ts';
import { type ConversationRights, createRights } from './conversations/rights.ts';
import { forOperators, type Ground, type OpenEndpoint, Refused } from './endpoint.ts';
import { layerAnswers } from './layers/actions.ts';
import { sendFile } from './layers/send-file.ts';
import { createUploads } from './layers/uploads.ts';
import { behindGates } from './levels/gates.ts';
import { levelAnswers } from './levels/level-answers.ts';
import { moderationAnswers } from './moderation/moderation-answers.ts';
import { isForm } from './multipart.ts';
import { pagesAnswers } from './pages/pages-answers.ts';
import { peopleAnswers } from './people/people-answers.ts';
import { createSharedItems } from './sharing/public-items.ts';
import { shareAnswers } from './sharing/share-answers.ts';
import { messageAnswers } from './support/message-answers.ts';
import { untilWritable } from './writable.ts';

const HOUR = 3_600_000;
/** In bytes. The rows of the actions count characters, whatever alphabet they are of: each takes up to three. */
const LONGEST = 3 * Math.max(...Object.values<Trait>(SERVER_ACTIONS).map(({ length = 0 }) => length));

export const serverAnswers = (
  ground: Ground,
  rights: ConversationRights,
): Answers<ServerActions, typeof SERVER_ACTIONS> => ({
  ...layerAnswers(ground),
  ...conversationAnswers(ground, rights),
  ...peopleAnswers(ground, rights, createSharedItems(ground)),
  ...levelAnswers(ground),
  ...shareAnswers(ground),
  ...moderationAnswers(ground),
  ...pagesAnswers(ground),
  ...messageAnswers(ground),
  ...consoleAnswers(forOperators(ground)),
});

export const openLayers: OpenEndpoint = (ground) => {
  const { files } = ground.layers;
  const rights = createRights(ground, ground.people.consent);
  const act = answerActions(SERVER_ACTIONS, behindGates(ground, serverAnswers(ground, rights)), ground);
  const upload = createUploads(ground, rights);
  const cleanUpFiles = () => void files.cleanUp().catch(console.error);
  const cleanUpTimer = setInterval(cleanUpFiles, HOUR).unref();
  cleanUpFiles();
  return {
    path: '/layers.php',
    limit: LONGEST,
    formLimit: UPLOAD_BYTES + 65_536,
    keepsFilesOnDisk: true,
    letsRead: true,
    close: () => clearInterval(cleanUpTimer),
    async answer(request) {
      const { method, headers } = request;
      if (method !== 'GET' && !isForm(headers['content-type'])) return await act(request);
      const { member, token } = callerIn(request, ground.memberOf);
      if (method === 'GET') {
        const file = await sendFile(files, request, member, { talks: rights, people: ground.people.rights });
        return { ...file, onlyRead: true };
      }
      if (!member) throw new Refused(SIGNED_OUT, 401);
      await untilWritable(ground);
      return { body: { ok: true, ...(await upload(request, { member, token })) } };
    },
  };
};
