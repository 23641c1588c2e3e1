// The link to something that everybody may see: given away, or copied.
import { html } from 'lit-html';
import { openDialog } from '../../../page/kit/dialog.ts';
import { t } from '../../../page/texts.ts';
import type { ShareKind } from '../../../shared/addresses/share-target.ts';
import { askServer } from '../ground/ask-server.ts';
import { closeForOthers } from '../ground/close-for-others.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import { type ContentKind, checkTarget } from './content-target.ts';
import { TivoraInvitations } from './invitations.ts';
import { shareOriginal } from './share-original.ts';

/** What is said in a private conversation has no public link: the server refuses it. */
async function publicLink(kind: ContentKind, id: string) {
  checkTarget(kind, id);
  const refused = t('Der Vorgang konnte nicht bestätigt werden. Bitte erneut versuchen.');
  return askServer('public-share-link', { kind: kind as ShareKind, id }, refused);
}

export async function sharePublicly(kind: ContentKind, id: string): Promise<string> {
  const waits = stillWaiting();
  const { url, preview } = await publicLink(kind, id);
  if (!waits()) return url;
  const chronicle = async () => shareOriginal(kind as ShareKind, id);
  TivoraInvitations.share(url, preview?.title || t('Tivora · Gemeinsam entdecken'), { chronicle });
  return url;
}

/** Copies the link, or shows it where only the user can copy it. */
export async function copyPublicLink(kind: ContentKind, id: string): Promise<string> {
  const { url } = await publicLink(kind, id);
  await TivoraInvitations.copyText(url).catch(() => showLink(url));
  return url;
}

function showLink(url: string): void {
  const dialog = openDialog({
    heading: t('Öffentlichen Link kopieren'),
    body: () => html`<p>${t('Markiere den vollständigen Link und kopiere ihn. Er öffnet das ausgewählte Original.')}</p>
      <input class="input" readonly aria-label=${t('Vollständiger öffentlicher Link')} .value=${url}>`,
  });
  closeForOthers(dialog);
  dialog.element.querySelector('input')?.select();
}
