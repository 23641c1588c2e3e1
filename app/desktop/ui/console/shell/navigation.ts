// The way to all pages: each entry shows how its page is, and each group how the worst of them is.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import { toTheSecond } from '../../../../shared/console/formats.ts';
import type { NavigationHealth, PageHealthReading } from '../../../../shared/console/navigation-health.ts';
import { type ConsolePage, navigationGroups, PAGES } from '../../../../shared/console/pages.ts';
import { sign } from '../blocks/signs.ts';
import { type NavigationGroup, navigationGroup } from './navigation-group.ts';

export interface NavigationLook {
  /** The pages that the reader may open; none while the door is closed. */
  readonly pages: readonly ConsolePage[];
  readonly current: ConsolePage | undefined;
  readonly health: Pick<NavigationHealth, 'read'>;
  go(page: ConsolePage): void;
}

const WORDS: Readonly<Partial<Record<PageHealthReading['health'], string>>> = {
  attention: ' · Aufmerksamkeit',
  critical: ' · Fehler',
};

const groups = navigationGroups.map((group, index) => ({ ...group, id: `admin-navigation-group-${index}` }));

export function navigation({ pages, current, health, go }: NavigationLook): TemplateResult {
  const entry = (page: ConsolePage) => {
    const { label, sign: name } = PAGES[page];
    const shown = pages.includes(page);
    const reading = shown ? health.read(page) : undefined;
    const told =
      reading && [reading.message, reading.checkedAt && toTheSecond(reading.checkedAt)].filter(Boolean).join(' · ');
    return html`<li ?hidden=${!shown}><button type="button" data-page=${page} data-health=${reading?.health ?? nothing}
      title=${told ?? nothing} aria-label=${`${label}${(reading && WORDS[reading.health]) ?? ''}`}
      aria-current=${page === current} @click=${() => go(page)}>${icon(name, 's')}<span class="cut">${label}</span>${sign()}</button></li>`;
  };
  return html`<nav id="admin-navigation" aria-label="Administration" data-tips="beside">${groups.map(
    ({ title, id, pages: all }) => {
      const levels = all.filter((page) => pages.includes(page)).map((page) => health.read(page).health);
      const level = levels.includes('critical') ? 'critical' : levels.includes('attention') ? 'attention' : 'ok';
      return html`<section aria-label=${title} ?hidden=${levels.length === 0} data-health=${level}>
      <h2><button type="button">${icon('open', 'xs')}${title}${sign()}</button></h2><ul id=${id}>${all.map(entry)}</ul></section>`;
    },
  )}</nav>`;
}

/**
 * Lets the groups fold, once the navigation is drawn for the first time. Gives a function that opens a page's group.
 */
export function foldGroups(): (page: ConsolePage) => void {
  const folds = new Map<string, NavigationGroup>();
  for (const { title, id } of groups) {
    const list = document.getElementById(id);
    const section = list?.closest('section');
    const toggle = section?.querySelector('button');
    if (list && section && toggle) folds.set(title, navigationGroup(section, toggle, list));
  }
  const showCurrent = () =>
    document.querySelector('nav li [aria-current="true"]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  window.addEventListener('resize', showCurrent);
  return (page) => {
    folds.get(PAGES[page].group)?.setOpen(true);
    showCurrent();
  };
}
