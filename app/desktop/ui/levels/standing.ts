// How far somebody has come: their points, and the way to the next level.
import { html, type TemplateResult } from 'lit-html';
import { count } from '../../../page/kit/count.ts';
import { t } from '../../../page/texts.ts';
import { HIGHEST_LEVEL, type LevelStanding, meterOf } from '../../../shared/levels/levels.ts';

export const points = (value: number): string => `${count(value)} XP`;

export function levelBar(standing: LevelStanding): TemplateResult {
  const { max, value } = meterOf(standing);
  return html`<progress aria-label=${t('Fortschritt zur nächsten Stufe')} max=${max} .value=${value}></progress>`;
}

export const wayToNext = ({ remaining, level }: LevelStanding): string =>
  t('{points} XP bis Stufe {level}', { points: count(remaining), level: Math.min(level + 1, HIGHEST_LEVEL) });
