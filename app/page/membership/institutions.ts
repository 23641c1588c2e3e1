// Where somebody manages the institution that they speak for, or accepts to speak for one.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import {
  INSTITUTION_COLORS,
  type Institution,
  type InstitutionActions,
  type InstitutionFacts,
  MEMBER_PAGE,
  type Representative,
  SUSPENDED,
} from '../../shared/membership/institutions.ts';
import { ownChanges } from '../../shared/own-changes.ts';
import { UserError } from '../../shared/user-error.ts';
import { drawNews } from '../kit/blind-press.ts';
import { cssValues } from '../kit/css-values.ts';
import { holdForm } from '../kit/hold-form.ts';
import { icon } from '../kit/icon.ts';
import { type Status, statusLine } from '../kit/status.ts';
import { translateValidation } from '../kit/validation-messages.ts';
import { t, tAny } from '../texts.ts';
import { tryAgain } from '../try-again.ts';
import { type InstitutionFields, institutionFields } from './institution-fields.ts';
import { openMembership } from './open.ts';
import { colorOf } from './person-marks.ts';

export type AskInstitutions = <Name extends keyof InstitutionActions>(
  action: Name,
  fields: InstitutionActions[Name]['in'],
) => Promise<InstitutionActions[Name]['out']>;

export interface ManageOptions {
  /** Private accounts may begin here; else they see nothing. */
  readonly mayBegin?: boolean;
  /** Runs after something was saved. */
  changed?(): void;
}

let views = 0;

const entryFacts = ({ name, kind, employees, color }: InstitutionFacts): InstitutionFacts => ({
  name,
  kind,
  employees,
  color,
});
const factsOf = (institution: Institution) => JSON.stringify(entryFacts(institution));

