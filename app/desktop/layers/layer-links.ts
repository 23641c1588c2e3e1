// Links to what stands in Second Layers and conversations: opening those of others, and giving away one's own.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import { clipboardShare } from '../../shared/addresses/share-links.ts';
import { parseTarget, type ShareKind, type ShareTarget, shareTarget } from '../../shared/addresses/share-target.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import { isRecord } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import type { LayerTarget } from '../../shared/workspace/workspace.ts';
import { answer, type HandlersOf, unchecked } from '../windows/handlers.ts';
import type { Turns } from '../windows/turns.ts';
import type { LayerRequests } from './layer-requests.ts';

export interface LayerLinkParts {
  readonly request: LayerRequests['request'];
  windowOf(key: WindowKey): ShellWindow | undefined;
  /** Who is signed in, and where. */
  owner(): string;
  readonly turns: Pick<Turns, 'take' | 'hasWritten'>;
  /** Brings a target to where it belongs. `turn` tells when somebody wished for it, and `link` how. */
  route(target: LayerTarget, turn?: number, link?: string): void;
}

export interface LayerLinks {
  readonly requests: HandlersOf<'open-link' | 'copy-share-link' | 'copy-share-text'>;
  /** Opens a link from outside the app. False when it is none of ours. */
  accept(link: string): boolean;
}

const GONE = 'Dieser geteilte Inhalt ist nicht verfügbar.';

export function createLayerLinks(parts: LayerLinkParts): LayerLinks {
  /** Asks the server what a public link names: nobody else knows. */
  async function ask(kind: ShareKind, id: string): Promise<LayerTarget> {
    const { target } = await parts.request({ action: 'public-share-resolve', kind, id });
    if (!isRecord(target) || typeof target.type !== 'string' || target.type === 'public-share')
      throw new UserError(GONE);
    return target as unknown as LayerTarget;
  }
  async function resolve(target: ShareTarget): Promise<LayerTarget> {
    if (target.type === 'public-share') return ask(target.kind, target.id);
    if (target.type === 'messages') return target;
    // So the layer's tab has an address and a name from the start. If it can't be opened, its own place tells why.
    const { url, title } = await ask('layer', target.id).catch((): Partial<LayerTarget> => ({}));
    return { ...target, ...(url ? { url, title: title ?? '' } : {}) };
  }

  const copy = async (text: string, key: WindowKey) => (parts.windowOf(key) ?? parts.windowOf('main'))?.copy(text);

  return {
    requests: {
      'open-link': unchecked((link) =>
        answer(async () => {
          const target = parseTarget(link);
          if (!target) throw new UserError('Bitte einen gültigen Tivora-Teilen-Link eingeben.');
          const owner = parts.owner();
          const turn = parts.turns.take();
          const found = await resolve(target);
          // The target would open among the pages of whoever is signed in now.
          if (parts.owner() !== owner) throw new UserError('Die Anmeldung wurde geändert. Bitte erneut öffnen.');
          const isLate = parts.turns.hasWritten(turn);
          parts.route(found, turn, String(link));
          return { ok: true as const, ...(isLate ? { behind: true as const } : {}) };
        }),
      ),
      'copy-share-link': unchecked((target, key) =>
        answer(async () => {
          const url = shareTarget(target);
          await copy(url, key);
          return { ok: true as const, url };
        }),
      ),
      'copy-share-text': unchecked((value, key) =>
        answer(async () => {
          await copy(clipboardShare(value), key);
          return { ok: true as const };
        }),
      ),
    },
    accept(link) {
      const target = parseTarget(link);
      if (!target) return false;
      const turn = parts.turns.take();
      resolve(target)
        .then((found) => parts.route(found, turn, link))
        .catch((error: unknown) => {
          const message = (error instanceof UserError && error.message) || GONE;
          parts.route({ type: 'share-error', message });
        });
      return true;
    },
  };
}
