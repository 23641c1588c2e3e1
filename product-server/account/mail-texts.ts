// The texts of the account's mails. `{once}` tells how long a code holds.
import type { Language } from '../../app/shared/texts/language.ts';
import type { MailTexts } from '../mail.ts';

export const ONCE: Readonly<Record<Language, string>> = {
  de: 'Er gilt 10 Minuten und nur einmal.',
  en: 'It is valid for 10 minutes, and only once.',
  es: 'Vale 10 minutos y una sola vez.',
  fr: 'Il est valable 10 minutes et une seule fois.',
};

export const SIGN_IN: MailTexts = {
  de: [
    'Dein Anmeldecode für Tivora',
    `Mit diesem Code meldest du dich an: {code}
{once}

Du wolltest dich nicht anmelden? Dann ist nichts zu tun: Ohne den Code kommt niemand in dein Konto.`,
  ],
  en: [
    'Your sign-in code for Tivora',
    `Sign in with this code: {code}
{once}

You didn’t want to sign in? Then there’s nothing you need to do: without the code, nobody gets into your account.`,
  ],
  es: [
    'Tu código de acceso a Tivora',
    `Inicia sesión con este código: {code}
{once}

¿No querías iniciar sesión? Entonces no tienes que hacer nada: sin el código, nadie entra en tu cuenta.`,
  ],
  fr: [
    'Ton code de connexion à Tivora',
    `Connecte-toi avec ce code : {code}
{once}

Tu ne voulais pas te connecter ? Alors tu n’as rien à faire : sans le code, personne n’entre dans ton compte.`,
  ],
};

export const REGISTRATION: MailTexts = {
  de: [
    'Willkommen bei Tivora',
    `Mit diesem Code bestätigst du dein Konto: {code}
{once}

Du hast kein Konto erstellt? Dann ist nichts zu tun: Ohne den Code entsteht keines.`,
  ],
  en: [
    'Welcome to Tivora',
    `Confirm your account with this code: {code}
{once}

You didn’t create an account? Then there’s nothing you need to do: without the code, no account is created.`,
  ],
  es: [
    'Te damos la bienvenida a Tivora',
    `Confirma tu cuenta con este código: {code}
{once}

¿No has creado ninguna cuenta? Entonces no tienes que hacer nada: sin este código no se creará ninguna cuenta.`,
  ],
  fr: [
    'Bienvenue sur Tivora',
    `Confirme ton compte avec ce code : {code}
{once}

Tu n’as pas créé de compte ? Alors tu n’as rien à faire : sans ce code, aucun compte ne sera créé.`,
  ],
};

export const RESET: MailTexts = {
  de: [
    'Neues Passwort für Tivora',
    `Mit diesem Code legst du ein neues Passwort fest: {code}
{once}

Du wolltest kein neues Passwort? Dann ist nichts zu tun: Dein bisheriges gilt weiter.`,
  ],
  en: [
    'A new password for Tivora',
    `Set a new password with this code: {code}
{once}

You didn’t want a new password? Then there’s nothing you need to do: your current one stays valid.`,
  ],
  es: [
    'Contraseña nueva para Tivora',
    `Elige una contraseña nueva con este código: {code}
{once}

¿No querías una contraseña nueva? Entonces no tienes que hacer nada: la actual sigue siendo válida.`,
  ],
  fr: [
    'Nouveau mot de passe pour Tivora',
    `Choisis un nouveau mot de passe avec ce code : {code}
{once}

Tu ne voulais pas de nouveau mot de passe ? Alors tu n’as rien à faire : l’actuel reste valable.`,
  ],
};

export const OLD_ADDRESS: MailTexts = {
  de: [
    'Deine E-Mail-Adresse bei Tivora soll sich ändern',
    `Mit diesem Code stimmst du zu: {code}
{once}

Du wolltest deine Adresse nicht ändern? Dann gib den Code nicht weiter und ändere dein Passwort: Jemand kennt es.`,
  ],
  en: [
    'Your email address at Tivora is about to change',
    `Approve the change with this code: {code}
{once}

You didn’t want to change your address? Then don’t pass the code on, and change your password: somebody knows it.`,
  ],
  es: [
    'Tu dirección de correo en Tivora va a cambiar',
    `Aprueba el cambio con este código: {code}
{once}

¿No querías cambiar tu dirección? Entonces no compartas el código y cambia tu contraseña: alguien la conoce.`,
  ],
  fr: [
    'Ton adresse e-mail sur Tivora va changer',
    `Approuve ce changement avec ce code : {code}
{once}

Tu ne voulais pas changer d’adresse ? Alors ne transmets pas le code et change ton mot de passe : quelqu’un le connaît.`,
  ],
};

