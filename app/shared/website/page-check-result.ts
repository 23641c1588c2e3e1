import type { Text } from '../texts/sources.ts';

export type PageCheckCode =
  | 'invalid_url'
  | 'unsafe_address'
  | 'not_found'
  | 'dns_not_found'
  | 'unconfirmed'
  | 'timeout'
  | 'redirect_limit'
  | 'workspace_changed';

export interface PageCheckFailure {
  readonly ok: false;
  readonly exists: false;
  readonly code: PageCheckCode;
  readonly error: string;
  readonly status?: number;
  /** An address that is public but not confirmed: it may be opened in the website view. */
  readonly unconfirmedPublicUrl?: string;
}

export interface ConfirmedPage {
  readonly ok: true;
  readonly exists: true;
  /** The address that answered, after redirects. */
  readonly url: string;
  readonly checkedInput: string;
  readonly verifiedRedirects: true;
  /** Only plain http answered: in a strange network that may be its sign-in page instead of the website. */
  readonly plainOnly?: true;
  /** The site lets nobody in without a check of its own, but it is there. */
  readonly websiteProtected?: true;
  readonly reachable?: true;
  readonly contentRead?: false;
  readonly status?: number;
}

export type PageCheckResult = ConfirmedPage | PageCheckFailure;

/** What a window reads of such a check. The web app has another host, which says more. */
export interface PageAnswer {
  readonly ok: boolean;
  readonly url?: string;
  readonly error?: string;
  /** The address that presents the page in a frame. */
  readonly frameURL?: string;
  /** The page can't be confirmed, and yet be talked about. */
  readonly discussionAvailable?: boolean;
}

const TEXTS: Readonly<Record<PageCheckCode, Text>> = {
  invalid_url: 'Bitte eine öffentliche HTTP- oder HTTPS-Adresse ohne Zugangsdaten eingeben.',
  unsafe_address: 'Diese Adresse führt nicht zu einer öffentlichen Webseite.',
  not_found: 'Diese Webseite existiert nicht (HTTP 404/410). Bitte die Adresse prüfen.',
  dns_not_found: 'Diese Domain existiert nicht. Bitte die Adresse prüfen.',
  unconfirmed:
    'Die Webseite konnte nicht bestätigt werden. Sie ist möglicherweise geschützt oder vorübergehend nicht erreichbar. Bitte die Adresse prüfen und erneut versuchen.',
  timeout: 'Die Webseite konnte innerhalb von fünf Sekunden nicht bestätigt werden. Bitte erneut versuchen.',
  redirect_limit: 'Die Weiterleitungen dieser Webseite konnten nicht bestätigt werden.',
  workspace_changed: 'Der Arbeitsbereich wurde geändert. Bitte die Adresse erneut öffnen.',
};

export function failure(code: PageCheckCode, status?: number): PageCheckFailure {
  return { ok: false, exists: false, code, error: TEXTS[code], ...(status === undefined ? {} : { status }) };
}
