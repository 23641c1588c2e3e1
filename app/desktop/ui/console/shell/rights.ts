// What the reader may do. It is always the server's word: nothing follows from the role.
import { allowedFromStatus, type ConsolePage } from '../../../../shared/console/pages.ts';
import type { Role } from '../../../../shared/console/roles.ts';
import type { AdminStatus } from '../../../../shared/console/shell-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';

export interface Rights {
  readonly role: Role;
  readonly effective: Readonly<Record<string, boolean>>;
  readonly revision: unknown;
  /** The pages that the reader may open, in the server's order. */
  readonly pages: readonly ConsolePage[];
}

export const NO_RIGHTS: Rights = { role: 'user', effective: {}, revision: undefined, pages: [] };

const OPERATORS: readonly unknown[] = ['owner', 'admin', 'moderator'];

/**
 * The rights that a status gives; fails for people without any. Pages that only a newer server knows are left out by
 * `has`.
 */
export function rightsFrom(status: Partial<AdminStatus>, has: (page: ConsolePage) => boolean): Rights {
  const { role = 'user', permissions, pages = [] } = status;
  if (!OPERATORS.includes(role)) throw UserError.of('Nur Administratoren haben Zugriff auf diesen Bereich.');
  const { effective, revision } = permissions ?? {};
  return {
    role,
    effective: typeof effective === 'object' && effective !== null ? effective : {},
    revision,
    pages: allowedFromStatus({ pages, role }).filter(has),
  };
}
