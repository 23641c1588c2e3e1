// The level of a person, at their face: a quiet ring, and words for anyone who rests on it.

import { t, tAny } from '../../../page/texts.ts';
import type { LevelMark } from '../../../shared/levels/levels.ts';

export const levelWords = ({ level, name }: Pick<LevelMark, 'level' | 'name'>): string =>
  t('Stufe {level} · {name}', { level, name: tAny(name) });

const COLOUR = /^#[0-9a-f]{6}$/i;

/** Without a level, the ring has the colour that all of them begin with. */
export function showLevel(element: HTMLElement, mark: LevelMark | undefined): void {
  if (Number.isInteger(mark?.level)) element.dataset.level = String(mark?.level);
  else delete element.dataset.level;
  if (mark && COLOUR.test(mark.color)) element.style.setProperty('--ring', mark.color);
  else element.style.removeProperty('--ring');
}
