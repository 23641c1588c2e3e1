// What the Control Room's page may ask of the app around it, by name. `request` goes on to the server.
export const ADMIN_CALLS = ['protected', 'project-chat', 'profile', 'sign-out', 'state', 'inline', 'request'] as const;
export type AdminCall = (typeof ADMIN_CALLS)[number];
