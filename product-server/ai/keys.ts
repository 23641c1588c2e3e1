// The keys with which services outside are asked: one slot for each purpose, sealed in the server's folder. No answer, no
// log and no copy ever shows one. What can't be opened any more counts as missing.
import { createHmac, randomBytes } from 'node:crypto';
import { boolean, type InferOutput, number, object, string } from 'valibot';
import { fileSecrets } from '../../platform/system/key-secrets.ts';
import type { Ground } from '../endpoint.ts';
import { whole } from '../schemas.ts';
import type { Setting } from '../settings.ts';

const KEY = {
  sealed: string(),
  /** Tells whether the key is still the same one, and helps nobody to guess it. */
  fingerprint: string(),
  projectLabel: string(),
  /** In milliseconds; 0 while there never was one. */
  keyChanged: number(),
};
const NO_KEY = { sealed: '', fingerprint: '', projectLabel: '', keyChanged: 0 };
const plain = object(KEY);
/** How feedback is assessed stands beside its key: whoever looks at an older state of either can't change them. */
const feedback = object({ ...KEY, enabled: boolean(), model: string(), maxDailyCalls: whole(1, 100) });

type Hidden = 'sealed' | 'fingerprint' | 'keyChanged';
interface Records {
  readonly help: InferOutput<typeof plain>;
  readonly 'help-voice': InferOutput<typeof plain>;
  readonly development: InferOutput<typeof plain>;
  readonly feedback: InferOutput<typeof feedback>;
}
export type Slot = keyof Records;
/** What may be shown of a slot. */
export type SlotState<Name extends Slot = Slot> = Omit<Records[Name], 'sealed'> & {
  readonly configured: boolean;
  readonly revision: number;
};
type SlotInfo<Name extends Slot> = Omit<Records[Name], Hidden> & {
  readonly configured: boolean;
  /** When the key was replaced last: of the key itself nothing is told. */
  readonly keyChanged?: string;
};

export interface Keys {
  /** The key, for a call. */
  open(slot: Slot): string | undefined;
  now<Name extends Slot>(slot: Name): SlotState<Name>;
  /**
   * An empty key removes the one that is there; without `key` it stays. The states before and after are for the log.
   */
  change<Name extends Slot>(
    slot: Name,
    revision: number,
    changes: Partial<Omit<Records[Name], Hidden>> & { readonly key?: string },
  ): { readonly before: SlotInfo<Name>; readonly after: SlotInfo<Name> };
}

export function openKeys({ settings, folder, clock }: Pick<Ground, 'settings' | 'folder' | 'clock'>): Keys {
  const secrets = fileSecrets(folder);
  const seal = (text: string) => Buffer.from(secrets.seal(text)).toString('base64');
  function unseal(sealed: string): string | undefined {
    if (!sealed) return undefined;
    try {
      return secrets.unseal(Buffer.from(sealed, 'base64'));
    } catch {
      return undefined;
    }
  }

  const slots: { readonly [Name in Slot]: Setting<Records[Name]> } = {
    help: settings.of('ai-help', plain, NO_KEY),
    'help-voice': settings.of('ai-help-voice', plain, NO_KEY),
    development: settings.of('ai-development', plain, NO_KEY),
    feedback: settings.of('ai-feedback', feedback, { ...NO_KEY, enabled: false, model: '', maxDailyCalls: 10 }),
  };
  const fingerprintSecret = settings.of('ai-fingerprints', object({ sealed: string() }), { sealed: '' });

  function fingerprint(key: string): string {
    const { revision, values } = fingerprintSecret.now();
    let secret = unseal(values.sealed);
    if (secret === undefined) {
      secret = randomBytes(32).toString('hex');
      fingerprintSecret.change(revision, { sealed: seal(secret) });
    }
    return createHmac('sha256', secret).update(key).digest('hex').slice(0, 12);
  }
  function withoutSecrets<Name extends Slot>({
    sealed,
    fingerprint: _,
    keyChanged,
    ...rest
  }: Records[Name]): SlotInfo<Name> {
    const since = keyChanged > 0 && { keyChanged: new Date(keyChanged).toISOString() };
    return { ...rest, configured: unseal(sealed) !== undefined, ...since };
  }

  return {
    open: (slot) => unseal(slots[slot].now().values.sealed),
    now(slot) {
      const { revision, values } = slots[slot].now();
      const { sealed, ...shown } = values;
      return { ...shown, configured: unseal(sealed) !== undefined, revision };
    },
    change(slot, revision, { key, ...changes }) {
      const { sealed } = slots[slot].now().values;
      // The same key again is no change: it comes after a lost answer.
      const isNews = key !== undefined && key !== (unseal(sealed) ?? '');
      const hidden = isNews && {
        sealed: key && seal(key),
        fingerprint: key && fingerprint(key),
        keyChanged: clock.now(),
      };
      const { before, after } = slots[slot].change(revision, { ...changes, ...hidden } as never);
      return { before: withoutSecrets(before), after: withoutSecrets(after) };
    },
  };
}
