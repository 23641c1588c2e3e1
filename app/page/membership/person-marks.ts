// What stands beside a name: that somebody is a verified member, and the institution that they speak for. The tick is the
// person's, so it stands right behind them. Of the institution only the name is ever cut, not who vouches for it.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { Organization } from '../../shared/membership/badges.ts';
import { INSTITUTION_COLORS } from '../../shared/membership/institutions.ts';
import { cssValues } from '../kit/css-values.ts';
import { icon } from '../kit/icon.ts';
import { badge } from './badge.ts';

export interface ShownMarks {
  readonly organization?: Organization | null | undefined;
  readonly verifiedMembership?: { readonly verified: boolean } | null | undefined;
}

/** An institution's own colour, or the theme's form of it where we know that: the dark one has lighter ones. */
export function colorOf(color: string): string {
  const known = Object.entries(INSTITUTION_COLORS).find(([, value]) => value === color.toLowerCase());
  return known ? `var(--org-${known[0]})` : color;
}

/** Whether a mark is shown: what no server of ours would say is none. */
export const isShown = (mark: Organization | null | undefined): mark is Organization =>
  typeof mark?.name === 'string' && /^#[0-9a-f]{6}$/i.test(mark.color);

export function personMarks({ organization, verifiedMembership }: ShownMarks): TemplateResult {
  return html`${verifiedMembership?.verified === true ? badge(verifiedMembership) : nothing}${
    isShown(organization) ? institution(organization) : nothing
  }`;
}

function institution({ name, color, verified, label, verificationLabel }: Organization): TemplateResult {
  const told = `${label || 'Institutionsvertretung'} · ${verificationLabel || 'Selbstauskunft'}`;
  return html`<span class="org" title=${told} ${cssValues({ org: colorOf(color) })}>${icon('org', 'xs')}<span
    class="says"><span class="cut" dir="auto">${name}</span><span>&nbsp;· ${verified ? 'geprüft' : 'Selbstauskunft'}</span></span></span>`;
}
