// The head of one of the list's groups: it folds the group, and moves it among the others.
import { html, type TemplateResult } from 'lit-html';
import { count } from '../../../page/kit/count.ts';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import { type ListedGroup, moved } from './list-model.ts';

export interface GroupActions {
  readonly open: boolean;
  order(ids: readonly string[]): void;
  fold(): void;
  drag(started: boolean): void;
}

export function groupHeader(
  { id, name, count: entries }: ListedGroup,
  ids: readonly string[],
  { open, order, fold, drag }: GroupActions,
): TemplateResult {
  const place = ids.indexOf(id);
  const start = ({ dataTransfer }: DragEvent) => {
    drag(true);
    if (!dataTransfer) return;
    dataTransfer.setData('text/plain', id);
    dataTransfer.effectAllowed = 'move';
  };
  const move = (by: -1 | 1, sign: string, title: string, label: string) =>
    html`<button type="button" class="btn icon small" title=${title} aria-label=${label}
      ?disabled=${place + by < 0 || place + by >= ids.length} @click=${() => order(moved(ids, id, by))}>${icon(sign)}</button>`;
  return html`<header>
    <button type="button" class="fold" aria-expanded=${open} title=${t('Nur die Ansicht ein- oder ausklappen')} @click=${fold}>
      ${icon(open ? 'open' : 'shut', 's')}<span class="cut" dir="auto">${name}</span><small>${count(entries)}</small>
    </button>
    <span class="on-hover">
      <button type="button" class="btn icon small" draggable="true" tabindex="-1" title=${t('Gruppe ziehen')}
        aria-label=${t('{name} verschieben', { name })} @dragstart=${start} @dragend=${() => drag(false)}>${icon('grip')}</button>
      ${move(-1, 'up', t('Nach oben'), t('{name} nach oben verschieben', { name }))}
      ${move(1, 'down', t('Nach unten'), t('{name} nach unten verschieben', { name }))}
    </span>
  </header>`;
}
