// The one thing that a message may offer to do. It happens only when somebody presses its button.
import { isRecord } from '../../../shared/is-record.ts';
import { pageFor } from '../../../shared/site-pages.ts';
import { type MessageAction, safeLink } from '../../../shared/support/service-messages.ts';
import type { Language } from '../../../shared/texts/language.ts';
import type { ClientState, ControllerOptions, MessageBridge } from './host.ts';

const REQUESTS = {
  'app-repair': 'open-repair',
  'check-update': 'find-update',
  'open-updates': 'open-updates',
} as const;

interface ActionParts extends Pick<ControllerOptions, 'openHelp' | 'onlyLinks'> {
  readonly language: Language;
  readonly bridge: MessageBridge | undefined;
  client(): ClientState | undefined;
}

export interface Actions {
  isSupported(action: MessageAction): boolean;
  /** Fails when the action can't be confirmed, with the reason where there is one. */
  run(action: MessageAction): Promise<void>;
}

export function createActions({ bridge, language, client, openHelp, onlyLinks }: ActionParts): Actions {
  async function request(name: string, value?: unknown): Promise<void> {
    const reply = await bridge?.call(name, value);
    if (!isRecord(reply) || reply.ok !== true) throw new Error(isRecord(reply) ? String(reply.error ?? '') : '');
  }

  function isSupported({ kind }: MessageAction): boolean {
    if (kind === 'none' || kind === 'link') return true;
    if (onlyLinks) return false;
    if (kind === 'open-help') return openHelp !== undefined;
    const { appRepair, nativeWindows } = client()?.capabilities ?? {};
    return bridge !== undefined && (kind !== 'app-repair' || (appRepair === 1 && nativeWindows === true));
  }

  return {
    isSupported,
    async run(action) {
      switch (action.kind) {
        case 'none':
          return;
        case 'open-help':
          await openHelp?.();
          return;
        case 'link': {
          const link = safeLink(action.href);
          if (!link) throw new Error('');
          const address = pageFor(language, link);
          if (bridge) await request('open-share-service', address);
          else window.open(address, '_blank', 'noopener,noreferrer');
          return;
        }
        default:
          await request(REQUESTS[action.kind]);
      }
    },
  };
}
