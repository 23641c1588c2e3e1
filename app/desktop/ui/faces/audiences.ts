// Who may read something: asked and said the same way everywhere.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import { AUDIENCES, type Audience } from '../../../shared/people/profile.ts';

const SIGNS: Readonly<Record<Audience, string>> = { public: 'globe', friends: 'group', private: 'lock' };

export const audienceName = (audience: Audience): string =>
  ({ public: t('Öffentlich'), friends: t('Freunde'), private: t('Nur ich') })[audience];

export const audienceMark = (audience: Audience): TemplateResult =>
  html`<span class="audience" title=${t('Sichtbarkeit: {field}', { field: audienceName(audience) })}>${icon(SIGNS[audience], 's')}${audienceName(audience)}</span>`;

export interface AudienceField {
  readonly name: string;
  readonly label: string;
  readonly value: Audience;
  /** The choice is a field among others, instead of standing at the end of one. */
  readonly wide?: boolean;
  changed?(value: Audience): void;
}

/** The sign beside the choice follows it by itself. */
export const audienceField = ({ name, label, value, wide, changed }: AudienceField): TemplateResult =>
  html`<span class="pick aud ${wide ? 'wide' : ''}">${AUDIENCES.map((each) => html`<span class="sign" data-of=${each}>${icon(SIGNS[each], 's')}</span>`)}<select
    name=${name} aria-label=${label} @change=${({ target }: Event) => changed?.((target as HTMLSelectElement).value as Audience)}>${AUDIENCES.map(
      (each) => html`<option value=${each} ?selected=${each === value}>${audienceName(each)}</option>`,
    )}</select>${icon('open', 's')}</span>`;
