// Congratulates on a new level. First the member confirms it; once the server has that, the firework begins. Anyone
// who closes the dialogue before is asked another time.
//   pending → confirming → confirmed; a failure leads back to pending. Closing ends it at any moment, and confirms nothing.

import { html, nothing, svg, type TemplateResult } from 'lit-html';
import { groupOf, HIGHEST_LEVEL, type LevelMark } from '../../shared/levels/levels.ts';
import { wishForCursor } from '../kit/cursor.ts';
import { type OpenDialog, openDialog } from '../kit/dialog.ts';
import { icon } from '../kit/icon.ts';
import { ignoreSecondClick } from '../kit/ignore-double-click.ts';
import { t, tAny } from '../texts.ts';
import { festive } from './festive.ts';

export interface CelebrationOptions {
  /** Names what is celebrated once on this page, such as account and level. */
  readonly key?: unknown;
  /** The level still belongs to the member who looks at the page. */
  isCurrent?(): boolean;
  /** The picture of the member. */
  readonly face?: TemplateResult;
}

const DURATION = 10_000;
const confirmedNames = new Set<string>();
const confirmingNames = new Set<string>();

const RADIUS = 78;
const MIDDLE = 84;
/** A ring with a piece for each level, and a gap on both sides of it. */
function dial(level: number): TemplateResult {
  const part = 360 / HIGHEST_LEVEL;
  const point = (degrees: number) => {
    const angle = (degrees * Math.PI) / 180;
    return `${(MIDDLE + RADIUS * Math.sin(angle)).toFixed(1)} ${(MIDDLE - RADIUS * Math.cos(angle)).toFixed(1)}`;
  };
  const pieces = Array.from({ length: HIGHEST_LEVEL }, (_, index) => {
    const at = index + 1;
    const [from, to] = [point(index * part + 2.4), point(at * part - 2.4)];
    return svg`<path d="M${from}A${RADIUS} ${RADIUS} 0 0 1 ${to}" class=${at === level ? 'now' : ''}
      stroke=${at <= level ? groupOf(at).color : nothing} />`;
  });
  return html`<svg class="dial" viewBox="0 0 168 168" aria-hidden="true">${pieces}</svg>`;
}

export function celebrate(
  progress: Pick<LevelMark, 'name'>,
  level: number,
  acknowledge: () => Promise<unknown> = async () => {},
  { key, isCurrent = () => true, face }: CelebrationOptions = {},
): OpenDialog | undefined {
  const name = key === undefined ? undefined : String(key);
  const isKnown = name !== undefined && (confirmedNames.has(name) || confirmingNames.has(name));
  if (isKnown || !isCurrent() || document.querySelector('.level-up')) return undefined;
  let state: 'pending' | 'confirming' | 'confirmed' = 'pending';
  let status: unknown = '';

  function show(next: typeof state, words: unknown): void {
    state = next;
    status = words;
    dialog.element.dataset.state = next;
    dialog.redraw();
  }
  const leave = (how: 'confirmed' | 'later') => {
    dialog.element.returnValue = how;
    dialog.close();
  };
  /** Whether somebody still looks at the dialogue. The signal comes a moment after it was closed. */
  const isShown = () => !dialog.signal.aborted && dialog.element.open && dialog.element.isConnected && isCurrent();

  async function confirm(): Promise<void> {
    if (state === 'confirmed') return leave('confirmed');
    if (state === 'confirming' || !isShown()) return;
    const wish = wishForCursor();
    show('confirming', t('Dein Aufstieg wird bestätigt …'));
    if (name !== undefined) confirmingNames.add(name);
    try {
      await acknowledge();
      if (name !== undefined) confirmedNames.add(name);
      if (isShown()) congratulate();
    } catch {
      if (isShown()) {
        show(
          'pending',
          t('Die Bestätigung konnte nicht gespeichert werden. Bitte versuche es erneut. Dein Aufstieg bleibt offen.'),
        );
      }
    }
    if (name !== undefined) confirmingNames.delete(name);
    if (isShown()) wish.give(dialog.element.querySelector<HTMLElement>('.btn.main'));
  }

  function congratulate(): void {
    const words = t('Dein Aufstieg ist bestätigt. Viel Freude mit deinen neuen Möglichkeiten!');
    show('confirmed', html`${icon('check')} ${words}`);
    // The button closes from now on, and somebody may have pressed it twice.
    ignoreSecondClick();
    const { element, signal } = dialog;
    try {
      const effect = festive.start({ host: element, kind: 'level', isCurrent: isShown, duration: DURATION });
      signal.addEventListener('abort', () => effect?.stop(), { once: true });
    } catch (error) {
      // The level counts without the firework.
      reportError(error);
    }
  }

  const dialog: OpenDialog = openDialog({
    above: t('DEIN BEITRAG ZÄHLT'),
    heading: t('Stufe {level} · {name}', { level, name: tAny(progress.name) }),
    className: 'level-up',
    intro: () => html`<div class="face">${dial(level)}${face}</div>`,
    body: () => html`<p>${t('Danke, dass du Tivora mit deinen Ideen und Begegnungen bereicherst. Deine Auszeichnungen und neuen Möglichkeiten warten in deinem Profil.')}</p>
      <p class="state" role="status">${status}</p>`,
    foot: () => html`<button type="button" class="btn main huge" autofocus ?disabled=${state === 'confirming'} @click=${confirm}>${
      state === 'confirmed' ? t('Weiter geht’s') : t('OK · Aufstieg bestätigen')
    }</button>
      <button type="button" class="btn quiet" @click=${() => leave('later')}>${t('Später')}</button>`,
  });
  dialog.element.dataset.state = state;
  return dialog;
}
