import type { UserFilter } from '../../../../shared/console/users-actions.ts';

/** What is looked for among accounts and guests: one text for both pages, and for the search in the header. */
export const accountFilter: { search: string; filter: UserFilter; offset: number } = {
  search: '',
  filter: 'all',
  offset: 0,
};
