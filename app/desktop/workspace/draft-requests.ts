// The windows' way to the draft vault. A draft goes only to the profile that its page was typing for.
import { isRecord } from '../../shared/is-record.ts';
import { type HandlersOf, nothing, unchecked } from '../windows/handlers.ts';
import type { DraftVault } from './draft-vault.ts';

const REFUSED = { ok: false, error: 'Entwurf konnte nicht sicher gespeichert werden.' } as const;

export const createDraftRequests = (
  vault: Pick<DraftVault, 'list' | 'ended' | 'write'>,
  profile: () => string,
): HandlersOf<'drafts' | 'save-draft'> => ({
  drafts: {
    check: nothing,
    run() {
      const items = vault.list(profile());
      return { ok: true, profile: profile(), items, ended: vault.ended(profile()) };
    },
  },
  'save-draft': unchecked((write) => {
    if (!isRecord(write) || write.profile !== profile() || write.value === undefined) return REFUSED;
    try {
      vault.write(profile(), { key: write.key, value: write.value });
      return { ok: true };
    } catch {
      return REFUSED;
    }
  }),
});
