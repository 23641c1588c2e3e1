// What an operator may see of what members publish, report and delete. Lists, cards, counts and deletions all ask here.
import { type PublicPart, partsFor } from '../../app/shared/moderation/public-parts.ts';
import type { Operator } from '../console/operators.ts';

export interface Scope {
  readonly parts: readonly PublicPart[];
  /** Reports about operators would tell them who reported them: nobody decides about their own things. Empty for owners. */
  readonly self: string;
}

export const scopeOf = ({ member, rights }: Pick<Operator, 'member' | 'rights'>): Scope => ({
  parts: partsFor((right) => rights.effective[right]),
  self: rights.role === 'owner' ? '' : member.id,
});

export const isWithin = ({ parts, self }: Scope, part: unknown, author: unknown): boolean =>
  parts.includes(part as PublicPart) && (author === null || author !== self);

/** The same condition for queries, which get the parts as a JSON list, and `self`. */
export const within = (part: string, author: string, parts: string, self: string): string =>
  `${part} IN (SELECT value FROM json_each(${parts})) AND ${author} IS NOT ${self}`;
