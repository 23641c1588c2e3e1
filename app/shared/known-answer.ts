/** The header in which an app names the answer that it has: the SHA-256 of its text. */
export const KNOWN_ANSWER = 'known-answer';
/** The status with which the server says that it would be the same again. */
export const STILL_HOLDS = 204;
