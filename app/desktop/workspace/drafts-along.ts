// A guest writes, and signs in to send it: the words come along.
import { randomUUID } from 'node:crypto';
import { isRecord } from '../../shared/is-record.ts';
import { allText, isNothing, wordsIn } from '../../shared/workspace/words-draft.ts';
import type { DraftVault, WrittenDrafts } from './draft-vault.ts';

export interface DraftsAlong {
  /** Somebody else is here now. `guest`: the profile that they had so far, if they weren't signed in. */
  changed(guest: string | undefined, to: string): void;
  /**
   * The vault opened late, and windows are about to save what was typed there over drafts that none of them could read.
   * Gives the way to bring those back.
   */
  protect(owner: string): () => void;
}

/** Parts what stands in the field from words that have left it: those were said by the guest, and stay with them. */
function splitDraft(value: unknown): { readonly written: unknown; readonly sent: unknown } {
  if (!isRecord(value) || !Array.isArray(value.sent) || !value.sent.length) return { written: value, sent: null };
  const { sent, ...written } = value;
  return { written: isNothing(wordsIn(written)) ? undefined : written, sent: { text: '', sent } };
}

/** A text whose own field has another one: it waits among the drafts. */
const waiting = (text: string) => ({ key: `editor:${randomUUID()}:0`, value: { kind: 'editor', text } });

/**
 * Takes along only what was typed since the last such change, or the app's start: older drafts may be another guest's.
 * By `asGuest`, the window tells once where the words are: the page that they belong to may not be open here.
 */
export function createDraftsAlong(vault: Pick<DraftVault, 'list' | 'read' | 'write'> & WrittenDrafts): DraftsAlong {
  vault.takeWritten();
  /** The keys of drafts that were brought back: nobody has typed them since. */
  const older = new Set<string>();
  return {
    changed(guest, to) {
      const isNew = vault.takeWritten();
      if (guest === undefined || guest === to) return;
      const own = new Set(vault.list(to).map(({ key }) => key));
      // The newest draft is written last, so that they stay in their order.
      const typed = vault.list(guest).filter(({ key }) => isNew(guest, key) && !older.has(key));
      for (const { key, value } of typed.reverse()) {
        const { written, sent } = splitDraft(value);
        if (written === undefined) continue;
        // What the account has begun there itself stays.
        const draft = own.has(key)
          ? waiting(wordsIn(written).text)
          : { key, value: isRecord(written) ? { ...written, asGuest: true } : written };
        try {
          // They come along even if the account is full of drafts: left behind, nobody would find them.
          vault.write(to, draft, Number.POSITIVE_INFINITY);
          vault.write(guest, { key, value: sent });
        } catch {
          // If the disk doesn't take the draft, it is still the guest's.
        }
      }
    },
    protect(owner) {
      const before = vault.list(owner);
      return () => {
        for (const { key, value } of before) {
          const text = allText(wordsIn(value));
          if (allText(wordsIn(vault.read(owner, key)?.value)).includes(text)) continue;
          const draft = waiting(text);
          older.add(draft.key);
          try {
            vault.write(owner, draft, Number.POSITIVE_INFINITY);
          } catch {
            // A disk that doesn't take this one has hardly taken what would have covered it.
          }
        }
      };
    },
  };
}
