// "Wer ist hier?": who is in a room right now.
import { html, type TemplateResult } from 'lit-html';
import type { Participant, ParticipantList, ProfileFact } from '../../../shared/chat/chat-protocol.ts';
import { openDialog } from '../../../shared/page/kit/dialog.ts';
import { person } from '../../../shared/page/kit/person.ts';
import { failed, loading } from '../../../shared/page/kit/states.ts';
import { request } from '../bridge.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { face, memberName } from '../people/avatars.ts';
import { appState, onState } from '../state.ts';

const REFRESH = 10_000;

const facts = (): [ProfileFact, string][] => [
  ['bio', t('Über mich')],
  ['firstName', t('Vorname')],
  ['lastName', t('Nachname')],
  ['birthDate', t('Geburtsdatum')],
  ['city', t('Ort')],
  ['country', t('Land')],
  ['work', t('Beruf')],
  ['education', t('Ausbildung')],
  ['website', t('Website')],
  ['interests', t('Interessen')],
  ['languages', t('Sprachen')],
  ['contactEmail', t('Kontakt-E-Mail')],
  ['socialLink', t('Weiteres Profil')],
];

function entry({ id, guest, username, fields }: Participant): TemplateResult {
  const name = fields.displayName || username || t('Gast');
  const member = guest ? undefined : id ? { user: id } : { username };
  const shown = guest ? [] : facts().filter(([key]) => fields[key]);
  return html`<li>
    ${member ? face(member, name) : person({ name, guest: '' })}
    <div>
      ${member ? memberName(member, name) : html`<b dir="auto">${name}</b>`}
      ${guest ? html`<small>${t('Gast')}</small>` : ''}
      ${shown.length ? html`<dl>${shown.map(([key, label]) => html`<div><dt>${label}</dt><dd dir="auto">${fields[key]}</dd></div>`)}</dl>` : ''}
    </div>
  </li>`;
}

const unlisted = (count: number) =>
  count === 1
    ? t('1 weiterer Teilnehmer ohne sichtbares Profil.')
    : t('{count} weitere Teilnehmer ohne sichtbares Profil.', { count });

function summary({ total, guests }: ParticipantList): string {
  return guests === 1
    ? t('{total} online · {guests} Gast · Live, alle 10 Sekunden', { total, guests })
    : t('{total} online · {guests} Gäste · Live, alle 10 Sekunden', { total, guests });
}

const everybody = (list: ParticipantList) => html`<p class="note" role="status">${summary(list)}</p>
  <ul>${list.members.map(entry)}</ul>
  ${list.unlisted ? html`<p class="note">${unlisted(list.unlisted)}</p>` : ''}
  ${list.total === 0 ? html`<p>${t('Gerade niemand in diesem Chat.')}</p>` : ''}`;

export async function openParticipants(room: string): Promise<void> {
  let list: ParticipantList | undefined;
  let problem = '';
  let busy = false;

  const dialog = openDialog({
    heading: t('Wer ist hier?'),
    className: 'participants',
    body() {
      if (problem) return failed(problem, load);
      return list ? everybody(list) : loading(t('Teilnehmer werden geladen …'));
    },
    foot: ({ close }) => html`<button type="button" class="btn line" @click=${load}>${t('Aktualisieren')}</button>
      <button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>`,
  });

  async function load(): Promise<void> {
    if (busy || dialog.signal.aborted) return;
    busy = true;
    const reply = await request('participants', room).catch(() => ({ ok: false }) as const);
    busy = false;
    const error = 'error' in reply ? reply.error : undefined;
    problem = reply.ok ? '' : error ? tAny(error) : t('Teilnehmer konnten nicht geladen werden.');
    if (reply.ok) list = reply as unknown as ParticipantList;
    dialog.redraw();
  }

  const timer = setInterval(() => document.hidden || load(), REFRESH);
  dialog.signal.addEventListener('abort', () => clearInterval(timer));
  const account = appState()?.account?.id;
  onState((state) => state.account?.id !== account && dialog.close(), dialog.signal);
  await load();
}
