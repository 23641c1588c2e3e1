// The sections of the account page, in their order.
import type { OpenSection } from './section.ts';
import { openDeletion } from './sections/deletion.ts';
import { openPersonal } from './sections/personal.ts';
import { openSecurity } from './sections/security.ts';

export const SECTIONS: readonly OpenSection[] = [openPersonal, openSecurity, openDeletion];
