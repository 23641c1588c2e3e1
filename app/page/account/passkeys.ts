// Signing in with a passkey, and adding one: the browser asks the device, which asks its owner. Browsers let only the
// product's own web host do that.

import type { PasskeyActions } from '../../shared/account/passkey-actions.ts';
import { catalogue } from '../../shared/texts/catalog.ts';
import { languageOf, translate } from '../../shared/texts/language.ts';
import type { Text } from '../../shared/texts/sources.ts';
import { UserError } from '../../shared/user-error.ts';
import { aborted, answerOf } from './passkey-ceremony.ts';

/** Asks the server; a refusal fails. */
export type AskPasskeys = <Name extends keyof PasskeyActions>(
  request: { readonly action: Name } & PasskeyActions[Name]['in'],
) => Promise<PasskeyActions[Name]['out']>;

const TEXTS = {
  signIn: 'Mit Passkey anmelden',
  browserSignIn: 'Mit Passkey im Browser anmelden',
  title: 'Passkeys',
  add: 'Passkey hinzufügen',
  remove: 'Entfernen',
  manage: 'Passkeys im Browser verwalten',
  intro: 'Melde dich auf deinen Geräten mit einem Passkey an. Dein Browser oder Passwortmanager speichert ihn.',
  password: 'Aktuelles Passwort zur Bestätigung',
  none: 'Für dieses Konto sind noch keine Passkeys eingerichtet.',
  created: 'Erstellt',
  used: 'Zuletzt verwendet',
  pending: 'Bitte den Vorgang auf deinem Gerät bestätigen.',
  added: 'Dein Passkey ist eingerichtet.',
  removed: 'Der Passkey wurde vom Konto entfernt.',
  noPassword: 'Gib dein aktuelles Passwort ein, um die Änderung zu bestätigen.',
  loginError: 'Anmeldung mit Passkey nicht abgeschlossen. Versuche es erneut oder nutze einen E-Mail-Code.',
  changeError: 'Die Passkey-Änderung konnte nicht bestätigt werden. Prüfe dein Passwort und versuche es erneut.',
  listError: 'Passkeys konnten nicht geladen werden. Öffne den Bereich erneut, um es noch einmal zu versuchen.',
  preview: 'Geschützte Vorschau. Deinen persönlichen Passkey richtest du nach der Veröffentlichung ein.',
} satisfies Readonly<Record<string, Text>>;

export type PasskeyTexts = Readonly<Record<keyof typeof TEXTS, string>>;

/** The texts in the language of the page's own attribute: it may be a page without our preferences. */
export function text(): PasskeyTexts {
  const language = languageOf(document.documentElement.lang) ?? 'de';
  const shown = Object.entries(TEXTS).map(([name, german]) => [name, translate(german, language, catalogue)]);
  return Object.fromEntries(shown) as PasskeyTexts;
}

export const isPreviewPage = (): boolean => /^\/(?:review\.php\/c|app\/preview)\//.test(location.pathname);

/** Signs in with a passkey. Fails with an abort when the signal has ended it, and else with a text for the user. */
export async function login(
  ask: AskPasskeys,
  signal?: AbortSignal,
): Promise<PasskeyActions['passkey-login-verify']['out']> {
  if (isPreviewPage()) throw new UserError(TEXTS.preview);
  try {
    const { publicKey, challengeToken } = await ask({ action: 'passkey-login-options' });
    const credential = await answerOf('get', publicKey, signal);
    return await ask({ action: 'passkey-login-verify', challengeToken, credential });
  } catch (error) {
    if (signal?.aborted) throw aborted();
    throw new UserError(TEXTS.loginError, { cause: error });
  }
}

export async function register(ask: AskPasskeys, currentPassword: string): Promise<void> {
  const { publicKey, challengeToken } = await ask({ action: 'passkey-register-options', currentPassword });
  const credential = await answerOf('create', publicKey);
  await ask({ action: 'passkey-register-verify', challengeToken, credential });
}
