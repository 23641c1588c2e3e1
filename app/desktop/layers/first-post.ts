// The wish to write on a page, carried over the sign-in that it needs: one at a time, and only for a while.
import { randomBytes } from 'node:crypto';
import type { FirstPost, WindowKey } from '../../shared/app-state.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import { layerFor } from '../../shared/layers/second-layer.ts';
import type { Events } from '../../shared/requests.ts';
import { isServerId } from '../../shared/server-ids.ts';
import { UserError } from '../../shared/user-error.ts';
import { layerOf } from '../../shared/workspace/layer-tabs.ts';
import type { LayerTarget } from '../../shared/workspace/workspace.ts';
import { isSignedIn } from '../settings/account-session.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { ConfirmPage } from '../website/page-confirmation.ts';
import { answer, type HandlersOf, unchecked } from '../windows/handlers.ts';
import type { Turns } from '../windows/turns.ts';
import type { EmbeddedLayers } from './embedded-layers.ts';

const LIFETIME = 30 * 60_000;
const UNCONFIRMED = 'Die ursprüngliche Seite konnte nicht bestätigt werden.';

interface PostIntent {
  /** The account that the wish belongs to; null for a guest's, until they have signed in. */
  owner: string | null;
  readonly server: string;
  /** When somebody wished it. */
  readonly at: number;
  readonly view: FirstPost;
}

export interface FirstPostParts {
  readonly config: AppSettings;
  openLayer: EmbeddedLayers['openLayer'];
  readonly turns: Pick<Turns, 'take' | 'hasWritten'>;
  /** The target of a Second Layer's window. */
  windowTarget(key: WindowKey): LayerTarget | undefined;
  confirmPage: ConfirmPage;
  showMain(): void;
  openAccount(context: Events['open-account']): void;
  now?(): number;
}

export interface FirstPosts {
  /** The wish of whoever is signed in. */
  current(): FirstPost | null;
  /** Somebody signed in or out. Anyone who wanted to write as a guest now can. */
  profileChanged(): void;
  readonly requests: HandlersOf<'open-account' | 'confirm-first-post' | 'continue-draft'>;
}

export function createFirstPosts(parts: FirstPostParts): FirstPosts {
  const { config, now = Date.now } = parts;
  let intent: PostIntent | undefined;

  const account = () => (isSignedIn(config) ? config.account?.id : undefined);

  function active(): PostIntent | undefined {
    if (intent && (Math.abs(now() - intent.at) >= LIFETIME || intent.server !== config.serverUrl)) intent = undefined;
    return intent;
  }

  function wish(url: string, owner: string | null, editPost?: string): void {
    const id = randomBytes(16).toString('hex');
    const view = { id, url, ...(editPost ? { editPost } : {}) };
    intent = { owner, server: config.serverUrl, at: now(), view };
  }

  const open = (url: string, isConfirmed = true, turn = parts.turns.take()) =>
    parts.openLayer({ type: 'page', page: { url, title: new URL(url).hostname } }, { verified: isConfirmed, turn });

  const current = () => {
    const known = active();
    return known?.owner && known.owner === account() ? known.view : null;
  };

  async function continueDraft(url: unknown, content: unknown) {
    const layer = layerFor(url);
    if (!layer || (content !== undefined && !isServerId(content))) {
      throw new UserError('Der Entwurf gehört zu keiner verfügbaren öffentlichen Seite.');
    }
    const owner = account();
    const server = config.serverUrl;
    const turn = parts.turns.take();
    // A website may guard itself against everything but browsers: people write about it all the same.
    const checked = await parts.confirmPage(layer.url, { allowUnconfirmedPublic: true });
    const page = checked.ok ? checked.url : checked.unconfirmedPublicUrl;
    if (layerFor(page)?.id !== layer.id || !owner || account() !== owner || config.serverUrl !== server) {
      throw new UserError(UNCONFIRMED);
    }
    // Anyone who writes elsewhere by now finds the page behind its tabs, and the draft where it was.
    if (parts.turns.hasWritten(turn)) return open(layer.url, false, turn);
    wish(layer.url, owner, content);
    const opened = await open(layer.url);
    parts.showMain();
    return opened;
  }

  return {
    current,
    profileChanged() {
      const activeIntent = active();
      const owner = account();
      if (!activeIntent) return;
      if (!owner || (activeIntent.owner !== null && activeIntent.owner !== owner)) intent = undefined;
      else if (!config.anonymous) {
        activeIntent.owner = owner;
        // The wish's page may be private by today's rules: then there is nothing to open.
        void answer(() => open(activeIntent.view.url));
      }
    },
    requests: {
      'open-account': unchecked((value, from) => {
        const isPost = isRecord(value) && value.intent === 'first-post';
        if (isPost) {
          const layer = layerFor(value.target);
          const shown = from === 'embedded' ? config.workspace.layerTarget : parts.windowTarget(from);
          if (!layer || layer.id !== layerOf(shown)) {
            return { ok: false, error: 'Öffne zuerst den Second Layer der gewünschten Seite.' };
          }
          wish(layer.url, null);
        }
        parts.showMain();
        parts.openAccount(isPost ? { intent: 'first-post' } : undefined);
        return { ok: true };
      }),
      'confirm-first-post': unchecked((value, from) => {
        const url = isRecord(value) ? layerFor(value.url)?.url : undefined;
        if (from !== 'embedded' || !url || current()?.url !== url) return { ok: false };
        intent = undefined;
        return { ok: true };
      }),
      'continue-draft': unchecked((value, from) =>
        answer(async () => {
          if (from !== 'main' || account() === undefined || config.anonymous) {
            throw new UserError('Melde dich zum Weiterschreiben mit deinem Konto an.');
          }
          const { url, content } = fieldsOf(value);
          // The draft of a new post names no content.
          return continueDraft(url, content || undefined);
        }),
      ),
    },
  };
}
