// Who runs the service, and how far each may go.

/** Each role may do all that those before it may. `user` stands for people without a role. */
export const ROLES = ['user', 'moderator', 'admin', 'owner'] as const;
export type Role = (typeof ROLES)[number];
export type GivenRole = Exclude<Role, 'user'>;

export const isAtLeast = (role: Role, from: Role): boolean => ROLES.indexOf(role) >= ROLES.indexOf(from);

export const ROLE_NAMES: Readonly<Record<Role, string>> = {
  owner: 'Inhaber',
  admin: 'Administrator',
  moderator: 'Moderator',
  user: 'Nutzer',
};
