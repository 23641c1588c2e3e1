import type { RequestName, Requests } from '../../../shared/requests.ts';
import { t } from '../i18n/runtime.ts';
import { requestOrTell } from '../request-or-tell.ts';

/** Every wish of the list goes this way. */
export const ask = <Name extends RequestName>(name: Name, value: Requests[Name]['in']) =>
  requestOrTell(name, value, t('Die Einstellung konnte nicht gespeichert werden.'));
