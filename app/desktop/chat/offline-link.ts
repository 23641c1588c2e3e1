import { UserError } from '../../shared/user-error.ts';
import type { ChatLink } from './chat-link.ts';

/** No connection at all. */
export const offlineLink = (): ChatLink => ({
  connected: false,
  connectionText: 'Verbindung wird hergestellt …',
  selfId: '',
  counts: new Map(),
  connect() {},
  isJoined: () => false,
  loadHistory() {},
  sync() {},
  forget() {},
  send: () => Promise.reject(new UserError('Der Chat ist gerade nicht verbunden.')),
  dispatch: undefined,
  participants: () => Promise.reject(new UserError('Der Chat ist gerade nicht verbunden.')),
  close() {},
});
