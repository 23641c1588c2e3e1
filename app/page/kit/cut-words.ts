// A field takes only so many characters. The browser drops the rest of what is pasted, and says nothing.
import { t } from '../texts.ts';
import { count } from './count.ts';
import { toast } from './toast.ts';

export function tellCutWords(): void {
  document.addEventListener('paste', (event) => {
    const { target: field, clipboardData } = event;
    if (event.defaultPrevented || !(field instanceof HTMLTextAreaElement) || field.readOnly) return;
    const { value, maxLength, selectionStart, selectionEnd } = field;
    const room = maxLength - value.length + selectionEnd - selectionStart;
    const pasted = clipboardData?.getData('text/plain').replace(/\r\n?/g, '\n').length ?? 0;
    if (maxLength < 0 || pasted <= room) return;
    const text = t('Der eingefügte Text ist zu lang: Nur die ersten {count} Zeichen davon passen hier hinein.', {
      count: count(room),
    });
    toast(text, { tone: 'bad' });
  });
}
