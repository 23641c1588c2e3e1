// What somebody has typed in a part of a page that is about to be drawn anew. Never codes, keys or passwords.

export interface DraftField {
  readonly index: number;
  readonly tag: string;
  readonly type: string;
  readonly name: string;
  readonly id: string;
  readonly value: string;
}

type Field = HTMLInputElement | HTMLTextAreaElement;

const TYPED = ['textarea', 'text', 'search', 'email', 'url', 'tel'];
const SECRET = /code|token|secret|password/i;

const fieldsIn = (place: ParentNode) => [...place.querySelectorAll<Field>('textarea, input')];

const isKept = ({ type, autocomplete, name, id, readOnly, value, dataset }: Field) =>
  TYPED.includes(type) &&
  // A password field is left out also while its reader has made it visible.
  !dataset.passwordField &&
  autocomplete !== 'one-time-code' &&
  !SECRET.test(`${name} ${id}`) &&
  !readOnly &&
  value !== '';

export const drafts = (place: ParentNode): DraftField[] =>
  fieldsIn(place).flatMap((field, index) => {
    const { tagName: tag, type, name, id, value } = field;
    return isKept(field) ? [{ index, tag, type, name, id, value }] : [];
  });

/** Sets typed words again, each only into a field that is still the same. */
export function restoreDrafts(place: ParentNode, kept: readonly DraftField[]): void {
  const fields = fieldsIn(place);
  for (const { index, tag, type, name, id, value } of kept) {
    const field = fields[index];
    if (field?.tagName === tag && field.type === type && field.name === name && field.id === id) field.value = value;
  }
}
