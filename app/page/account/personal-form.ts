// "Persönliche Angaben": they are asked for when somebody opens them, and forgotten when they close them.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { PersonalData } from '../../shared/account/account-record.ts';
import { UserError } from '../../shared/user-error.ts';
import { failureText } from '../kit/failure.ts';
import { icon } from '../kit/icon.ts';
import { createSending } from '../kit/sending.ts';
import { failed, loading } from '../kit/states.ts';
import { statusLine } from '../kit/status.ts';
import { t, tAny } from '../texts.ts';
import { tryAgain } from '../try-again.ts';
import { type AskAddresses, suggestAddresses } from './address-suggestions.ts';
import type { AskManage } from './asking.ts';
import { savePersonalChanges } from './personal-changes.ts';
import { addressFields, birthField, nameFields, personalDataIn } from './personal-fields.ts';

export interface PersonalFormHost {
  readonly ask: AskManage;
  readonly addresses: AskAddresses;
  redraw(): void;
  /** Ends with the view in which the form stands. */
  readonly signal: AbortSignal;
}

const ID = 'account-profile';

export function createPersonalForm({ ask, addresses, redraw, signal }: PersonalFormHost): () => TemplateResult {
  /** Each opening has a record of its own; what comes for an earlier one is dropped. */
  let opening: { data?: PersonalData; save?: ReturnType<typeof savePersonalChanges>; problem?: string } | undefined;

  const retry = tryAgain(load, signal);
  async function load(): Promise<void> {
    const mine: NonNullable<typeof opening> = {};
    opening = mine;
    redraw();
    try {
      const { profile } = await ask('profile-read', {});
      if (!profile) throw UserError.of('Die persönlichen Angaben konnten nicht geladen werden.');
      mine.data = profile;
      mine.save = savePersonalChanges(ask, profile);
    } catch (error) {
      mine.problem = failureText(error);
      if (opening === mine) retry.after(error);
    }
    if (opening === mine) redraw();
  }

  const sending = createSending({
    element: () => document.getElementById(ID) as HTMLElement,
    redraw,
    gone: () => !document.getElementById(ID),
    meanwhile: t('Bitte warten …'),
    async send(form) {
      const mine = opening;
      if (!mine?.save) return { ok: false };
      mine.data = await mine.save(personalDataIn(form));
      sending.say(t('Deine Angaben wurden gespeichert.'));
      const shown = document.getElementById(ID);
      if (shown) mine.save = savePersonalChanges(ask, personalDataIn(new FormData(shown as HTMLFormElement)));
      return { ok: true };
    },
  });

  function toggled({ target }: Event): void {
    if ((target as HTMLDetailsElement).open) return void load();
    opening = undefined;
    retry.stop();
    sending.say('');
  }

  const content = ({ data, problem }: NonNullable<typeof opening>) => {
    if (problem !== undefined) return failed(tAny(problem), retry.now);
    if (!data) return loading();
    return html`<form id=${ID} class="personal-data" novalidate @submit=${sending.submit}
      ${suggestAddresses(addresses)}>
      ${birthField('account-profile-', data.birthDate)} ${nameFields('account-profile-', data, 'w2', true)}
      ${addressFields('account-profile-', data)}
      <div class="acts"><button class="btn main big" aria-disabled=${sending.busy || nothing}>${t('Angaben speichern')}</button>
        ${statusLine(sending.status)}</div>
    </form>`;
  };

  return () => html`<details class="fold-line own-data" @toggle=${toggled}>
    <summary>${icon('shut', 's')}${t('Persönliche Angaben')}</summary>${opening ? content(opening) : nothing}</details>`;
}