/** Draws the view into the host and keeps it current after each change. Another view of the same host ends this one. */
export async function manageInstitutions(
  host: HTMLElement,
  ask: AskInstitutions,
  { mayBegin = false, changed }: ManageOptions = {},
): Promise<void> {
  const owner = String(++views);
  host.dataset.institutionView = owner;
  host.hidden = false;
  let items: readonly Institution[] | undefined;
  /** The fields of each institution by its id, and of a new one. */
  let forms = new Map<string, InstitutionFields>();
  /** The institution that was just saved: its form begins anew, so that nobody keeps an old tick. */
  let savedId = '';
  /**
   * What was sent since the institutions were loaded, and may have arrived: whoever then takes it back has changed
   * that, too.
   */
  let unanswered: (InstitutionFacts & Pick<Institution, 'id'>)[] = [];
  let memberOffset = 0;
  let loads = 0;
  let busy = false;
  let status: Status = { text: '' };
  const isHere = () => host.dataset.institutionView === owner && host.isConnected;
  /**
   * Whether somebody may begin an institution of their own. Anybody may invite them: that alone keeps nobody from it.
   */
  const canBegin = (all: readonly Institution[]) =>
    mayBegin ? all.every(({ membershipStatus }) => membershipStatus === 'invited') : !all.length;

  function say(text: string, tone?: 'bad'): void {
    status = { text, tone };
    // On a slow line, somebody presses again, and the next person has just come there.
    drawNews(draw);
  }

  /** Says what came of a press that may have been far below: the line comes into sight. */
  function tell(text: string, tone?: 'bad'): void {
    if (!isHere()) return;
    say(text, tone);
    const line = host.querySelector(':scope > :is(.status, [role=status])');
    drawNews(() => line?.scrollIntoView({ block: 'nearest' }));
  }

  async function load(): Promise<void> {
    const mine = ++loads;
    say(t('Institutionszugang wird geladen …'));
    const reply = await ask('organization-get', { memberOffset });
    if (mine !== loads || !isHere()) return;
    if (reply.accountType !== 'organization' && !mayBegin) {
      render(nothing, host);
      host.hidden = true;
      return;
    }
    const before = new Map(items?.map((each) => [each.id, factsOf(each)]));
    // Anyone who invites somebody in between goes on with what they typed.
    const goesOn = (each: Institution) => each.id !== savedId && before.get(each.id) === factsOf(each);
    const formOf = (each: Institution) => (goesOn(each) && forms.get(each.id)) || institutionFields(each, false);
    items = reply.items;
    unanswered = [];
    forms = new Map(items.map((each) => [each.id, formOf(each)]));
    savedId = '';
    if (canBegin(items)) forms.set('', institutionFields(undefined, false));
    if (reply.pilotEnded) for (const each of forms.values()) each.endPilot();
    say(t('Persönliche Vertreter und bestätigte Kontingente. Den Zahlungsstand findest du beim Unternehmenstarif.'));
  }

  /** Does one thing at a time. What `writes` is called saved only once the server has confirmed it. */
  const act =
    (work: () => unknown, writes: boolean) =>
    async (event: Event): Promise<void> => {
      event.preventDefault();
      if (busy) return;
      const form = event.currentTarget instanceof HTMLFormElement ? event.currentTarget : undefined;
      const button = (event as SubmitEvent).submitter ?? (event.currentTarget as HTMLElement);
      busy = true;
      button.ariaDisabled = 'true';
      // The form is emptied when it has succeeded: what was written meanwhile would go, too.
      const release = form && holdForm(form);
      try {
        await work();
        if (writes) {
          form?.reset();
          await load();
          changed?.();
          tell(t('Gespeichert.'));
        }
      } catch (error) {
        tell(tAny((error as Error).message || 'Bitte erneut versuchen.'), 'bad');
      } finally {
        busy = false;
        release?.();
        button.ariaDisabled = null;
      }
    };
  const turnTo = (offset: number) =>
    act(() => {
      memberOffset = Math.max(0, offset);
      return load();
    }, false);

  function draw(): void {
    if (!isHere()) return;
    render(
      html`<h3>${t('Unternehmen & Institution')}</h3>
        ${status.tone ? statusLine(status) : html`<p class="note" role="status">${status.text}</p>`}
        ${items ? repeat(items, ({ id }) => id, card) : nothing}${items && canBegin(items) ? beginning() : nothing}`,
      host,
    );
  }

  const entryOf = (id: string) => {
    const { organization } = forms.get(id)?.value() ?? {};
    if (!organization) throw UserError.of('Bitte erneut versuchen.');
    return organization;
  };

  const beginning =
    () => html`<form @invalid=${translateValidation} @submit=${act(() => ask('organization-create', { organization: entryOf('') }), true)}>
      <p>${t('Du kannst dein persönliches Konto als namentlichen Vertreter einer Institution kennzeichnen.')}</p>
      ${forms.get('')?.node}<div class="acts"><button class="btn main">${t('Institutionszugang erstellen')}</button></div></form>`;

  function card(item: Institution): TemplateResult {
    const { id, name, color, membershipStatus, canManage, billing } = item;
    const invited = membershipStatus === 'invited';
    const accept = act(() => ask('organization-accept', { organizationId: id, authorized: true }), true);
    return html`<article ${cssValues({ org: colorOf(INSTITUTION_COLORS[color] ?? '') })}>
      <h4>${icon('org', 's')}<span dir="auto">${name}</span></h4>
      <p class="note">${tAny(item.public.verificationLabel)} · ${
        invited
          ? t('Einladung wartet auf deine Bestätigung')
          : item.suspended
            ? t(SUSPENDED)
            : t('Dein persönlicher Vertreterzugang ist öffentlich gekennzeichnet.')
      }</p>
      ${invited ? html`<button type="button" class="btn soft wraps" @click=${accept}>${t('Einladung als berechtigter Vertreter annehmen')}</button>` : nothing}
      ${canManage ? management(item) : nothing}
      <p class="note">${tAny(billing.note)}</p></article>`;
  }

  /** Saves what was changed here. Another device may have changed the rest since it was shown. */
  async function saveFacts(shown: Institution): Promise<void> {
    const { authorized, ...here } = entryOf(shown.id);
    const { items: latest } = await ask('organization-get', { memberOffset });
    const now = entryFacts(latest.find(({ id }) => id === shown.id) ?? shown);
    const versions = [entryFacts(shown), ...unanswered.filter(({ id }) => id === shown.id)];
    const organization = { ...now, ...ownChanges(here, versions), authorized };
    unanswered.push({ id: shown.id, ...here });
    await ask('organization-save', { organizationId: shown.id, organization });
  }

  function management(item: Institution): TemplateResult {
    const { id, members, memberOffset: offset, membersMore } = item;
    const save = act(async () => {
      await saveFacts(item);
      savedId = id;
    }, true);
    const invite = (event: Event) => {
      const username = String(new FormData(event.currentTarget as HTMLFormElement).get('username')).trim();
      return act(() => ask('organization-invite', { organizationId: id, username }), true)(event);
    };
    return html`<button type="button" class="btn line wraps" @click=${act(() => openMembership({ organizationId: id }), false)}>${t('Unternehmenstarif, Rechnungen & Vertreterkontingent')}</button>
      <details class="fold-line"><summary>${icon('shut', 's')}${t('Stammdaten und weitere Vertreter verwalten')}</summary>
        <ul class="members">${repeat(
          members,
          (member) => member.id,
          (member) => memberRow(id, member),
        )}</ul>
        ${
          offset > 0 || membersMore
            ? html`<div class="acts">${offset > 0 ? html`<button type="button" class="btn line" @click=${turnTo(offset - MEMBER_PAGE)}>${t('Vorherige Vertreter')}</button>` : nothing}
              ${membersMore ? html`<button type="button" class="btn line" @click=${turnTo(offset + MEMBER_PAGE)}>${t('Weitere Vertreter')}</button>` : nothing}</div>`
            : nothing
        }
        <form class="invite" @invalid=${translateValidation} @submit=${invite}><label class="field"><span>${t('Registrierten persönlichen Benutzernamen einladen')}</span>
          <input class="input" name="username" required maxlength="24" autocomplete="off" spellcheck="false"></label>
          <button class="btn line">${t('Vertreter einladen')}</button></form>
        <form @invalid=${translateValidation} @submit=${save}>${forms.get(id)?.node}<div class="acts"><button class="btn line">${t('Institutionsangaben speichern')}</button></div></form>
      </details>`;
  }

  function memberRow(organizationId: string, { id, username, role, status: joined }: Representative): TemplateResult {
    const is = role === 'owner' ? t('Verwaltung') : joined === 'invited' ? t('Eingeladen') : t('Vertreter');
    const remove = act(() => ask('organization-remove', { organizationId, user: id }), true);
    return html`<li><span class="cut grow"><span dir="auto">${username}</span> · ${is}</span>${
      role === 'owner'
        ? nothing
        : html`<button type="button" class="btn small quiet" aria-label=${`${t('Vertretungsrecht entfernen')} · ${username}`} @click=${remove}>${t('Vertretungsrecht entfernen')}</button>`
    }</li>`;
  }

  const retry = tryAgain(begin);
  async function begin(): Promise<void> {
    try {
      await load();
    } catch (error) {
      if (!isHere()) return;
      say(tAny((error as Error).message) || t('Institutionszugang momentan nicht verfügbar.'), 'bad');
      retry.after(error);
    }
  }
  await begin();
}
