// The account page for people who are signed in: one section below the other.
import { html, nothing, type TemplateResult } from 'lit-html';
import { t } from '../../page/texts.ts';
import type { HandOff } from './hand-off.ts';
import type { AccountPage, OpenSection, Section } from './section.ts';

export function openSignedIn(
  page: AccountPage,
  handOff: HandOff | undefined,
  open: readonly OpenSection[],
): () => TemplateResult {
  const sections = open.map((section) => section(page));
  return () => html`<main id="account-management">
    <header><h1 tabindex="-1">${t('Dein Konto')}</h1>
      <p><b id="account-identity">${page.user.username}</b> · ${t('Dein Benutzername ist öffentlich. E-Mail-Adresse, Name und Anschrift bleiben privat.')}</p></header>
    ${handOff?.offer(page.user) ?? nothing}${sections.map(part)}</main>`;
}

const part = ({ heading, id, items }: Section) =>
  html`<section class="part" id=${id ?? nothing}><h2>${heading}</h2><div>${items()}</div></section>`;
