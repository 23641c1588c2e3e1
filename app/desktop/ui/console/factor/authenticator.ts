import { openSection } from './own-access.ts';

export const open = openSection('authenticator');
