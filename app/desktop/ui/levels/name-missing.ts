// Collections and showcase places are saved by their names. Anyone who clears a name takes that place back; a new one
// that is filled, and has no name yet, would be lost without a word.
import type { Answer } from '../../../page/kit/sending.ts';
import { t } from '../../../page/texts.ts';

interface Place {
  readonly label: string;
  /** Something stands in it beside its name. */
  readonly filled: boolean;
}

/** The refusal for the first one, if there is any. The field of each is called `label-` and its index. */
export function nameMissing(
  places: readonly Place[],
  stored: readonly unknown[],
  fieldOf: (number: number) => string,
): Answer {
  const index = places.findIndex(({ label, filled }, at) => filled && !label.trim() && !stored[at]);
  if (index < 0) return undefined;
  const error = t('Bitte ausfüllen: {field}', { field: fieldOf(index + 1) });
  return { ok: false, error, field: `label-${index}` };
}
