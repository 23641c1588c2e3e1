// A form that stands in a page. What was typed into it stays, whatever is saved or loaded meanwhile, and marks the form
// as unsaved until it is saved or taken back.
//   const form = inlineForm(page, {                                       once for each view
//     fields: (settings: Settings) => fields(SPECS, settings),
//     submit: (data, settings, id) => page.ask('…', { id, revision: settings.revision, values: valuesIn(SPECS, data) }),
//   })
//   draw: (reply) => panel({ title: 'Werbung' }, form(reply.settings))
// Its `settings` are always the newest, so that saving one form doesn't outdate its neighbours. Where somebody else has
// changed what is being typed here, the form says so before it sends.
import { html, nothing, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { createSending } from '../../../../page/kit/sending.ts';
import { statusLine } from '../../../../page/kit/status.ts';
import { newId } from '../../../../page/new-id.ts';
import type { Page } from '../page.ts';
import { attempt } from './attempt.ts';
import { type Control, controlsIn, givenValue, isTyped, settle } from './follow.ts';

export interface InlineForm<Given> {
  fields(given: Given): unknown;
  submit(data: FormData, given: Given, id: string): Promise<unknown>;
  readonly send?: string;
  /** What a conflict's message ends with. */
  readonly conflict?: string;
  /** Further buttons beside the form's own. */
  more?(given: Given): unknown;
  /** Asks whoever is about to lose what they typed. Without it, what was typed is gone at once. */
  beforeTakingBack?(takeBack: () => Promise<void>): void;
  /** Said once the form is saved. */
  readonly saved?: string;
  /** Whether a secret stays in its field after a refusal, since nobody knows a key by heart. */
  readonly keepsSecrets?: true;
}

/**
 * A field's label, with its group's name: several groups may have a field of this name, such as one for each language.
 */
function nameOf(control: Control): string {
  const name = control.labels?.[0]?.querySelector('span')?.textContent ?? control.ariaLabel ?? control.name;
  const group = control.closest('fieldset')?.querySelector('legend')?.textContent;
  return group ? `${group} · ${name}` : name;
}

export function inlineForm<Given>(page: Page, content: InlineForm<Given>): (given: Given) => TemplateResult {
  const {
    send = 'Speichern',
    conflict = 'Oder speichere noch einmal: Deine Eingaben stehen noch da.',
    saved = '',
    keepsSecrets,
  } = content;
  let form: HTMLFormElement | undefined;
  let newest: Given;
  let id = newId();
  /** What stood in a field when somebody began to type in it. */
  const valuesBeforeTyping = new Map<Control, string>();

  function mark(): void {
    if (!form) return;
    for (const control of controlsIn(form)) {
      if (!isTyped(control)) valuesBeforeTyping.delete(control);
      else if (!valuesBeforeTyping.has(control)) valuesBeforeTyping.set(control, givenValue(control));
    }
    if (valuesBeforeTyping.size) form.dataset.unsaved = 'true';
    else delete form.dataset.unsaved;
  }
  /** Names the fields that somebody else has changed meanwhile, each once: anyone who sends again means it. */
  function overtaken(): string {
    const changed = [...valuesBeforeTyping].filter(([control, value]) => givenValue(control) !== value);
    for (const [control] of changed) valuesBeforeTyping.set(control, givenValue(control));
    const names = changed.map(([control]) => nameOf(control)).join(', ');
    return names && `Inzwischen wurde geändert: ${names}. Lade den aktuellen Stand, oder speichere noch einmal.`;
  }
  async function takeBack(): Promise<void> {
    form?.reset();
    mark();
    sending.say('');
    await page.refresh();
  }

  const sending = createSending({
    element: () => form as HTMLFormElement,
    redraw: page.redraw,
    gone: () => page.signal.aborted,
    async send(data) {
      const error = overtaken();
      if (error) return { ok: false, error };
      const place = form as HTMLFormElement;
      const answer = await attempt(page, place, () => content.submit(data, newest, id), {
        conflict,
        keepsSecrets,
        // While somebody types, the page doesn't load by itself, and a second try with old settings would fail like the
        // first.
        conflicted: () => void page.refresh(),
      });
      if (answer?.ok === false) return answer;
      id = newId();
      settle(place);
      mark();
      await page.refresh();
      sending.say(saved);
      return undefined;
    },
  });

  return (reply) => {
    newest = reply;
    const drawn = (element: Element | undefined) => {
      form = element?.closest('form') ?? form;
      mark();
    };
    return html`<form class="stands" novalidate @submit=${sending.submit} @input=${mark} @change=${mark}>
      ${content.fields(reply)}
      ${statusLine(sending.status)}
      <div class="acts" ${ref(drawn)}>
        <button class="btn main small" aria-disabled=${sending.busy || nothing}>${send}</button>
        <button type="button" class="btn line small take-back" @click=${() => (content.beforeTakingBack ? content.beforeTakingBack(takeBack) : takeBack())}>Aktuellen Stand laden</button>${content.more?.(reply)}
      </div>
    </form>`;
  };
}
