// What the account's fields take: the forms and the server read the same.

/** For an input's `pattern`, which always means the whole text. */
export const USER_NAME_PATTERN = '[A-Za-z0-9][A-Za-z0-9_.\\-]{2,23}';
export const CODE_PATTERN = '[0-9]{6}';

export const EMAIL_LENGTH = 254;
export const PASSWORD_CHARACTERS = 10;
export const PASSWORD_BYTES = 16_384;
/** Characters of each text in the personal data. */
export const PERSONAL_LENGTH = 150;
export const EARLIEST_BIRTH = '1900-01-01';

/** Of who applies to moderate: 20 to 2,000 characters, however many units each takes. */
export const isMotivation = (text: string): boolean => {
  const { length } = Array.from(text);
  return length >= 20 && length <= 2000;
};

/** In seconds: how long a mailed code and an authenticator's question can be answered. */
export const CODE_EXPIRES = 600;
export const CHALLENGE_EXPIRES = 300;
/** The same for a page that is to sign in the app, and for a passkey's device. */
export const HAND_OFF_EXPIRES = 300;
/** In milliseconds. Whoever has pressed "Anmelden" on the page waits for the app's next question. */
export const HAND_OFF_POLL_TIMEOUT = 8000;

const whole = (pattern: string) => {
  const expression = new RegExp(`^(?:${pattern})$`);
  return (value: unknown): value is string => typeof value === 'string' && expression.test(value);
};
export const isUserName = whole(USER_NAME_PATTERN);
export const isCode = whole(CODE_PATTERN);
/** Of sign-ins and of authenticator challenges. */
export const isToken = whole('[0-9a-f]{64}');
/** Names a mailed code that was asked for. */
export const isRequestId = whole('[0-9a-f]{48}');
