import { openAccount } from '../account/account-dialog.ts';
import { done } from '../ground/asking.ts';
import { request } from '../ground/bridge.ts';
import { TivoraInvitations } from '../sharing/invitations.ts';

export const inviteFriends = (authenticated: boolean) =>
  TivoraInvitations.open({
    authenticated,
    login: () => openAccount('register'),
    send: (invitation) => done(request('invite', invitation)),
    status: (asked) => request('invite', { ...asked, status: true }),
  });
