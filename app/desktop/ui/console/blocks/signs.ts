// Words with a sign, for the eye that only runs over them.
//   badge('Gesperrt', 'blocked')     kinds: online, attention, blocked, unknown; owner, admin, moderator
//   roleBadge(row.role)
//   stage(row.progress)              "Stufe 12 · 29.480 XP" with the ring of that level
//   shortId(id)                      eight characters; marked and copied it is whole
//   sign()                           shape and colour of the nearest `data-health`
import { html, type TemplateResult } from 'lit-html';
import { cssValues } from '../../../../page/kit/css-values.ts';
import { number } from '../../../../shared/console/formats.ts';
import { ROLE_NAMES } from '../../../../shared/console/roles.ts';
import { wordFor } from '../../../../shared/word-for.ts';

export type BadgeKind =
  'online' | 'attention' | 'blocked' | 'unknown' | 'owner' | 'admin' | 'moderator' | 'working' | '';

export const badge = (word: unknown, kind: BadgeKind = ''): TemplateResult =>
  html`<span class="badge ${kind}">${word}</span>`;

export const roleBadge = (role: string): TemplateResult =>
  html`<span class="badge ${role}">${wordFor(ROLE_NAMES, role)}</span>`;

export interface Progress {
  readonly level: number;
  readonly points: number;
  readonly color?: string;
}

const COLOUR = /^#[0-9a-f]{6}$/i;

export const stage = (progress: Progress | undefined): TemplateResult | string =>
  progress
    ? html`<span class="stage" ${cssValues({ ring: COLOUR.test(progress.color ?? '') ? progress.color : undefined })}
        >Stufe ${progress.level} · ${number(progress.points)} XP</span>`
    : 'Noch nicht erfasst';

export const shortId = (id: string): TemplateResult => html`<span class="short-id" title=${id}>${id}</span>`;

export const sign = (): TemplateResult => html`<i class="health"></i>`;
