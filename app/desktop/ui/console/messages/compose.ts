// Writing a message: it is saved as a draft, and sent from its preview.
import { html, nothing } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { ref } from 'lit-html/directives/ref.js';
import { createSending } from '../../../../page/kit/sending.ts';
import { statusLine } from '../../../../page/kit/status.ts';
import type {
  OperatorMessageDraft,
  OperatorMessageRow,
  OperatorMessagesOverview,
} from '../../../../shared/console/messages-actions.ts';
import type { MessageAction } from '../../../../shared/support/service-messages.ts';
import { attempt } from '../blocks/attempt.ts';
import { agreed, openEdit } from '../blocks/dialogs.ts';
import { settle } from '../blocks/follow.ts';
import { panel } from '../blocks/panel.ts';
import type { Page } from '../page.ts';
import { createChooser } from './chooser.ts';
import { complaintAbout, draftIn, emptyDraft } from './draft.ts';
import { draftFields } from './draft-fields.ts';
import { leaveBehind, takeUp } from './left-behind.ts';
import { openPreview } from './preview.ts';
import { OTHER_LANGUAGES } from './words.ts';

const LANGUAGES = ['de', ...OTHER_LANGUAGES] as const;
const OUT = 'Meldung bereitgestellt. Tatsächliche Anzeige und Bestätigung werden getrennt gemeldet.';

export interface Compose {
  draw(overview: OperatorMessagesOverview): unknown;
  /** Opens a stored message in the form, and asks first where something would be lost. */
  edit(row: OperatorMessageRow): void;
  /** Hears that a message is out. */
  sent(id: string): void;
  withdrawn(id: string): void;
}

