// The frame of the three pages about one's own access: what the page is for, and the way to its neighbours.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import { type ConsolePage, PAGES } from '../../../../shared/console/pages.ts';
import type { Page } from '../page.ts';

type SecurityPage = Extract<ConsolePage, `security-${string}`>;

const SECTIONS: Readonly<
  Record<SecurityPage, { readonly title: string; readonly about: string; readonly link: string }>
> = {
  'security-passkey': {
    title: 'Deine Passkeys',
    about:
      'Entsperre den Control Room mit deinem Gerät oder einem Sicherheitsschlüssel. Gib deinen Passkeys erkennbare Namen, damit du sie später leicht zuordnen kannst.',
    link: 'Geräte und Schlüssel verwalten',
  },
  'security-password': {
    title: 'Dein Kontopasswort',
    about:
      'Dieses Passwort gehört zu deinem Tivora-Konto und kann auch für den Zugang zum Control Room verwendet werden.',
    link: 'Passwort im Konto verwalten',
  },
  'security-authenticator': {
    title: 'Dein Authenticator',
    about:
      'Lege fest, wann du einen Code aus deiner Authenticator-App bestätigst. Hier findest du auch deine Wiederherstellungsoptionen.',
    link: 'Anmeldung und sensible Aktionen',
  },
};
const KEYS = Object.keys(SECTIONS) as SecurityPage[];
const sectionOf = (key: SecurityPage) => key.replace('security-', '');

/** A security page. `content` is what one does on it. */
export function securityLayout(page: Pick<Page, 'mayOpen'>, key: SecurityPage, content: unknown): TemplateResult {
  const { title, about } = SECTIONS[key];
  const links = KEYS.filter(page.mayOpen).map(
    (each) => html`<a href="#${each}" data-control-page=${each} data-security-section=${sectionOf(each)}
      aria-current=${each === key ? 'page' : nothing}>${icon(PAGES[each].sign)}<b>${PAGES[each].label}</b><small>${SECTIONS[each].link}</small></a>`,
  );
  return html`<div class="with-brief" data-security-section=${sectionOf(key)}>
    <div class="brief"><div class="hero"><h2 class="verdict">${title}</h2><p>${about}</p></div>
      <nav class="sections" aria-label="Sicherheitsbereiche">${links}</nav></div>
    ${content}</div>`;
}
