// A place keeps one colour and one letter, wherever it is named.
import { html, noChange, type TemplateResult } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import { withoutWww } from '../../shared/addresses/hosts.ts';
import { PRODUCT_HOST } from '../../shared/build-settings.ts';

/** The hues of places. None is near red, amber, teal or violet: those speak of other things. */
export const HUES = [60, 100, 135, 165, 225, 248, 272, 342];
const HOME_HUE = 309;

/** 32 bits that are the same for this text everywhere. */
export function hashOf(text: string): number {
  let hash = 0x811c9dc5;
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193);
  return hash >>> 0;
}

function hue(host: string): number {
  const name = withoutWww(host);
  return name === PRODUCT_HOST ? HOME_HUE : (HUES[hashOf(name) >>> 29] as number);
}

class Placed extends Directive {
  #host = '';
  render(_host: string) {
    return noChange;
  }
  override update(part: ElementPart, [host]: [string]) {
    // A style attribute would be refused by the page's content policy.
    if (host !== this.#host) (part.element as HTMLElement).style.setProperty('--hue', String(hue(host)));
    this.#host = host;
    return noChange;
  }
}

/** Gives the element, which has the class `placed`, the colour of the host. */
export const placed = directive(Placed);

/** An address as people say it: without the scheme, "www." and the last slash. */
export const bareAddress = (address: string): string => address.replace(/^https?:\/\/(www\.)?|\/$/g, '');

export const hostInitial = (host: string): string => (Array.from(withoutWww(host))[0] ?? '').toUpperCase();

/** The square of a place. `kind` takes the classes of look and size: here, whole, s, l, to. */
export const mark = (host: string, kind = ''): TemplateResult =>
  html`<span class="mark ${kind}" aria-hidden="true">${hostInitial(host)}</span>`;
