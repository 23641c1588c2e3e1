// Circles are people.
//   person({ name })                        initials of a member
//   person({ name, picture, online: true }) their picture, and that they are there
//   person({ name, guest: id })             outlined; its colour and the gap in its line come from the id,
//                                           so that five people called "Gast" are five people
//   crew('chat')                            a group, or everybody: a sign in a filled circle
// The last argument takes the size: s (18), l (38), to (24, in a composer), else 28. Its name stands beside it.
import { html, noChange, type TemplateResult } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import { icon } from './icon.ts';
import { HUES, hashOf } from './place.ts';

type Size = '' | 's' | 'l' | 'to';

export interface Person {
  readonly name: string;
  /** The id of somebody without an account; empty where it isn't known. */
  readonly guest?: string | undefined;
  /** Where the picture lies. */
  readonly picture?: string | undefined;
  readonly online?: boolean;
}

/** How many places there are for the gap, each an eighth further round. */
const GAPS = 8;

export const initials = (name: string): string => Array.from(name.trim()).slice(0, 2).join('').toUpperCase() || '?';

class GuestLook extends Directive {
  #id = '';
  render(_id: string) {
    return noChange;
  }
  override update(part: ElementPart, [id]: [string]) {
    if (id === this.#id) return noChange;
    this.#id = id;
    const hash = hashOf(id);
    // A style attribute would be refused by the page's content policy.
    const { style } = part.element as HTMLElement;
    style.setProperty('--hue', String(HUES[hash >>> 29]));
    style.setProperty('--gap', `${((hash >>> 16) % GAPS) / GAPS}turn`);
    return noChange;
  }
}
const guestLook = directive(GuestLook);

export function person({ name, guest, picture, online = false }: Person, size: Size = ''): TemplateResult {
  if (guest !== undefined) {
    const letter = Array.from(name.trim())[0]?.toUpperCase();
    return html`<span class="ava guest ${size}" ${guestLook(guest)} ?data-online=${online} aria-hidden="true">${letter}</span>`;
  }
  const face = picture ? html`<img class="pic" src=${picture} alt="" decoding="async">` : initials(name);
  return html`<span class="ava ${size}" ?data-online=${online} aria-hidden="true">${face}</span>`;
}

export const crew = (sign: string, size: Size = ''): TemplateResult =>
  html`<span class="ava crew ${size}" aria-hidden="true">${icon(sign, size === 's' ? 'xs' : 's')}</span>`;
