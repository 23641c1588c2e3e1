// The account page of who is signed in: one section below the other.
import { html, nothing, type TemplateResult } from 'lit-html';
import { t } from '../../desktop/ui/i18n/runtime.ts';
import type { AccountPage, Section } from './section.ts';
import { SECTIONS } from './sections.ts';

export function openSignedIn(page: AccountPage): () => TemplateResult {
  const sections = SECTIONS.map((open) => open(page));
  return () => html`<main id="account-management">
    <header><h1>${t('Dein Konto')}</h1>
      <p><b id="account-identity">${page.user.username}</b> · ${t('Dein Benutzername ist öffentlich. E-Mail-Adresse, Name und Anschrift bleiben privat.')}</p></header>
    ${sections.map(part)}</main>`;
}

const part = ({ heading, id, items }: Section) =>
  html`<section class="part" id=${id ?? nothing}><h2>${heading}</h2><div>${items()}</div></section>`;
