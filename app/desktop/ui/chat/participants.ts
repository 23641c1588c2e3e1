// "Wer ist hier?": who is in a room right now.
import { html, nothing, type TemplateResult } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { icon } from '../../../page/kit/icon.ts';
import { longList } from '../../../page/kit/long-list.ts';
import { person } from '../../../page/kit/person.ts';
import { sendingIn } from '../../../page/kit/sending.ts';
import { failed, loading } from '../../../page/kit/states.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { live } from '../../../page/live.ts';
import { t } from '../../../page/texts.ts';
import type { Participant, ParticipantList, ProfileFact } from '../../../shared/chat/chat-protocol.ts';
import { face } from '../faces/avatars.ts';
import { factWords } from '../faces/fact-words.ts';
import { markedMember, nameLink } from '../faces/name-link.ts';
import { wayToTalk } from '../faces/private-talk.ts';
import { befriend, whenRelationsChange } from '../faces/relations.ts';
import { done } from '../ground/asking.ts';
import { request } from '../ground/bridge.ts';
import { openProfile } from '../ground/dialogues.ts';
import { appState, onState } from '../ground/state.ts';
import { guestLink } from './guest-link.ts';
import { shownName } from './guests.ts';

const REFRESH = 10_000;

/** The facts that stand below what somebody says about themselves. */
const facts = (): [ProfileFact, string][] => [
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

/** Anyone who isn't known to the server has nothing to press. */
function guest({ guestId, username, fields }: Participant): TemplateResult {
  const name = shownName(fields.displayName || username);
  return html`${person({ name, guest: guestId ?? '' })}
    <div class="grow">${guestId ? guestLink(guestId, name) : html`<b dir="auto">${name}</b>`}
      <small>${guestId ? t('Gast · Kontaktmöglichkeiten am Namen öffnen') : t('Gast')}</small></div>`;
}

interface Acts {
  /** Whether one of these runs, so that the others wait. */
  readonly busy: boolean;
  befriend(user: string): void;
  write(username: string): void;
}

function member(participant: Participant, { busy, befriend, write }: Acts): TemplateResult {
  const { id, username, fields, mine, relationship = '', canRequest, canMessage } = participant;
  const target = id ? markedMember(id, participant) : { username };
  const name = fields.displayName || username;
  const filledFacts = facts().filter(([key]) => fields[key]);
  const readerOfOther = !mine && appState()?.account;
  const unknown = relationship === 'guest';
  const act = (sign: string, title: string, run: () => unknown) =>
    html`<button type="button" class="btn icon" title=${title} aria-label=${title} aria-disabled=${busy} @click=${run}>${icon(sign)}</button>`;
  return html`${face(target, name)}
    <div class="grow">${nameLink(target, name)}
      ${fields.bio ? html`<p dir="auto">${fields.bio}</p>` : nothing}
      ${filledFacts.length ? html`<dl>${filledFacts.map(([key, label]) => html`<div><dt>${label}</dt><dd dir="auto">${factWords(key, fields[key] ?? '')}</dd></div>`)}</dl>` : nothing}
    </div>
    <div class="acts">${act('person', t('Profil öffnen'), () => openProfile(target))}${
      readerOfOther && id && (unknown || (relationship === '' && canRequest))
        ? act('invite', t('Als Freund hinzufügen'), () => befriend(id))
        : nothing
    }${readerOfOther && (unknown || canMessage) ? act('chat', t('Private Nachricht'), () => write(username)) : nothing}</div>`;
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

const everybody = (list: ParticipantList, acts: Acts) => html`<ul>${longList(
  list.members,
  ({ id, guestId, username }) => id || guestId || username,
  (each) => html`<li>${each.guest ? guest(each) : member(each, acts)}</li>`,
)}</ul>
  ${list.unlisted ? html`<p class="note">${unlisted(list.unlisted)}</p>` : nothing}
  ${list.total === 0 ? html`<p>${t('Gerade niemand in diesem Chat.')}</p>` : nothing}`;

export async function openParticipants(room: string): Promise<void> {
  let list: ParticipantList | undefined;
  let problem = '';

  const sending = sendingIn(() => dialog);
  const acts: Acts = {
    get busy() {
      return sending.busy;
    },
    befriend: (user) => void sending.run(() => befriend(user, 'request').then(() => ({ ok: true })), { repeats: true }),
    write: (username) => void sending.run(wayToTalk(username), { repeats: true }),
  };
  const load = () => news.refresh();

  const dialog: OpenDialog = openDialog({
    heading: t('Wer ist hier?'),
    className: 'participants',
    intro: () =>
      list
        ? html`<p class="note" role="status"><span class="dot ${problem ? '' : 'on'}"></span>${problem || summary(list)}</p>`
        : nothing,
    body() {
      // A moment without the server takes nobody away from under their reader's eyes.
      if (list) return everybody(list, acts);
      return problem ? failed(problem, load) : loading(t('Teilnehmer werden geladen …'));
    },
    foot: ({ close }) => html`<button type="button" class="btn line" @click=${load}>${t('Aktualisieren')}</button>
      <button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>${statusLine(sending.status)}`,
  });

  const news = live({
    load: () => done(request('participants', room), 'Teilnehmer konnten nicht geladen werden.'),
    owner: () => room,
    draw(found) {
      list = found as unknown as ParticipantList;
      problem = '';
      dialog.redraw();
    },
    failed(error) {
      problem = failureText(error);
      dialog.redraw();
    },
    signal: dialog.signal,
  });

  whenRelationsChange(() => void load(), dialog.signal);
  const timer = setInterval(() => document.hidden || news.busy || load(), REFRESH);
  dialog.signal.addEventListener('abort', () => clearInterval(timer));
  const account = appState()?.account?.id;
  onState((state) => state.account?.id !== account && dialog.close(), dialog.signal);
  await load();
}
