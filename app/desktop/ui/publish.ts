// What pages and scripts outside this app find on the window, with exactly these members.

import { available, supportedHost } from '../../page/account/passkey-ceremony.ts';
import { mountManagement } from '../../page/account/passkey-management.ts';
import { login, text } from '../../page/account/passkeys.ts';
import { TivoraCountries } from '../../page/kit/country-field.ts';
import { openHoverMenu } from '../../page/kit/hover-menu.ts';
import { hideAndClear, install } from '../../page/kit/password-field.ts';
import { sounds } from '../../page/kit/sounds.ts';
import { attachTile } from '../../page/kit/tile-sizes.ts';
import { toast } from '../../page/kit/toast.ts';
import { TivoraAppI18n } from '../../page/texts.ts';
import { home } from '../../shared/addresses/home.ts';
import { sitePresentation } from '../../shared/addresses/site-presentation.ts';
import { catalogue } from '../../shared/texts/catalog.ts';
import { openAccount } from './account/account-dialog.ts';
import { openAccountSecurity } from './account/account-security.ts';
import { accountObjects } from './account/published.ts';
import { openAppeal, openParticipants, openRepair, showSavedDrafts } from './ground/dialogues.ts';
import { capture, committed, drafts, prepareRestart } from './ground/drafts.ts';
import { isEditing } from './ground/editing.ts';
import { loadFeature } from './ground/features.ts';
import { requireAccount } from './ground/sign-in-prompt.ts';
import { showTheme, toggleTheme } from './ground/theme.ts';
import { openAddWebsite } from './pages/add-website.ts';
import { TivoraContentActions } from './sharing/content-actions.ts';
import { TivoraInvitations } from './sharing/invitations.ts';
import { dropMedia } from './writing/drop-media-api.ts';

const page = globalThis as unknown as Record<string, unknown>;

export const publish = (objects: Readonly<Record<string, unknown>>): void => void Object.assign(page, objects);
export const withdraw = (name: string): void => void delete page[name];

const { ready, get, getFresh, set, remove, flush } = drafts;

// The translations are put together only when somebody asks for them, as anyone who reads German needs none.
Object.defineProperty(page, 'TivoraAppMessages', { get: catalogue, configurable: true, enumerable: true });
publish({
  TivoraAppI18n,
  TivoraHome: home,
  TivoraSitePresentation: sitePresentation,
  TivoraLoadFeature: loadFeature,
  TivoraDropMedia: dropMedia,
  TivoraDrafts: { ready, get, getFresh, set, remove, flush, show: showSavedDrafts, capture, committed },
  TivoraPrepareRestart: prepareRestart,
  TivoraSounds: { play: sounds.play, choices: sounds.choices },
  TivoraBrowserFollow: { isEditing },
  TivoraToast: toast,
  TivoraAccess: { require: requireAccount },
  TivoraLogin: () => openAccount(),
  TivoraRegister: () => openAccount('register'),
  TivoraAccountSecurity: openAccountSecurity,
  TivoraAppeal: { open: openAppeal },
  TivoraPasskeys: { available, supportedHost, login, mountManagement, text },
  TivoraPasswords: { install, hideAndClear },
  TivoraCountries,
  TivoraHoverMenu: openHoverMenu,
  TivoraTheme: { update: showTheme, toggle: toggleTheme },
  TivoraTileSizes: { attach: attachTile },
  TivoraAddWebsite: openAddWebsite,
  TivoraRepair: { open: openRepair },
  ...accountObjects,
  TivoraInvitations,
  TivoraContentActions,
  TivoraParticipants: { open: openParticipants },
});
