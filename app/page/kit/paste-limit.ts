// Tells when a paste hits a field's limit: the browser drops the rest, and says nothing.
import { t } from '../texts.ts';
import { count } from './count.ts';
import { toast } from './toast.ts';

export function tellPasteLimit(): void {
  document.addEventListener('paste', (event) => {
    const { target: field, clipboardData } = event;
    if (!(field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement)) return;
    const { value, maxLength, selectionStart, selectionEnd } = field;
    if (event.defaultPrevented || field.readOnly || maxLength < 0) return;
    // A field for mail addresses doesn't tell what is selected in it.
    if (selectionStart === null || selectionEnd === null) return;
    const room = Math.max(0, maxLength - value.length + selectionEnd - selectionStart);
    const pasted = clipboardData?.getData('text/plain').replace(/\r\n?/g, '\n') ?? '';
    // A field with a single line lets go of the breaks at the end.
    const { length } = field instanceof HTMLInputElement ? pasted.replace(/\n+$/, '') : pasted;
    if (length <= room) return;
    const text = t('Der eingefügte Text ist zu lang: Nur die ersten {count} Zeichen davon passen hier hinein.', {
      count: count(room),
    });
    toast(text, { tone: 'bad' });
  });
}
