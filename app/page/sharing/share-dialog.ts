// "Teilen": all ways to give away one link.
import { html, nothing } from 'lit-html';
import { type OpenDialog, openDialog } from '../kit/dialog.ts';
import { failureText } from '../kit/failure.ts';
import { type Status, statusLine } from '../kit/status.ts';
import { t } from '../texts.ts';
import type { FindApp } from './handing-over.ts';
import { createShareOptions } from './share-options.ts';

export interface ShareChoices {
  /** Opens what puts the link on the own timeline; false when the user has to sign in first. */
  chronicle?(): Promise<boolean | undefined>;
}

export function openShare(app: FindApp, url: string, title: string, { chronicle }: ShareChoices = {}): OpenDialog {
  const options = createShareOptions(app, url, title, true);
  let status: Status = { text: '' };
  let busy = false;

  async function onTimeline(open: NonNullable<typeof chronicle>): Promise<void> {
    if (busy) return;
    busy = true;
    say({ text: t('Chronik öffnen …') });
    const failed = t('Die Chronik konnte nicht geöffnet werden. Bitte erneut versuchen.');
    try {
      const opened = await open();
      if (opened !== false) return dialog.close();
      say({ text: t('Melde dich an, um diesen Inhalt in deiner Chronik zu teilen.') });
    } catch (error) {
      say({ text: failureText(error, failed), tone: 'bad' });
    } finally {
      busy = false;
      dialog.redraw();
    }
  }
  const say = (next: Status) => {
    status = next;
    dialog.redraw();
  };
  const dialog = openDialog({
    heading: t('Teilen'),
    className: 'share',
    body: () => html`${options}
      ${chronicle ? html`<button type="button" class="btn line" ?disabled=${busy} @click=${() => onTimeline(chronicle)}>${t('In meiner Chronik teilen')}</button>` : nothing}
      ${statusLine(status)}`,
  });
  return dialog;
}
