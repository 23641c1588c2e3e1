// The sections of the account page, in their order.
import type { OpenSection } from './section.ts';
import { openDeletion } from './sections/deletion.ts';
import { openInstitution } from './sections/institution.ts';
import { openMembershipPart } from './sections/membership.ts';
import { openPersonal } from './sections/personal.ts';
import { openSecurity } from './sections/security.ts';

export const SECTIONS: readonly OpenSection[] = [
  openPersonal,
  openSecurity,
  openInstitution,
  openMembershipPart,
  openDeletion,
];
