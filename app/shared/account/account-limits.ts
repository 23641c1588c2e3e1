// The limits of the account's fields, for the forms and the server alike.

/** These patterns stand in an input's `pattern`, which always means the whole text. */
export const USER_NAME_PATTERN = '[A-Za-z0-9][A-Za-z0-9_.\\-]{2,23}';
export const CODE_PATTERN = '[0-9]{6}';

export const EMAIL_LENGTH = 254;
export const PASSWORD_CHARACTERS = 10;
export const PASSWORD_BYTES = 16_384;
/** How many characters each text in the personal data may have. */
export const PERSONAL_LENGTH = 150;
export const EARLIEST_BIRTH = '1900-01-01';

/** Whoever applies to moderate writes 20 to 2,000 characters, however many units each of them takes. */
export const isMotivation = (text: string): boolean => {
  const { length } = Array.from(text);
  return length >= 20 && length <= 2000;
};

/** For how many seconds a mailed code and an authenticator's question can be answered. */
export const CODE_EXPIRES = 600;
export const CHALLENGE_EXPIRES = 300;
/** How many seconds a page has to sign in the app, and a device to answer with its passkey. */
export const HAND_OFF_EXPIRES = 300;
/**
 * How many milliseconds the app's question for its sign-in may take. Whoever has pressed "Anmelden" on the page waits
 * for the next one.
 */
export const HAND_OFF_POLL_TIMEOUT = 8000;

const whole = (pattern: string) => {
  const expression = new RegExp(`^(?:${pattern})$`);
  return (value: unknown): value is string => typeof value === 'string' && expression.test(value);
};
export const isUserName = whole(USER_NAME_PATTERN);
export const isCode = whole(CODE_PATTERN);
/** The form of a sign-in's token, and of an authenticator challenge. */
export const isToken = whole('[0-9a-f]{64}');
/** The form of the id that names a mailed code. */
export const isRequestId = whole('[0-9a-f]{48}');
