// What operators may do. Most rights are actions: their rows in the tables are the right.
import type { GivenRole } from './roles.ts';

export type RightCategory =
  | 'access'
  | 'activity'
  | 'appeal'
  | 'archive'
  | 'billing'
  | 'development'
  | 'feature'
  | 'moderation'
  | 'operator'
  | 'storage'
  | 'system'
  | 'ticket'
  | 'twofactor'
  | 'users'
  | 'xp';

export interface Right {
  /** This role has the right by itself, and so have those above it. Rights of owners are never given away. */
  readonly from: GivenRole;
  /** What the right is called where rights are given. */
  readonly label: string;
  readonly category: RightCategory;
}

/** For the rows of a table: `const storage = rightsIn('storage')`, then `storage('admin', 'Sicherungen ansehen')`. */
export const rightsIn =
  <const Category extends RightCategory>(category: Category) =>
  <const From extends GivenRole>(from: From, label: string) =>
    ({ for: 'operator', from, label, category }) as const;

/** Rights that are no action of their own. */
export const NAMED_RIGHTS = {
  'moderation-media': {
    from: 'admin',
    label: 'Öffentliche Medien ansehen und moderieren',
    category: 'moderation',
  },
  'moderation-ratings': { from: 'admin', label: 'Bewertungen ansehen und moderieren', category: 'moderation' },
  // The page that this opens has actions of its own: `review-actions.ts`.
  'admin-control-app-publish': {
    from: 'owner',
    label: 'Entwicklung & Vorschau öffnen',
    category: 'development',
  },
} as const satisfies Readonly<Record<string, Right>>;
