// Each pair of chat server and account has a profile. The current one's fields stand in the settings record.
import { sha256 } from '../../../platform/files/digest.ts';
import type { SignInEnd } from '../../shared/account/sign-in-end.ts';
import { home } from '../../shared/addresses/home.ts';
import { STARTER_SITES_VERSION, starterPreferences } from '../../shared/addresses/starter-sites.ts';
import { canonicalize } from '../../shared/addresses/urls.ts';
import { isRecord } from '../../shared/is-record.ts';
import { FIRST_STEPS, firstStepsIn, withGuestSteps } from '../../shared/tours/first-steps.ts';
import { restore as restoreLayerTabs } from '../../shared/workspace/layer-tabs.ts';
import { durableWorkspace } from '../../shared/workspace/session-pages.ts';
import { defaultWorkspace, type WorkspaceRecord } from '../../shared/workspace/workspace.ts';
import { isSignedIn } from './account-session.ts';
import type { AppSettings, GlobalSettings, ProfileOwner } from './app-settings.ts';
import { isPreference, takenAlong } from './interface-preferences.ts';
import { defaults, type SettingsProfile } from './profile-fields.ts';
import { pauseAfter, RESUMED } from './still-hidden.ts';
import { usableProfile } from './usable-profile.ts';

const ownerIn = (config: GlobalSettings): ProfileOwner => ({
  server: config.serverUrl,
  account: (isSignedIn(config) && config.account?.id) || '',
});
const keyOf = ({ server, account }: ProfileOwner): string => sha256(`${server}|${account || 'guest'}`);

/** Empty for an address that names no page. */
export function tabRuleKey(browser: string, url: string): string {
  const page = canonicalize(url);
  return page === null ? '' : sha256(`${browser}|${page}`);
}

/** As whom the app chats. Without an account there is only one name, whatever `chatIdentity` says. */
export function chatCredentials(config: AppSettings): { accountToken: string; name: string } {
  const { accountToken, chatIdentity, guestName, name } = config;
  if (chatIdentity !== 'guest' || !accountToken) return { accountToken, name };
  // If a guest's name were that of their account, everybody would know them all the same.
  const isKnown = guestName.toLowerCase() === name.toLowerCase();
  return { accountToken: '', name: isKnown ? 'Gast' : guestName };
}

export interface Profiles {
  key(): string;
  /** Takes the record's fields over into the current profile. */
  snapshot(): void;
  /** Turns to the profile of whoever is signed in now. `end` tells how the last sign-in ended. */
  switch(end?: SignInEnd): void;
  /** Stores one interface preference, if it may be. */
  write(value: unknown): boolean;
}

type StoredProfile = Partial<SettingsProfile> & Record<string, unknown>;
const fieldNames = Object.keys(defaults()) as (keyof SettingsProfile)[];

