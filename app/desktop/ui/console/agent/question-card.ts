// One question of the coding agent. An open one has a field, which keeps what is typed in it whatever is loaded meanwhile.
import { html, nothing, type TemplateResult } from 'lit-html';
import { replaceText } from '../../../../page/kit/put-text.ts';
import { type AgentQuestion, ANSWER_LENGTH, type QuestionState } from '../../../../shared/console/agent-actions.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import { wordFor } from '../../../../shared/word-for.ts';
import { press } from '../blocks/press.ts';
import type { Page } from '../page.ts';

const STATES: Readonly<Record<QuestionState, string>> = {
  open: 'Antwort offen',
  answered: 'Gespeichert · wartet auf Abholung',
  received: 'Von Codex abgeholt',
  closed: 'Geschlossen / abgelaufen',
};

const fieldBeside = ({ target }: Event) =>
  (target as Element).closest('article')?.querySelector('textarea') as HTMLTextAreaElement;

async function send(page: Page, id: string, answer: string): Promise<void> {
  await page.ask('admin-agent-answer', { id, answer });
  await page.refresh();
}

function openCard(page: Page, { id, question, choices = [] }: AgentQuestion, about: TemplateResult): TemplateResult {
  // The placeholder is a space, so that the style can tell whether something was typed.
  return html`<article class="ask" data-health="attention"><h3>${question}</h3>${about}${
    choices.length > 0
      ? html`<div class="acts">${choices.map(
          (choice) =>
            html`<button type="button" class="btn line small" @click=${(event: Event) => replaceText(fieldBeside(event), choice)}>${choice}</button>`,
        )}</div>`
      : nothing
  }<textarea class="input" name="answer-${id}" rows="3" maxlength=${ANSWER_LENGTH} placeholder=" " aria-label="Deine Antwort auf: ${question}"></textarea>
    <button type="button" class="btn main small" @click=${(event: Event) =>
      press(page, () => send(page, id, fieldBeside(event).value))(
        event,
      )}>Antwort im Projekt hinterlegen</button></article>`;
}

export function questionCard(page: Page, asked: AgentQuestion): TemplateResult {
  const { state, updated, question, answer } = asked;
  const label = wordFor(STATES, state);
  const about = html`<p class="note">${label} · ${toTheMinute(updated)}</p>`;
  if (state === 'open') return openCard(page, asked, about);
  return html`<article class="asked"><div><h3>${question}</h3>${about}</div>${answer ? html`<p class="answer">${answer}</p>` : nothing}</article>`;
}