export const NEW_ADDRESS: MailTexts = {
  de: [
    'Deine neue E-Mail-Adresse bei Tivora',
    `Mit diesem Code bestätigst du die Adresse: {code}
{once}

Du kennst Tivora nicht? Dann hat sich jemand vertippt, und es ist nichts zu tun.`,
  ],
  en: [
    'Your new email address at Tivora',
    `Confirm the address with this code: {code}
{once}

You don’t know Tivora? Then somebody made a typing mistake, and there’s nothing you need to do.`,
  ],
  es: [
    'Tu nueva dirección de correo en Tivora',
    `Confirma la dirección con este código: {code}
{once}

¿No conoces Tivora? Entonces alguien se ha equivocado al escribir y no tienes que hacer nada.`,
  ],
  fr: [
    'Ta nouvelle adresse e-mail sur Tivora',
    `Confirme l’adresse avec ce code : {code}
{once}

Tu ne connais pas Tivora ? Alors quelqu’un a fait une faute de frappe, et tu n’as rien à faire.`,
  ],
};

export const KNOWN_ADDRESS: MailTexts = {
  de: [
    'Du hast schon ein Konto bei Tivora',
    `Jemand wollte diese Adresse für ein Konto bei Tivora verwenden. Es gibt schon eines mit ihr.

Du warst das? Melde dich mit einem Code an, oder wähle „Passwort vergessen?“.
Du warst es nicht? Dann ist nichts zu tun: Dein Konto bleibt, wie es ist.`,
  ],
  en: [
    'You already have an account at Tivora',
    `Somebody wanted to use this address for an account at Tivora. There is already one.

Was it you? Sign in with a code, or choose “Forgot your password?”.
It wasn’t you? Then there’s nothing you need to do: your account stays as it is.`,
  ],
  es: [
    'Ya tienes una cuenta en Tivora',
    `Alguien quería usar esta dirección para una cuenta en Tivora. Ya hay una con ella.

¿Eras tú? Inicia sesión con un código o elige «¿Has olvidado tu contraseña?».
¿No eras tú? Entonces no tienes que hacer nada: tu cuenta sigue como está.`,
  ],
  fr: [
    'Tu as déjà un compte sur Tivora',
    `Quelqu’un voulait utiliser cette adresse pour un compte sur Tivora. Il en existe déjà un.

C’était toi ? Connecte-toi avec un code, ou choisis « Mot de passe oublié ? ».
Ce n’était pas toi ? Alors tu n’as rien à faire : ton compte reste tel quel.`,
  ],
};

/** `{letter}` is what the sender of the invitation has seen. */
export const INVITATION: MailTexts = {
  de: [
    '{from} lädt dich zu Tivora ein',
    `{letter}

Anbieter: {provider}
Datenschutz: Deine Adresse kennen wir nur von {from}. Wir verwenden sie für diese eine E-Mail und behalten nur einen Prüfwert, damit du keine zweite bekommst. {privacy}
Keine Einladungen mehr: {stop}`,
  ],
  en: [
    '{from} has invited you to Tivora',
    `{letter}

Provider: {provider}
Privacy: We only know your address from {from}. We use it for this one email and keep nothing but a checksum, so that you don’t get a second one. {privacy}
No more invitations: {stop}`,
  ],
  es: [
    '{from} te invita a Tivora',
    `{letter}

Proveedor: {provider}
Privacidad: Solo conocemos tu dirección por {from}. La usamos para este único correo y guardamos solo un valor de comprobación, para que no recibas otro. {privacy}
No recibir más invitaciones: {stop}`,
  ],
  fr: [
    '{from} t’invite sur Tivora',
    `{letter}

Éditeur : {provider}
Vie privée : nous ne connaissons ton adresse que par {from}. Nous l’utilisons pour ce seul e-mail et n’en gardons qu’une empreinte, pour que tu n’en reçoives pas un deuxième. {privacy}
Ne plus recevoir d’invitations : {stop}`,
  ],
};
