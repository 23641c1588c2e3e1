// The payment providers, as owners set them up. Their keys lie sealed in the server's folder, and no answer ever has one.
// Test operation needs none; for live operation nobody would answer here, so that it can't be switched on.
import { boolean, type InferOutput, object, record, string } from 'valibot';
import {
  type Mode,
  type PaymentProviderEntry,
  PROVIDERS,
  type Provider,
  type ProviderChange,
  SUPPORT_LINK_LENGTH,
  type SupportPaymentLinks,
} from '../../app/shared/console/billing-actions.ts';
import { fileSecrets } from '../../platform/system/key-secrets.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { hashOf } from '../hash.ts';
import { changedMeanwhile, type Setting } from '../settings.ts';
import { publicAddress } from './billing-settings.ts';
import { MODE, PROVIDER_NAMES } from './invoices.ts';

/** The keys that each provider needs to take real money, and those that it takes besides. */
const KEYS: Readonly<Record<Provider, Readonly<Record<'needed' | 'more', readonly string[]>>>> = {
  stripe: { needed: ['secretKey', 'webhookSecret'], more: ['identityWebhookSecret', 'paymentMethodConfiguration'] },
  paypal: { needed: ['clientId', 'clientSecret', 'webhookId', 'planId'], more: [] },
};

const ACCESS = object({ enabled: boolean(), keys: record(string(), string()) });
type Access = InferOutput<typeof ACCESS>;

export const SUPPORT_LINKS = { Stripe: publicAddress(SUPPORT_LINK_LENGTH), PayPal: publicAddress(SUPPORT_LINK_LENGTH) };

export interface AccessState {
  readonly mode: Mode;
  readonly enabled: boolean;
  /** The names of the keys that are kept. */
  readonly keys: readonly string[];
  /** Keys that were there before, and have other values now. */
  readonly replaced?: readonly string[];
}

export interface Providers {
  /** The providers with which one can pay now. */
  open(): readonly Provider[];
  entries(): readonly PaymentProviderEntry[];
  change(wanted: Extract<ProviderChange, { readonly provider: Provider }>): {
    readonly before: AccessState;
    readonly after: AccessState;
  };
  readonly support: Setting<SupportPaymentLinks['links'] & Readonly<Record<'Stripe' | 'PayPal', string>>>;
}

export function createProviders({ settings, folder }: Pick<Ground, 'settings' | 'folder'>): Providers {
  const secrets = fileSecrets(folder);
  const accessOf = (provider: Provider, mode: Mode) =>
    settings.of(`payments-${provider}-${mode}`, ACCESS, { enabled: provider === 'stripe' && mode === MODE, keys: {} });

  /** A key that can't be opened any more counts as missing. */
  function unsealed(sealed: string | undefined): string | undefined {
    if (sealed === undefined) return undefined;
    try {
      return secrets.unseal(Buffer.from(sealed, 'base64'));
    } catch {
      return undefined;
    }
  }
  const isSetUp = (provider: Provider, mode: Mode, { keys }: Access) =>
    mode === MODE || KEYS[provider].needed.every((name) => unsealed(keys[name]) !== undefined);
  const stateOf = (mode: Mode, { enabled, keys }: Access): AccessState => ({ mode, enabled, keys: Object.keys(keys) });

  function entry(provider: Provider): PaymentProviderEntry {
    const modeState = (mode: Mode) => {
      const { revision, values } = accessOf(provider, mode).now();
      return { enabled: values.enabled, configured: isSetUp(provider, mode, values), revision };
    };
    const modes = { test: modeState('test'), live: modeState('live') };
    const { keys } = accessOf(provider, MODE).now().values;
    // The fingerprint is made of the sealed keys: no guess at a key can be checked by it.
    const sealedKeys = Object.values(keys).join();
    return {
      id: provider,
      name: PROVIDER_NAMES[provider],
      ...modes[MODE],
      mode: MODE,
      ...(sealedKeys && { fingerprint: hashOf(sealedKeys).slice(0, 8) }),
      methods: ['Testzahlung ohne Geld'],
      modes,
      activeRevision: modes[MODE].revision,
    };
  }

  return {
    open: () => PROVIDERS.filter((provider) => accessOf(provider, MODE).now().values.enabled),
    entries: () => PROVIDERS.map(entry),
    change({ provider, revision, activeRevision, mode, enabled, credentials }) {
      const { needed, more } = KEYS[provider];
      if (Object.keys(credentials).some((name) => !needed.includes(name) && !more.includes(name))) {
        throw Refused.of('Dieses Zugangsfeld kennt der Anbieter nicht.');
      }
      if (mode !== MODE && enabled) {
        // This is no conflict: nothing newer would help to load.
        throw Refused.of('Der Produktivbetrieb lässt sich hier nicht einschalten: Dieser Server hat nur Testanbieter.');
      }
      const access = accessOf(provider, mode);
      const { keys } = access.now().values;
      const typed = Object.entries(credentials)
        .map(([name, value]) => [name, value.trim()] as const)
        .filter(([name, value]) => value && unsealed(keys[name]) !== value)
        .map(([name, value]) => [name, Buffer.from(secrets.seal(value)).toString('base64')]);
      const wanted = { enabled, keys: { ...keys, ...Object.fromEntries(typed) } };
      const isNews = typed.length > 0 || enabled !== access.now().values.enabled;
      if (isNews && activeRevision !== accessOf(provider, MODE).now().revision) throw changedMeanwhile();
      const { before, after } = access.change(revision, wanted);
      const replaced = typed.flatMap(([name = '']) => (name in keys ? [name] : []));
      return {
        before: stateOf(mode, before),
        after: { ...stateOf(mode, after), ...(replaced.length > 0 && { replaced }) },
      };
    },
    support: settings.of('support-links', object(SUPPORT_LINKS), { Stripe: '', PayPal: '' }),
  };
}
