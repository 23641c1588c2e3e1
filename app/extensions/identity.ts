// Who this browser profile is for the app: a lasting id, and the browser's name.
import type { BrowserApi } from './browser-api.ts';

export const BROWSERS = ['Brave', 'Chrome', 'Edge', 'Firefox', 'Opera', 'Vivaldi'] as const;
const SIGNS: readonly (readonly [sign: string, name: string])[] = [
  ['Edg/', 'Edge'],
  ['Firefox/', 'Firefox'],
  ['OPR/', 'Opera'],
  ['Vivaldi/', 'Vivaldi'],
];

interface Brands extends Navigator {
  readonly userAgentData?: { readonly brands: readonly { readonly brand: string }[] };
  readonly brave?: { isBrave(): Promise<boolean> };
}

export async function isBrave(): Promise<boolean> {
  const { userAgentData, brave } = navigator as Brands;
  if (userAgentData?.brands.some(({ brand }) => brand === 'Brave')) return true;
  return (await brave?.isBrave().catch(() => false)) ?? false;
}

export function createIdentity(api: BrowserApi) {
  const fromAgent = SIGNS.find(([sign]) => navigator.userAgent.includes(sign))?.[1] ?? 'Chrome';
  let name = fromAgent;
  let id: Promise<string> | undefined;

  async function findId(): Promise<string> {
    const { clientId } = await api.storage.local.get(['clientId']);
    if (typeof clientId === 'string' && /^[\w-]{8,64}$/.test(clientId)) return clientId;
    const made = crypto.randomUUID();
    await api.storage.local.set({ clientId: made });
    return made;
  }

  return {
    name: () => name,
    /** Finds out the browser's name. The user's own word counts most. */
    async identify(): Promise<void> {
      const { browserLabel, detectedBrowser } = await api.storage.local.get(['browserLabel', 'detectedBrowser']);
      const chosen = BROWSERS.find((known) => known === browserLabel);
      name = chosen ?? (detectedBrowser === 'Brave' || (await isBrave()) ? 'Brave' : fromAgent);
    },
    clientId(): Promise<string> {
      id ??= findId().catch((error) => {
        id = undefined;
        throw error;
      });
      return id;
    },
  };
}

export type Identity = ReturnType<typeof createIdentity>;
