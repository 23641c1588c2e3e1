// The forms that need the password once more, for `openForm`: a new password, and the end of the account.
import { html } from 'lit-html';
import { PASSWORD_CHARACTERS } from '../../shared/account/account-limits.ts';
import { failureText } from '../kit/failure.ts';
import { cancel, type FormContent } from '../kit/form.ts';
import { passwordField } from '../kit/password-field.ts';
import type { Answer } from '../kit/sending.ts';
import { t } from '../texts.ts';
import type { AskManage } from './asking.ts';
import { textField } from './text-field.ts';

export const currentPassword = () =>
  passwordField({
    id: 'account-current-password',
    name: 'currentPassword',
    label: t('Aktuelles Passwort'),
    autocomplete: 'current-password',
  });

/** The server doesn't say which field it means: nearly always it is the password. */
export async function formAnswer<Result>(work: Promise<Result>, done: (result: Result) => void): Promise<Answer> {
  let result: Result;
  try {
    result = await work;
  } catch (error) {
    return { ok: false, error: failureText(error), field: 'currentPassword' };
  }
  done(result);
  return { ok: true };
}

export const passwordForm = (ask: AskManage, done: () => void): FormContent => ({
  heading: t('Passwort ändern'),
  send: t('Neues Passwort speichern'),
  fields: () => html`${currentPassword()}
    ${passwordField({
      id: 'account-new-password',
      name: 'password',
      label: t('Neues Passwort'),
      autocomplete: 'new-password',
      atLeast: PASSWORD_CHARACTERS,
      rule: t('Das Passwort braucht mindestens 10 Zeichen.'),
    })}
    <p class="note">${t('Mindestens 10 Zeichen.')}</p>
    ${passwordField({
      id: 'account-repeated-password',
      name: 'passwordConfirmation',
      label: t('Neues Passwort wiederholen'),
      autocomplete: 'new-password',
    })}
    <p class="note">${t('Eine Änderung meldet alle anderen Geräte ab.')}</p>`,
  more: cancel,
  async submit(form) {
    const text = (name: string) => String(form.get(name) ?? '');
    const [password, passwordConfirmation] = [text('password'), text('passwordConfirmation')];
    if (password !== passwordConfirmation) {
      return { ok: false, error: t('Die Passwörter stimmen nicht überein.'), field: 'passwordConfirmation' };
    }
    return formAnswer(
      ask('password', { currentPassword: text('currentPassword'), password, passwordConfirmation }),
      done,
    );
  },
});

export const deletionForm = (ask: AskManage, username: string, done: () => void): FormContent => ({
  heading: t('Konto löschen?'),
  send: t('Konto endgültig löschen'),
  danger: true,
  fields:
    () => html`<p>${t('Das lässt sich nicht rückgängig machen. Mit dem Konto gehen auch deine Nachrichten, eine bezahlte Mitgliedschaft und eine Institution, die du verwaltest.')}</p>
    ${textField({
      id: 'account-delete-username',
      name: 'confirmUsername',
      label: t('Zur Bestätigung dein Benutzername: {name}', { name: username }),
      required: true,
    })}
    ${currentPassword()}`,
  more: cancel,
  async submit(form) {
    const [confirmUsername, password] = [form.get('confirmUsername'), form.get('currentPassword')].map(String);
    // Phones write a blank after a word that they proposed.
    if (confirmUsername?.trim() !== username) {
      return { ok: false, error: t('Bitte gib deinen Benutzernamen genau so ein.'), field: 'confirmUsername' };
    }
    return formAnswer(ask('delete', { confirmUsername: username, currentPassword: password ?? '' }), done);
  },
});
