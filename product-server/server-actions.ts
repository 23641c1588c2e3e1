// The server's actions: all of them, joined to the endpoint of the Second Layers.
import { array, boolean, exactOptional, maxLength, object, picklist, pipe, string } from 'valibot';
import { withoutWww } from '../app/shared/addresses/hosts.ts';
import { cleanText } from '../app/shared/clean-text.ts';
import { UPLOAD_BYTES } from '../app/shared/layers/media-type.ts';
import { layerFor } from '../app/shared/layers/second-layer.ts';
import { SERVER_ACTIONS, type ServerActions } from '../app/shared/server-actions.ts';
import { type Answers, answerActions, callerIn, SIGNED_OUT } from './actions.ts';
import { consoleAnswers } from './console/console-answers.ts';
import { conversationAnswers } from './conversations/conversation-answers.ts';
import { createRights } from './conversations/rights.ts';
import { type OpenEndpoint, Refused } from './endpoint.ts';
import { createBoard } from './layers/board.ts';
import { boardAnswers } from './layers/board-answers.ts';
import { createDashboard } from './layers/dashboard.ts';
import { meetingAnswers } from './layers/meeting-answers.ts';
import { summariesOf } from './layers/ratings.ts';
import { sendFile } from './layers/send-file.ts';
import { createUploads } from './layers/uploads.ts';
import { writingAnswers } from './layers/writing-answers.ts';
import { behindGates } from './levels/gates.ts';
import { levelAnswers } from './levels/level-answers.ts';
import { moderationAnswers } from './moderation/moderation-answers.ts';
import { isForm } from './multipart.ts';
import { pagesAnswers } from './pages/pages-answers.ts';
import { peopleAnswers } from './people/people-answers.ts';
import { createRateLimit } from './rate-limits.ts';
import { id, layerId, offset } from './schemas.ts';
import { createSharedItems } from './sharing/public-items.ts';
import { shareAnswers } from './sharing/share-answers.ts';
import { messageAnswers } from './support/message-answers.ts';

const PAGE_TITLE_LENGTH = 300;
const HOUR = 3_600_000;
/** Each page that nobody opened before is written down for good, and anybody can make up addresses. */
const NEW_PAGES_AN_HOUR = 10_000;
const layers = array(layerId);
const flag = exactOptional(boolean());

export const openLayers: OpenEndpoint = (ground) => {
  const { pages, preferences, presence, keepsakes, files, notifications } = ground.layers;
  const dashboard = createDashboard(ground);
  const board = createBoard(ground);
  const rights = createRights(ground, ground.people.consent);
  const newPages = createRateLimit(ground.clock, NEW_PAGES_AN_HOUR, HOUR);

  const answers: Answers<ServerActions, typeof SERVER_ACTIONS> = {
    ...boardAnswers(ground, board),
    ...writingAnswers(ground),
    ...meetingAnswers(ground, board),
    ...conversationAnswers(ground, rights),
    ...peopleAnswers(ground, rights, createSharedItems(ground)),
    ...levelAnswers(ground),
    ...shareAnswers(ground),
    ...moderationAnswers(ground),
    ...pagesAnswers(ground),
    ...messageAnswers(ground),
    ...consoleAnswers(ground),
    open: {
      takes: object({ url: exactOptional(string()), title: exactOptional(string()), layer: exactOptional(layerId) }),
      async run({ url, title, layer = '' }, { member, anonymous, network }) {
        const identity = url === undefined ? undefined : layerFor(url);
        if (identity === null) throw new Refused('Bitte eine öffentliche Webseite wählen.');
        if (identity && !pages.known(identity.id)) newPages.pass(member?.id ?? network, 'Der Server ist ausgelastet.');
        const page = identity ? pages.open(identity) : pages.find(layer);
        const called = cleanText(title, PAGE_TITLE_LENGTH);
        // The app names a page by its host until it knows better. Published like that, it would be called so for good.
        const own = withoutWww(called) === new URL(page.url).hostname ? '' : called;
        if (own && member && !anonymous) pages.call(page.id, member, own);
        const before = member && pages.calledBy(page.id, member);
        return {
          layer: { id: page.id, url: page.url, title: own || before || page.title },
          revision: page.revision,
          stars: (await summariesOf(ground.search, [{ kind: 'website', target: page.id }]))('website', page.id),
          layout: member ? keepsakes.layout(member.id, page.id) : null,
          ...(member ? { prefs: preferences.of(member.id) } : {}),
        };
      },
    },
    'layer-revision': {
      takes: object({ layer: layerId }),
      run: ({ layer }) => ({ revision: pages.find(layer).revision }),
    },
    // Presence has told already.
    'layer-release': { takes: object({ layer: layerId }), run: () => ({}) },

    presence: {
      takes: object({
        device: id,
        activity: exactOptional(
          pipe(array(object({ layer: layerId, place: picklist(['layer', 'website', 'chat']) })), maxLength(12)),
        ),
        chatOnline: flag,
        website: pipe(layers, maxLength(200)),
        layer: layers,
      }),
      run(report, { member, anonymous, token }) {
        presence.report(member.id, report, anonymous, token);
        return { prefs: preferences.of(member.id) };
      },
    },
    'anonymous-mode': {
      takes: object({ value: boolean(), device: id }),
      run({ value, device }, { member, token }) {
        presence.readAnonymously(member.id, device, value, token);
        return {};
      },
    },
    prefs: {
      takes: object({
        prefs: object({
          visible: flag,
          websiteVisible: flag,
          layerVisible: flag,
          shareActivity: flag,
          replies: flag,
          mentions: flag,
          messages: flag,
          invitations: flag,
        }),
      }),
      run: ({ prefs }, { member }) => ({ prefs: preferences.change(member.id, prefs) }),
    },
    notifications: {
      takes: object({ offset: exactOptional(offset) }),
      run: ({ offset = 0 }, { member }) =>
        offset === 0 ? notifications.newest(member.id) : notifications.of(member.id, offset),
    },

    dashboard: {
      takes: object({ pageIds: pipe(layers, maxLength(200)) }),
      run: ({ pageIds }, { member }) => dashboard(pageIds, member?.id),
    },
  };
  const act = answerActions(SERVER_ACTIONS, behindGates(ground, answers), ground);
  const upload = createUploads(ground, rights);
  const tidy = () => void files.tidy().catch(console.error);
  const tidying = setInterval(tidy, HOUR).unref();
  tidy();
  return {
    path: '/layers.php',
    // For the longest list of pages that somebody keeps. All else takes less.
    limit: 2_097_152,
    formLimit: UPLOAD_BYTES + 65_536,
    keepsFilesOnDisk: true,
    close: () => clearInterval(tidying),
    async answer(request) {
      const { method, headers } = request;
      if (method !== 'GET' && !isForm(headers['content-type'])) return await act(request);
      const { member, token } = callerIn(request, ground.memberOf);
      if (method === 'GET') {
        const file = await sendFile(files, request, member, { talks: rights, people: ground.people.rights });
        return { ...file, onlyRead: true };
      }
      if (!member) throw new Refused(SIGNED_OUT, 401);
      return { body: { ok: true, ...(await upload(request, { member, token })) } };
    },
  };
};
