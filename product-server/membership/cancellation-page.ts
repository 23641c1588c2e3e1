// The page on which anybody ends a contract, signed in or not: a plain form that needs no script.
import { maxLength, minLength, object, pipe, string, trim } from 'valibot';
import { escaped } from '../../app/shared/escaped.ts';
import { LANGUAGE_NAMES, LANGUAGES, type Language, languageOf } from '../../app/shared/texts/language.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import { check, textOf } from '../actions.ts';
import { cannotStore } from '../durable-writes.ts';
import { type OpenEndpoint, Refused, type Reply } from '../endpoint.ts';
import { hashOf } from '../hash.ts';
import { languageAsked } from '../language-asked.ts';
import { newId } from '../new-id.ts';
import { createRateLimit } from '../rate-limits.ts';
import { mailAddress } from '../schemas.ts';
import { isFull } from '../storage.ts';
import { sayIn, sitePage } from '../written-page.ts';
import { CANCELLATION_FIELDS, type CancellationForm, receivedAt } from './cancellations.ts';

const HOUR = 3_600_000;
const FORMS_AN_HOUR = 20;

const LABELS: Readonly<Record<keyof CancellationForm, readonly [label: Text, attributes: string]>> = {
  name: ['Dein Name', 'required maxlength="200" autocomplete="name"'],
  email: ['Deine E-Mail-Adresse, für die Bestätigung', 'type="email" required maxlength="200" autocomplete="email"'],
  reference: ['Welcher Vertrag? Zum Beispiel die Nummer einer Rechnung', 'maxlength="200"'],
  requested_date: ['Zu welchem Tag? Ohne Angabe zum nächstmöglichen', 'type="date"'],
  reason: ['Grund, wenn du einen nennen möchtest', 'maxlength="1000"'],
};

const line = (most: number) => pipe(string(), trim(), maxLength(most, 'Bitte kürzer schreiben.' satisfies Text));
const form = object({
  name: pipe(line(200), minLength(1, 'Bitte gib deinen Namen an.' satisfies Text)),
  email: pipe(line(200), mailAddress),
  reference: line(200),
  requested_date: line(40),
  reason: line(1000),
});

const titleIn = (language: Language) => sayIn(language)('Vertrag kündigen');

interface Typed {
  readonly words: Partial<CancellationForm>;
  readonly problem: Text;
  readonly status: number;
}

function formPage(language: Language, request: string, typed?: Typed): Reply {
  const say = sayIn(language);
  const field = (name: keyof CancellationForm) => {
    const [label, attributes] = LABELS[name];
    const value = escaped(typed?.words[name] ?? '');
    const input =
      name === 'reason'
        ? `<textarea class="input" name="${name}" rows="3" ${attributes}>${value}</textarea>`
        : `<input class="input" name="${name}" ${attributes} value="${value}">`;
    return `<label class="field"><span>${say(label)}</span>${input}</label>`;
  };
  const links = LANGUAGES.map(
    (each) =>
      `<a href="?lang=${each}" lang="${each}" hreflang="${each}"${each === language ? ' aria-current="true"' : ''}>${LANGUAGE_NAMES[each]}</a>`,
  );
  // Links to other languages would lead away from what was typed.
  const languageLinks = typed ? '' : `<nav class="tongues" aria-label="${say('Sprache')}">${links.join('')}</nav>`;
  const reply = sitePage(
    language,
    titleIn(language),
    `<p class="lead">${say('Damit endet die Verlängerung. Was du bezahlt hast, gilt bis zum Ende des Monats weiter.')}</p>
${typed ? `<p class="status err" role="alert">${say(typed.problem)}</p>` : ''}
<form method="post" action="?lang=${language}&amp;sent"><input type="hidden" name="request" value="${request}">${CANCELLATION_FIELDS.map(field).join('')}
<button class="btn main">${say('Jetzt kündigen')}</button></form>`,
    { beside: languageLinks, ...(typed && { status: typed.status }) },
  );
  // Whoever goes back to the form gets this very one: a new one, sent again, would be another case. Browsers keep no
  // page whose own address a form is sent to.
  return { ...reply, headers: { ...reply.headers, 'Cache-Control': 'private, no-cache' } };
}

export const openCancellationPage: OpenEndpoint = ({ membership: { cancellations }, clock, networkOf }) => {
  const forms = createRateLimit(clock, FORMS_AN_HOUR, HOUR);
  return {
    path: '/vertrag-kuendigen.php',
    limit: 16_384,
    async answer(request) {
      const { method, url, headers, body } = request;
      const language = languageOf(url.searchParams.get('lang')) ?? languageAsked(headers['accept-language']);
      if (method !== 'POST') return formPage(language, newId());
      const fields = Object.fromEntries(new URLSearchParams(await textOf(body)));
      // The form brings the request's id along, so that pressing twice ends one contract.
      const requestId = /^[0-9a-f]{32}$/.test(fields.request ?? '') ? String(fields.request) : newId();
      // Forms write every line's end in two signs.
      const typed = (name: string) => (fields[name] ?? '').replaceAll('\r\n', '\n');
      const words = Object.fromEntries(CANCELLATION_FIELDS.map((name) => [name, typed(name)]));
      try {
        const cancellation = check(form, words);
        // If somebody goes back to the form, and corrects their address or names another contract, that is a new
        // request.
        const cancellationKey = hashOf(requestId + JSON.stringify(cancellation));
        const { id, created } = forms.keep(
          networkOf(request),
          'Aus deinem Netzwerk kamen gerade sehr viele Kündigungen. Bitte versuche es in einer Stunde noch einmal.',
          cancellations.find(cancellationKey) ? 0 : 1,
          () => cancellations.receive(cancellationKey, cancellation, language),
        );
        const say = sayIn(language);
        return sitePage(
          language,
          titleIn(language),
          `<p class="lead">${say('Deine Kündigung ist eingegangen.')}</p>
<p>${say('Vorgang')} <b>${id}</b>, ${receivedAt(created, language)}. ${say('Eine Bestätigung ist per E-Mail unterwegs.')}</p>`,
        );
      } catch (error) {
        const refusal = isFull(error) ? cannotStore() : error;
        if (!(refusal instanceof Refused)) throw error;
        return formPage(language, requestId, { words, problem: refusal.message as Text, status: refusal.status });
      }
    },
  };
};
