// The windows' way to the draft vault. A draft goes only to the profile that its page was typing for.
import { isRecord } from '../../shared/is-record.ts';
import { type HandlersOf, nothing, Refusal } from '../windows/handlers.ts';
import type { DraftVault } from './draft-vault.ts';

const REFUSED = { ok: false, error: 'Entwurf konnte nicht sicher gespeichert werden.' } as const;

export const createDraftRequests = (
  vault: Pick<DraftVault, 'list' | 'write'>,
  profile: () => string,
): HandlersOf<'drafts' | 'save-draft'> => ({
  drafts: { check: nothing, run: () => ({ ok: true, profile: profile(), items: vault.list(profile()) }) },
  'save-draft': {
    check: (value) =>
      isRecord(value) && value.profile === profile() && value.value !== undefined
        ? (value as never)
        : new Refusal(REFUSED),
    run({ key, value }) {
      try {
        vault.write(profile(), { key, value });
        return { ok: true };
      } catch {
        return REFUSED;
      }
    },
  },
});
