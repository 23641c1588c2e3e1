// Where anybody ends a contract, signed in or not: a plain form that needs no script.
import { email, maxLength, minLength, object, pipe, string, transform } from 'valibot';
import { escaped } from '../../app/shared/escaped.ts';
import { check, textOf } from '../actions.ts';
import { type OpenEndpoint, Refused, type Reply } from '../endpoint.ts';
import { createLimit } from '../limits.ts';
import { newId } from '../new-id.ts';
import { GUARDS } from '../web-pages.ts';
import { CANCELLATION_FIELDS, type CancellationForm, receivedAt } from './cancellations.ts';

const HOUR = 3_600_000;
const FORMS_AN_HOUR = 20;

const LABELS: Readonly<Record<keyof CancellationForm, readonly [label: string, attributes: string]>> = {
  name: ['Dein Name', 'required maxlength="200" autocomplete="name"'],
  email: ['Deine E-Mail-Adresse, für die Bestätigung', 'type="email" required maxlength="200" autocomplete="email"'],
  reference: ['Welcher Vertrag? Zum Beispiel die Nummer einer Rechnung', 'maxlength="200"'],
  requested_date: ['Zu welchem Tag? Ohne Angabe zum nächstmöglichen', 'type="date"'],
  reason: ['Grund, wenn du einen nennen möchtest', 'maxlength="1000"'],
};

const line = (most: number) =>
  pipe(
    string(),
    transform((text) => text.trim()),
    maxLength(most, 'Bitte kürzer schreiben.'),
  );
const form = object({
  name: pipe(line(200), minLength(1, 'Bitte gib deinen Namen an.')),
  email: pipe(line(200), email('Bitte eine gültige E-Mail-Adresse eingeben.')),
  reference: line(200),
  requested_date: line(40),
  reason: line(1000),
});

const page = (content: string, status = 200): Reply => ({
  status,
  headers: { ...GUARDS, 'Content-Type': 'text/html; charset=utf-8' },
  body: `<!doctype html><html lang="de" data-theme="light"><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">
<title>Vertrag kündigen · Tivora</title><link rel="stylesheet" href="/about.css">
<body class="web-page about-page"><header class="site-head"><a class="home" href="/"><b>Tivora</b></a></header><main id="inhalt"><h1>Vertrag kündigen</h1>${content}</main>
<footer class="site-foot"><span>Tivora · Gespräche zu jeder Seite</span><a href="/impressum.html">Impressum</a><a href="/datenschutz.html">Datenschutz</a></footer></body></html>`,
});

function formPage(request: string, typed: Partial<CancellationForm> = {}, problem = '', status?: number): Reply {
  const field = (name: keyof CancellationForm) => {
    const [label, attributes] = LABELS[name];
    const value = escaped(typed[name] ?? '');
    const input =
      name === 'reason'
        ? `<textarea class="input" name="${name}" rows="3" ${attributes}>${value}</textarea>`
        : `<input class="input" name="${name}" ${attributes} value="${value}">`;
    return `<label class="field"><span>${label}</span>${input}</label>`;
  };
  return page(
    `<p class="lead">Damit endet die Verlängerung. Was du bezahlt hast, gilt bis zum Ende des Monats weiter.</p>
${problem && `<p class="status err" role="alert">${escaped(problem)}</p>`}
<form method="post"><input type="hidden" name="request" value="${request}">${CANCELLATION_FIELDS.map(field).join('')}
<button class="btn main">Jetzt kündigen</button></form>`,
    status,
  );
}

export const openCancellationPage: OpenEndpoint = ({ membership: { cancellations }, clock, networkOf }) => {
  const forms = createLimit(clock, FORMS_AN_HOUR, HOUR);
  return {
    path: '/vertrag-kuendigen.php',
    limit: 16_384,
    async answer(request) {
      if (request.method !== 'POST') return formPage(newId());
      const sent = Object.fromEntries(new URLSearchParams(await textOf(request.body)));
      // The form brings it along, so that pressing twice ends one contract.
      const known = /^[0-9a-f]{32}$/.test(sent.request ?? '') ? String(sent.request) : newId();
      const typed = Object.fromEntries(CANCELLATION_FIELDS.map((name) => [name, sent[name] ?? '']));
      try {
        const wanted = check(form, typed);
        if (!cancellations.find(known)) {
          if (forms.isReached(networkOf(request))) {
            throw Refused.of(
              'Aus deinem Netzwerk kamen gerade sehr viele Kündigungen. Bitte versuche es in einer Stunde noch einmal.',
              429,
            );
          }
          forms.count(networkOf(request));
        }
        const { id, created } = cancellations.receive(known, wanted);
        return page(`<p class="lead">Deine Kündigung ist eingegangen.</p>
<p>Vorgang <b>${id}</b>, ${receivedAt(created)}. Eine Bestätigung ist per E-Mail unterwegs.</p>`);
      } catch (error) {
        if (!(error instanceof Refused)) throw error;
        return formPage(known, typed, error.message, error.status);
      }
    },
  };
};
