// The account dialogue's part about institutions: the one that somebody speaks for, or where others read how to.
import { html, nothing, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { manageInstitutions } from '../../../page/membership/institutions.ts';
import { locale, t } from '../../../page/texts.ts';
import type { AccountRecord } from '../../../shared/account/account-record.ts';
import { pageAddress } from '../../../shared/site-pages.ts';
import { askManage } from '../ground/asking.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';

const guide = () => `${pageAddress('ANLEITUNG', locale())}#company-representatives`;

/** Runs once for each opening of the dialogue: from then on the panel keeps itself current. */
const manage = (host: Element | undefined) => {
  if (host) queueMicrotask(() => manageInstitutions(host as HTMLElement, askManage as never));
};

export const institutionPanel = ({ accountType }: AccountRecord): TemplateResult | typeof nothing =>
  accountType === 'organization' ? html`<section class="institution" ${ref(manage)}></section>` : nothing;

export const companyHint = ({ accountType }: AccountRecord): TemplateResult | typeof nothing =>
  accountType === 'organization'
    ? nothing
    : html`<p class="note hint">${t('Du möchtest als Vertreter einer Firma auftreten?')}
        <button type="button" class="link" @click=${() => requestOrTell('open-share-service', guide())}>${t('Hier findest du mehr Informationen.')}</button></p>`;
