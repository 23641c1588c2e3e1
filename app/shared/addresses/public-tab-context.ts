// The app treats a private tab more kindly than the strict rules: it stands for its site's public home.
// Nothing private survives that: no address, title, path or account.
import { hostMatches, withoutWww } from './hosts.ts';
import { classifyURL, policy, type SanitizedTab, sanitizeTab, type TabInput } from './url-privacy.ts';

/** The home pages of the policy that may themselves be shown. */
const knownHomes = new Map(
  Object.values(policy.publicHomes)
    .map((home) => [home, new URL(home).hostname] as const)
    .filter(([home, host]) => home === `https://${host}/` && classifyURL(home).url === home),
);

/** The bare root of a site whose other pages may all be private: its home may still have a community. */
export function isPublicCommunityHome(raw: unknown): boolean {
  if (typeof raw !== 'string') return false;
  const { publicHome } = classifyURL(raw);
  const url = publicHome === null ? null : URL.parse(raw);
  return (
    url !== null &&
    publicHome !== null &&
    url.protocol === 'https:' &&
    !url.username &&
    !url.password &&
    !url.port &&
    url.pathname === '/' &&
    !url.search &&
    !url.hash &&
    withoutWww(url.hostname) === withoutWww(new URL(publicHome).hostname)
  );
}

export function knownPublicHome(raw: unknown): string | null {
  if (typeof raw !== 'string') return null;
  const decision = classifyURL(raw);
  const parsed = decision.url === null ? null : URL.parse(raw);
  if (!parsed) return null;
  const host = parsed.hostname.replace(/\.$/, '');
  for (const [suffix, home] of Object.entries(policy.publicHomes)) {
    if (hostMatches(host, suffix) && knownHomes.has(home)) return home;
  }
  for (const [home, name] of knownHomes) if (name === host) return home;
  return isPublicCommunityHome(decision.publicHome) ? decision.publicHome : null;
}

/** How the app shows a tab that is clean already. */
export function shownTab(tab: SanitizedTab): SanitizedTab {
  const home = tab.privacyRestricted ? knownPublicHome(tab.url) : null;
  if (home === null) return tab;
  return {
    id: tab.id,
    url: home,
    title: new URL(home).hostname,
    active: tab.active,
    visible: true,
    privacyRestricted: false,
    publicHomeProjection: true,
  };
}

export function projectPublicTab(tab: TabInput | null | undefined): SanitizedTab | null {
  const clean = sanitizeTab(tab);
  if (!clean || !tab) return null;
  const projectedTab = shownTab(clean);
  if (tab.publicHomeProjection !== true || projectedTab.privacyRestricted) return projectedTab;
  // A projection that the user hid stays hidden when it is projected again.
  if (projectedTab.publicHomeProjection) return { ...projectedTab, visible: tab.visible !== false };
  return isPublicCommunityHome(projectedTab.url)
    ? { ...projectedTab, title: new URL(projectedTab.url).hostname, publicHomeProjection: true }
    : projectedTab;
}
