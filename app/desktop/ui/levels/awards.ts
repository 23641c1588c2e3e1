// "Deine Auszeichnungen": what the own level brings, and what the member makes of it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { count } from '../../../page/kit/count.ts';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { icon } from '../../../page/kit/icon.ts';
import { sendingIn } from '../../../page/kit/sending.ts';
import { failed, loading } from '../../../page/kit/states.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import { versionOf } from '../../../shared/changed-elsewhere.ts';
import type { LevelActions } from '../../../shared/levels/level-actions.ts';
import type { XpState } from '../../../shared/levels/level-state.ts';
import { ownChanges } from '../../../shared/own-changes.ts';
import { levelWords } from '../faces/level-mark.ts';
import { mergedAnew } from '../ground/change-since.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { askLevels } from './ask-levels.ts';
import { openCollections } from './collections.ts';
import { legend } from './level-card.ts';
import { openShowcase } from './showcase.ts';
import { points } from './standing.ts';
import { openWorkJournal } from './work-journal.ts';

type Choices = Required<Pick<LevelActions['xp-save']['in'], 'title' | 'mail' | 'publicMilestones'>>;
const choicesIn = ({ progress, settings: { title, mail, publicMilestones } }: XpState): Choices => ({
  title: title ?? progress.level,
  mail,
  publicMilestones,
});

const tick = (name: string, words: string, on: boolean) =>
  html`<label class="check"><input type="checkbox" name=${name} ?checked=${on}><span>${words}</span></label>`;

function choice(state: XpState): TemplateResult {
  const { progress } = state;
  const { title: chosen, mail, publicMilestones } = choicesIn(state);
  const titles = progress.levels.filter(({ level }) => level <= progress.level);
  return html`<label class="field"><span>${t('Dein sichtbarer Titel')}</span>
      <span class="pick wide"><select name="title">${titles.map(
        ({ level, name }) => html`<option value=${level} ?selected=${level === chosen}>${tAny(name)}</option>`,
      )}</select>${icon('open', 's')}</span></label>
    <div class="ticks">${tick('mail', t('Gratulation zu jedem Aufstieg per E-Mail erhalten'), mail)}
      ${tick('publicMilestones', t('Meine Stufenaufstiege öffentlich feiern'), publicMilestones)}</div>
    <button class="btn main big">${t('Titel und Auswahl speichern')}</button>`;
}

const places = (number: number) =>
  number === 1
    ? t('Profil-Schaufenster gestalten · {count} Platz', { count: number })
    : t('Profil-Schaufenster gestalten · {count} Plätze', { count: number });

const levels = ({ progress }: XpState) =>
  html`<ol>${progress.levels.map(({ level, name, minimum, benefits }) => {
    const brings = t('{collections} Sammlungen / {showcase} Schaufensterplätze', { ...benefits });
    return html`<li><b>${level} · ${tAny(name)}</b> · ${points(minimum)} · ${brings}</li>`;
  })}</ol>`;

/** `changed` runs after the profile got another look. Gives what kept it from loading, once it has tried. */
export async function openAwards(changed = () => {}): Promise<string> {
  let state: XpState | undefined;
  let versions: readonly Choices[] = [];
  let problem = '';

  const sending = sendingIn(() => dialog, {
    repeats: true,
    async send(data) {
      const choices: Choices = {
        title: Number(data.get('title')),
        mail: data.has('mail'),
        publicMilestones: data.has('publicMilestones'),
      };
      const changes = ownChanges(choices, versions);
      versions = [...versions, choices];
      // All choices are sent, because a server may take what is left out for "no".
      await mergedAnew(async () => {
        const now = await askLevels('xp-state', {});
        await askLevels('xp-save', { ...choicesIn(now), ...changes, since: versionOf(now.settings) });
      });
      versions = [choices];
      toast(t('Gespeichert.'));
      changed();
      return { ok: true };
    },
  });
  const opener = (words: string, open: () => Promise<unknown>) => {
    const run = () =>
      sending.run(async () => {
        await open();
        return { ok: true };
      });
    return html`<button type="button" class="btn line" @click=${run}>${words}</button>`;
  };
  const dialog: OpenDialog = openDialog({
    heading: t('Deine Auszeichnungen'),
    className: 'awards',
    submit: sending.submit,
    body() {
      if (problem) return failed(problem, retry.now);
      if (!state) return loading();
      const { progress, benefits, workRules } = state;
      const today = t('Heute {points} XP · kein Tageslimit. Wiederholungen derselben Aktion zählen nicht erneut.', {
        points: count(progress.today),
      });
      return html`<section><h3>${levelWords(progress)}</h3>
          <p class="note"><b>${points(progress.points)}</b> · ${today}</p>${legend(progress.level)}</section>
        ${choice(state)}${statusLine(sending.status)}
        <section class="more"><h3>${t('Mehr Raum für deine Entdeckungen')}</h3>
          <p class="note">${t('Ab Stufe 2: alle zwei Stufen eine weitere eigene Favoriten-Sammlung. Ab Stufe 3: ein Profil-Schaufenster; auf 7, 11, 15 und 19 kommt je ein Platz hinzu. Alle normalen Favoriten und Profilfunktionen bleiben verfügbar.')}</p>
          <div class="acts">
            ${benefits.collections > 0 ? opener(t('Sammlungen gestalten · {count} möglich', { count: benefits.collections }), openCollections) : nothing}
            ${benefits.showcase > 0 ? opener(places(benefits.showcase), () => openShowcase(changed)) : nothing}
            ${workRules ? opener(t('Projektarbeit und Punktejournal'), openWorkJournal) : nothing}
          </div></section>
        <details class="fold-line"><summary>${icon('shut', 's')}${t('Alle Stufen und Freischaltungen')}</summary>${levels(state)}</details>`;
    },
    foot: ({ close }) => html`<button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>`,
  });
  closeWithAccount(dialog);

  const retry = tryAgain(load, dialog.signal);
  async function load(): Promise<void> {
    problem = '';
    dialog.redraw();
    try {
      state = await askLevels('xp-state', {});
      versions = [choicesIn(state)];
      retry.stop();
    } catch (error) {
      problem = failureText(error);
      retry.after(error);
    }
    dialog.redraw();
  }
  await load();
  return problem;
}
