// The way up: how far one has come, what each level brings, and what counts.
import { html, nothing, type TemplateResult } from 'lit-html';
import { count } from '../../../page/kit/count.ts';
import { cssValues } from '../../../page/kit/css-values.ts';
import { openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { icon } from '../../../page/kit/icon.ts';
import { failed, loading } from '../../../page/kit/states.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { t, tAny } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import type { LevelDetails, LevelProgress } from '../../../shared/levels/level-state.ts';
import type { PointsRule } from '../../../shared/levels/points.ts';
import { levelWords } from '../faces/level-mark.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { appState } from '../ground/state.ts';
import { askLevels } from './ask-levels.ts';
import { ruleWords } from './rule-words.ts';
import { levelBar, points, wayToNext } from './standing.ts';

type Cell = string | number;

/** A table whose numbers stand at the right. */
const table = (heads: readonly string[], rows: readonly (readonly Cell[])[]): TemplateResult => {
  const cell = (value: Cell) =>
    typeof value === 'number' ? html`<td class="number">${count(value)}</td>` : html`<td>${value}</td>`;
  const isNumber = (column: number) => typeof rows[0]?.[column] === 'number';
  return html`<table><thead><tr>${heads.map(
    (head, column) => html`<th scope="col" class=${isNumber(column) ? 'number' : nothing}>${head}</th>`,
  )}</tr></thead><tbody>${rows.map((row) => html`<tr>${row.map(cell)}</tr>`)}</tbody></table>`;
};

const rules = (heading: string, all: readonly PointsRule[]) =>
  table(
    [heading, 'XP'],
    all.map((rule) => [ruleWords(rule), rule.points]),
  );

const fold = (title: unknown, content: TemplateResult) =>
  html`<details class="fold-line"><summary>${icon('shut', 's')}${title}</summary>${content}</details>`;

function groups({ roadmap, levels }: LevelDetails): TemplateResult {
  const heads = [t('Stufe'), t('Titel'), t('XP ab'), t('Sammlungen'), t('Schaufenster')];
  return html`<h3>${t('Deine Farbgruppen')}</h3><div class="colour-groups">${roadmap.groups.map((group) => {
    const { name, from, to, minimum, color, current, reached } = group;
    const state = current
      ? t('Deine Gruppe')
      : reached
        ? t('Erreicht')
        : t('Ab {points} XP', { points: count(minimum) });
    const rows = levels
      .filter(({ level }) => level >= from && level <= to)
      .map(({ level, name: title, minimum: begins, benefits }) => [
        String(level),
        tAny(title),
        begins,
        benefits.collections,
        benefits.showcase,
      ]);
    return html`<details class="fold-line" ?open=${current} ${cssValues({ ring: color })}>
      <summary>${icon('shut', 's')}<i></i><span>${t('{group} · Stufen {from}–{to}', { group: tAny(name), from, to })} · ${state}</span></summary>
      ${table(heads, rows)}</details>`;
  })}</div>`;
}

const standing = (
  progress: LevelDetails,
  isGuest: boolean,
) => html`<section class="level" ${cssValues({ ring: progress.color })}>
    <h3>${levelWords(progress)}</h3><span>${points(progress.points)}</span>
    ${levelBar(progress)}
    <span>${progress.next === null ? t('Höchste Stufe erreicht') : wayToNext(progress)}</span>
  </section>
  ${isGuest ? html`<p class="note">${t('Gäste sammeln keine XP. Mit einem Konto beginnt dein eigener Fortschritt.')}</p>` : nothing}`;

const features = ({ roadmap }: LevelDetails) =>
  table(
    [t('Funktion'), t('Aktueller Zugriff')],
    roadmap.features.map(({ label, enabled }) => [tAny(label), enabled ? t('Verfügbar') : t('Noch gesperrt')]),
  );

/** Members see their own way, whoever's card led here. Others see how it begins. */
export async function openRoadmap(progress?: LevelProgress): Promise<void> {
  const isGuest = !appState()?.account;
  let guide = isGuest ? progress?.guide : undefined;
  let problem = '';
  const dialog = openDialog({
    heading: t('Dein Weg durch Tivora'),
    className: 'roadmap',
    body() {
      if (problem) return failed(problem, retry.now);
      if (!guide && isGuest) {
        return statusLine({ text: t('Dein persönlicher Fortschritt ist nach der Anmeldung verfügbar.'), tone: 'bad' });
      }
      if (!guide) return loading(t('Aktueller Fortschritt wird geladen …'));
      const { progress: own, workActivityRules: work } = guide;
      return html`${standing(own, isGuest)}
        ${groups(own)}
        ${fold(t('Tatsächlich verfügbare Funktionen'), features(own))}
        <h3>${t('So werden deine Aktionen gezählt')}</h3>
        ${rules(t('Bestätigte Community-Aktion'), own.rules)}
        ${work.length ? fold(t('Deine belegte Projektarbeit'), rules(t('Bestätigte Tätigkeit'), work)) : nothing}`;
    },
    foot: ({ close }) => html`<button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>`,
  });
  closeWithAccount(dialog);

  const retry = tryAgain(load, dialog.signal);
  async function load(): Promise<void> {
    problem = '';
    dialog.redraw();
    try {
      guide = await askLevels('xp-state', {});
      retry.stop();
    } catch (error) {
      problem = failureText(error);
      retry.after(error);
    }
    dialog.redraw();
  }
  if (!isGuest) await load();
}