/** Fills the record, which had only its global fields, with those of the current profile. */
export function createProfiles(
  config: GlobalSettings,
  storedSettings: Readonly<Record<string, unknown>>,
): { config: AppSettings; profiles: Profiles } {
  const record = config as AppSettings;
  const hadProfiles = isRecord(storedSettings.profiles);
  const map: Record<string, StoredProfile> = hadProfiles
    ? structuredClone(storedSettings.profiles as Record<string, StoredProfile>)
    : {};
  /** Whose the current profile is. The settings may name another server by now, for the next start. */
  let owner = ownerIn(config);
  let current = keyOf(owner);
  /** The key of a profile that nobody has used yet. */
  let prepared = '';

  if (!isRecord(map[current])) {
    const profile =
      !hadProfiles && Object.keys(storedSettings).length > 0 ? olderProfile(storedSettings) : freshProfile();
    if (!hadProfiles) profile.rendererMigrated = false;
    map[current] = profile;
  }
  const last = config.profileOwner;
  restore();
  // The app ended while somebody signed in or out, or a locked keyring keeps their sign-in.
  if (last) takeAlong(last, last.server === owner.server ? 'expired' : 'signed-out');

  function restore(): void {
    const known: unknown = map[current];
    const profile: StoredProfile = isRecord(known) ? usableProfile(known) : freshProfile();
    map[current] = profile;
    upgrade(profile);
    const fields = { ...defaults(), ...structuredClone(profile) };
    fields.workspace = restoreWorkspace(profile.workspace);
    Object.assign(record, fields, { profiles: map, profileOwner: owner });
  }

  /**
   * Prepares the profile of a new account, or of another server for the next start. Anyone who chose a language and a
   * design reads the window in them there, too. Anyone who refused the statistics would be counted at once, before they
   * could do so again. And a guest who keeps something to themselves, or hides, would be shown at once.
   */
  function prepareNext(): void {
    const next = keyOf(ownerIn(record));
    if (prepared !== next) {
      delete map[prepared];
      prepared = isRecord(map[next]) ? '' : next;
    }
    if (!prepared) return;
    const { anonymous, chatDisabled, chatIdentity, excluded, hiddenPages, rendererPrefs, tabRules } = record;
    // What a member hides is nobody else's business.
    const hidden = owner.account ? {} : { anonymous, chatDisabled, chatIdentity, excluded, hiddenPages, tabRules };
    map[prepared] = { ...freshProfile(), ...hidden, rendererPrefs: takenAlong(rendererPrefs) };
  }

  function snapshot(): void {
    if (record.workspace) restoreLayerTabs(record.workspace);
    const fresh = defaults();
    const fields = fieldNames.map((name) => [
      name,
      name === 'workspace' ? durableWorkspace(record.workspace) : structuredClone(record[name] ?? fresh[name]),
    ]);
    map[current] = Object.fromEntries(fields);
    prepareNext();
    record.profiles = map as Record<string, SettingsProfile>;
  }

  /** Takes over a guest's first steps: their page is about to go, and can't hand them over itself. */
  function takeGuestSteps(guest: SettingsProfile['rendererPrefs'] = {}): void {
    const steps = guest[FIRST_STEPS];
    if (!steps) return;
    const own = firstStepsIn(record.rendererPrefs[FIRST_STEPS]);
    const joined = JSON.stringify(withGuestSteps(own, firstStepsIn(steps)));
    record.rendererPrefs = { ...record.rendererPrefs, [FIRST_STEPS]: joined };
  }

  /** Takes along what belongs to whoever sits here, and to no profile. */
  function takeAlong(from: ProfileOwner, end: SignInEnd): void {
    const previousProfile = map[keyOf(from)];
    if (!isRecord(previousProfile) || keyOf(from) === current) return;
    const change = owner.account ? 'signed-in' : from.account ? end : 'moved';
    Object.assign(record, pauseAfter({ ...defaults(), ...usableProfile(previousProfile) }, record, change));
    if (from.account) return;
    // A guest's pause goes along, too: anyone who ends it there has ended it.
    Object.assign(previousProfile, RESUMED);
    takeGuestSteps(previousProfile.rendererPrefs);
  }

  return {
    config: record,
    profiles: {
      key: () => current,
      snapshot,
      switch(end = 'signed-out') {
        snapshot();
        const before = owner;
        owner = ownerIn(record);
        current = keyOf(owner);
        prepared = '';
        restore();
        takeAlong(before, end);
      },
      write(value) {
        if (!isRecord(value) || value.profile !== current) return false;
        if (value.key === 'migration-complete') record.rendererMigrated = true;
        else if (isPreference(value.key, value.value)) {
          record.rendererPrefs = { ...record.rendererPrefs, [String(value.key)]: value.value };
        } else return false;
        snapshot();
        return true;
      },
    },
  };
}

const freshProfile = (): StoredProfile => ({ ...defaults(), ...starterPreferences() });

/** A file from before there were profiles: its fields become the first one. */
function olderProfile(stored: Readonly<Record<string, unknown>>): StoredProfile {
  const fields = fieldNames.filter((name) => stored[name] !== undefined && stored[name] !== null);
  return structuredClone(Object.fromEntries(fields.map((name) => [name, stored[name]])));
}

function upgrade(profile: StoredProfile): void {
  if (!('starterSitesVersion' in profile)) {
    const starter = starterPreferences();
    const own = profile.manualPages ?? [];
    const known = new Set(own.map(({ url }) => canonicalize(url)));
    profile.manualPages = [...own, ...starter.manualPages.filter(({ url }) => !known.has(canonicalize(url)))];
    if (!('workspaceFavorites' in profile)) profile.workspaceFavorites = starter.workspaceFavorites;
  }
  if ((profile.starterSitesVersion ?? 0) >= STARTER_SITES_VERSION) return;
  const favourites = profile.workspaceFavorites;
  if (favourites) {
    const meansHome = (favourite: { url: string }) => home.favoriteAddress(favourite) === home.url;
    const first = favourites.find(({ url }) => url === home.url) ?? favourites.find(meansHome);
    if (first) {
      const others = favourites.filter((favourite) => !meansHome(favourite));
      profile.workspaceFavorites = [{ ...first, url: home.url }, ...others];
    }
  }
  profile.starterSitesVersion = STARTER_SITES_VERSION;
}

function restoreWorkspace(saved: unknown): WorkspaceRecord {
  const known = isRecord(saved) ? (structuredClone(saved) as Partial<WorkspaceRecord>) : undefined;
  const workspace = { ...defaultWorkspace(), ...known };
  if (known && !Array.isArray(known.slots)) {
    // The dock derives its positions from what such a record says in other words.
    delete workspace.slots;
    if (!('layerTarget' in known)) workspace.layerTarget = null;
  }
  workspace.windows ??= {};
  restoreLayerTabs(workspace);
  return workspace;
}