export function createCompose(page: Page): Compose {
  const isOwner = page.role === 'owner';
  const empty = () => emptyDraft(isOwner);
  const leftDraft = takeUp();
  let draft = leftDraft?.draft ?? empty();
  /** How many drafts have stood here. Each gets a form of its own, so that nothing typed goes from one to the next. */
  let forms = 0;
  let form: HTMLFormElement | undefined;
  let unsaved = leftDraft !== undefined;
  let sends = false;
  /** The action and the receivers that are chosen now decide which fields there are. */
  let kind: MessageAction['kind'] = draft.messageAction.kind;
  let mode = draft.targets.mode;
  const chooser = createChooser(page, () => touch(), leftDraft?.chosen);
  leaveBehind(
    // If the server never answered, there was no form, and the draft is as it was.
    () => (unsaved ? { draft: form ? read(new FormData(form)) : draft, chosen: chooser.chosen } : undefined),
    page.signal,
  );

  function touch(): void {
    // A draft that was emptied again holds nothing that could get lost.
    unsaved = !form || draft.id !== '' || JSON.stringify(read(new FormData(form))) !== JSON.stringify(empty());
    page.redraw();
  }
  function load(next: OperatorMessageDraft, scroll = true): void {
    draft = next;
    forms++;
    unsaved = false;
    kind = next.messageAction.kind;
    mode = next.targets.mode;
    chooser.set(next.targets.userIds);
    sending.say('');
    if (scroll) form?.scrollIntoView({ behavior: 'smooth', block: 'start' });
  }
  /** Makes the words in the form a draft of their own, which belongs to no stored message any more. */
  function letGo(): void {
    draft = { ...draft, id: '', revision: 0 };
    unsaved = true;
  }
  function replace(next: OperatorMessageDraft): void {
    if (!unsaved) load(next);
    else
      openEdit(page, {
        heading: 'Ungespeicherte Meldung verwerfen?',
        className: 'small',
        danger: true,
        fields: () => html`<p>Der gespeicherte Stand bleibt erhalten. Nur diese offenen Eingaben werden verworfen.</p>`,
        send: 'Eingaben verwerfen',
        leave: 'Weiter bearbeiten',
        submit: async () => load(next),
      });
  }

  const read = (data: FormData) =>
    draftIn(data, { id: draft.id, revision: draft.revision, mode, chosen: [...chooser.chosen.keys()] });

  const sending = createSending({
    element: () => form as HTMLFormElement,
    redraw: page.redraw,
    gone: () => page.signal.aborted,
    async send(data) {
      const toPreview = sends;
      sends = false;
      const wanted = read(data);
      const error = complaintAbout(wanted);
      if (error) return { ok: false, error, field: null };
      const place = form as HTMLFormElement;
      const save = async () => {
        draft = { ...wanted, ...(await page.ask('admin-operator-messages-save', wanted)) };
      };
      const refused = await attempt(page, place, save, {
        conflict: 'Speicherst du noch einmal, werden deine Worte ein eigener Entwurf.',
        conflicted() {
          letGo();
          void page.refresh();
        },
      });
      if (refused) return refused;
      settle(place);
      unsaved = false;
      if (!toPreview) {
        await page.refresh();
        sending.say('Entwurf gespeichert. Es wurde keine Meldung bereitgestellt.');
        return undefined;
      }
      const failed = await attempt(page, place, () => openPreview(page, draft, compose.sent));
      if (failed) {
        const reason = failed.error ?? 'Die Anfrage konnte nicht bestätigt werden.';
        return { ...failed, error: `Entwurf gespeichert, aber nicht gesendet. ${reason}` };
      }
      sending.say('Entwurf gespeichert. Bitte die konkrete Versandvorschau prüfen und bestätigen.');
      return undefined;
    },
  });
  function send(): void {
    sends = true;
    form?.requestSubmit();
    // A missing word may have stopped the form: then the next press decides anew where it leads.
    sends = false;
  }

  /** Fills the form from a template, in all four languages: those that the template lacks are emptied. */
  function fill({ settings }: OperatorMessagesOverview, key: string): void {
    const template = settings.values.templates[key];
    if (!template || !form) return;
    const { texts, severity, action } = template;
    const href = action.kind === 'link' ? action.href : '';
    const values: Record<string, string> = { severity, action: action.kind, href };
    for (const language of LANGUAGES) {
      values[`title-${language}`] = texts[language]?.title ?? '';
      values[`body-${language}`] = texts[language]?.body ?? '';
    }
    kind = action.kind;
    unsaved = true;
    page.redraw();
    for (const [name, value] of Object.entries(values)) {
      const field = form.elements.namedItem(name) as HTMLInputElement | null;
      if (field) field.value = value;
    }
  }
  /** Takes a template. Own words can't be brought back, so it replaces them only if their writer says so. */
  async function choose(overview: OperatorMessagesOverview, list: HTMLSelectElement): Promise<void> {
    const { value: key, form } = list;
    const known = Object.values(overview.settings.values.templates).flatMap(({ texts }) =>
      LANGUAGES.flatMap((language) => [texts[language]?.title, texts[language]?.body]),
    );
    const typed = LANGUAGES.flatMap((language) => ['title', 'body'].map((part) => `${part}-${language}`))
      .map((name) => (form?.elements.namedItem(name) as HTMLInputElement | null)?.value.trim())
      .filter((text) => text && !known.includes(text));
    const question = {
      heading: 'Eigenen Text ersetzen?',
      text: 'Die Vorlage ersetzt deine Texte in allen Sprachen.',
      send: 'Text ersetzen',
    };
    if (typed.length === 0 || (await agreed(page, question))) fill(overview, key);
    else list.value = '';
  }
  function followChoice({ target }: Event): void {
    const field = target as HTMLInputElement;
    if (!field.name) return;
    if (field.name === 'action') kind = field.value as typeof kind;
    if (field.name === 'mode') mode = field.value as typeof mode;
    touch();
  }

  function formFor(overview: OperatorMessagesOverview) {
    const { templates } = overview.settings.values;
    const accounts = mode === 'users' ? chooser.draw() : nothing;
    const take = ({ target }: Event) => {
      const list = target as HTMLSelectElement;
      if (list.name === 'template' && list.value) void choose(overview, list);
    };
    return html`<form class="stands" novalidate data-unsaved=${unsaved || nothing} ${ref((element) => (form = (element as HTMLFormElement) ?? form))}
      @submit=${sending.submit} @input=${followChoice} @change=${take}>
      ${draftFields({ draft, kind, isOwner, templates, accounts })}
      ${statusLine(sending.status)}
      <div class="acts"><button type="button" class="btn main" aria-disabled=${sending.busy || nothing} @click=${send}>Senden</button>
        <button class="btn line" aria-disabled=${sending.busy || nothing}>Entwurf speichern</button>
        <button type="button" class="btn quiet" @click=${() => replace(empty())}>Neuer leerer Entwurf</button></div>
      <p class="note">Senden speichert den aktuellen Stand und öffnet die Versandvorschau. Erst die dortige Bestätigung sendet die Meldung einmalig.</p>
      <p class="note">Bei der Rückkehr werden Ablauf und aktuelle Version erneut geprüft. Ältere Apps ohne Meldungsempfänger können diese Funktion noch nicht nutzen; eine Bereitstellung ist kein Zustellnachweis. Aktionen sind feste, lokale Funktionen und starten keine unbeaufsichtigte Installation.</p>
    </form>`;
  }

  /** The message of which the form says that it is out. */
  let publishedId = '';
  const compose: Compose = {
    draw: (overview) =>
      panel(
        {
          title: draft.id ? 'Entwurf bearbeiten' : 'Neue Betriebsmeldung',
          detail: 'Als Entwurf speichern oder einmalig nach Vorschau senden',
        },
        keyed(forms, formFor(overview)),
      ),
    edit: ({ id, revision, texts, severity, action, targets, ttl }) =>
      replace({ id, revision, texts, severity, messageAction: action, targets, ttl }),
    sent(id) {
      compose.withdrawn(id);
      sending.say(OUT);
      publishedId = id;
    },
    withdrawn(id) {
      if (publishedId === id && sending.status.text === OUT) sending.say('');
      if (draft.id !== id) return;
      if (unsaved) letGo();
      else load(empty(), false);
    },
  };
  return compose;
}
