// Labels whose text begins or ends with a sign: the sign is drawn, the words stay words.
import { html, type TemplateResult } from 'lit-html';
import { icon } from './icon.ts';

export const SIGNS: Readonly<Record<string, string>> = {
  '＋': 'plus',
  '↗': 'ext',
  Ⅱ: 'pause',
  '▶': 'play',
  '☷': 'view',
  '☾': 'moon',
  '☀': 'sun',
  '◈': 'layer',
  '▱': 'chat',
  '◉': 'presence',
  '◌': 'eyeoff',
  '✧': 'hello',
  '☆': 'star',
  '✦': 'invite',
};

const ALL = Object.keys(SIGNS).join('');
const SIGN = new RegExp(` ?([${ALL}]) ?`, 'u');
/** "↙" is taken away as well, though no sign is drawn for it. */
const AROUND = new RegExp(`^[${ALL}↙] ?| ?↗$`, 'gu');

const sign = (text: string | undefined) => (text && SIGNS[text] ? icon(SIGNS[text], 's') : '');

export function label(text: string): TemplateResult {
  const words = text.split(SIGN);
  const [first = '', before, after = '', last] = words;
  // "＋ Text" splits into an empty start, the sign and the words; "Text ↗" into the words, the sign and nothing.
  return first
    ? html`<span class="t">${first}</span>${sign(before)}`
    : html`${sign(before)}<span class="t">${after}</span>${sign(last)}`;
}

/** The words alone, for names that are read aloud. */
export const wordsOf = (text: string): string => text.replace(AROUND, '');
