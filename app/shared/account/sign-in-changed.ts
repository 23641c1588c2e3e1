import type { Text } from '../texts/sources.ts';

/**
 * Refuses a page of ours whose browser has another sign-in than the page knows, or none. The page recognises this text.
 */
export const SIGN_IN_CHANGED = 'Deine Anmeldung hat sich geändert. Bitte versuche es noch einmal.' satisfies Text;
