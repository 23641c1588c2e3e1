// Escape keeps the words of a form, and not the files that were chosen for it.
import { askFirst } from '../../../page/kit/ask-first.ts';
import type { OpenDialog } from '../../../page/kit/dialog.ts';
import { t } from '../../../page/texts.ts';

export const askForFiles = (dialog: OpenDialog, hasChosen: () => boolean): void =>
  askFirst(dialog, hasChosen, () => ({
    heading: t('Ausgewählte Dateien verwerfen?'),
    text: t('Dein Text bleibt. Die Dateien musst du danach neu wählen.'),
    send: t('Verwerfen'),
  }));
