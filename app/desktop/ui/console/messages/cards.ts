// Messages to users that were sent or saved, and what came of them.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { number, toTheMinute } from '../../../../shared/console/formats.ts';
import type {
  AutomaticNoticeRow,
  DeliveryCounters,
  OperatorMessageRow,
  OperatorMessagesOverview,
} from '../../../../shared/console/messages-actions.ts';
import { present } from '../../../../shared/console/present.ts';
import { type Words, type WordsIn, wholeIn } from '../../../../shared/support/service-messages.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { fold, nothingHere, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { num, table } from '../blocks/table.ts';
import type { Page } from '../page.ts';
import { openPreview } from './preview.ts';
import { ACTIONS, ALL_RECEIVERS, platformsOf, STATES } from './words.ts';

const COUNTERS: Readonly<Record<keyof DeliveryCounters, string>> = {
  offered: 'Angeboten',
  shown: 'Anzeige bestätigt',
  acknowledged: 'Bestätigt / geschlossen',
  dismissed: 'Davon geschlossen',
  actionClicked: 'Aktion angeklickt',
  actionSucceeded: 'Aufruf bestätigt',
  actionFailed: 'Aufruf fehlgeschlagen',
};

function receipts(delivery: DeliveryCounters, without?: keyof DeliveryCounters): TemplateResult {
  const shown = Object.entries(COUNTERS).filter(([key]) => key !== without);
  const cells = shown.map(([key]) => number(delivery[key as keyof DeliveryCounters]));
  const heads = shown.map(([, label]) => num(label));
  return html`<div class="receipts">${table(heads, [{ key: 'all', cells }], { label: 'Rückmeldungen' })}</div>`;
}

const textsByLanguage = (texts: WordsIn) =>
  Object.entries(texts as Readonly<Record<string, Words>>).map(
    ([language, { title, body }]) =>
      html`<section lang=${language}><h4>${language.toUpperCase()} · ${title}</h4><p class="said">${body}</p></section>`,
  );

function withdraw(page: Page, { id, revision, texts }: OperatorMessageRow, withdrawn: CardDeeds['withdrawn']): void {
  openEdit(page, {
    heading: 'Meldung zurückziehen',
    className: 'small',
    danger: true,
    fields: () =>
      html`<p class="quoted">${texts.de.title}</p><p>Der Text bleibt im Nachweis erhalten. Laufende kompatible Clients schließen den Hinweis nach dem nächsten bestätigten Abruf.</p>`,
    send: 'Zurückziehen',
    async submit() {
      await page.ask('admin-operator-messages-cancel', { id, revision });
      withdrawn(id);
      void page.refresh();
    },
  });
}

export interface CardDeeds {
  edit(row: OperatorMessageRow): void;
  sent(id: string): void;
  withdrawn(id: string): void;
}

function card(page: Page, row: OperatorMessageRow, { edit, sent, withdrawn }: CardDeeds): TemplateResult {
  const { id, status, expired, severity, texts, action, targets, created, published, expires, delivery } = row;
  const { mode, platforms, userIds } = targets;
  const whom =
    mode === 'all' ? ALL_RECEIVERS : userIds.length === 1 ? '1 gewähltes Konto' : `${userIds.length} gewählte Konten`;
  const health = expired || status === 'cancelled' ? 'off' : severity === 'critical' ? 'attention' : 'ok';
  const state = expired ? 'Abgelaufen' : (STATES[status] ?? status);
  const mayWithdraw = status !== 'cancelled' && page.may('admin-operator-messages-cancel');
  const button = (label: string, look: string, work: () => unknown) =>
    html`<button type="button" class="btn ${look} small" @click=${press(page, work)}>${label}</button>`;
  const mayWrite = status === 'draft' && page.may('admin-operator-messages-save');
  return html`<article class="sent" data-health=${health}>
    <h3>${texts.de.title}</h3>
    <p class="note"><span class="state">${state}</span> · ${toTheMinute(published ?? created)}<br>${[...platformsOf(platforms), whom].join(' · ')}</p>
    <div class="acts">${mayWrite ? button('Versandvorschau', 'soft', () => openPreview(page, row, sent)) : nothing}${
      mayWrite ? button('Bearbeiten', 'line', () => edit(row)) : nothing
    }${mayWithdraw ? button('Zurückziehen', 'line', () => withdraw(page, row, withdrawn)) : nothing}</div>
    ${receipts(delivery)}
    ${fold(
      `operator:message-${id}`,
      'Text, Aktion und Fristen anzeigen',
      html`${textsByLanguage(status === 'draft' ? texts : wholeIn(texts))}<p class="note">Aktion: ${ACTIONS[action.kind]}<br>Gültig bis: ${toTheMinute(expires)}</p>`,
    )}
  </article>`;
}

function notice({ texts, error_code, status, expires, created, delivery }: AutomaticNoticeRow): TemplateResult {
  const isOver = expires <= present();
  const state = status === 'resolved' ? 'Fehler aufgehoben' : isOver ? 'Abgelaufen' : 'Bereitgestellt';
  return html`<article class="sent"><h3>${texts.de.title}</h3>
    <p class="note">${error_code} · ${state} · ${toTheMinute(created)}</p>${receipts(delivery, 'dismissed')}</article>`;
}

export function sentMessages(page: Page, overview: OperatorMessagesOverview, deeds: CardDeeds): TemplateResult {
  const { messages, automatic, canManageRules, semantics } = overview;
  const { offered, shown, acknowledged, privacy } = semantics;
  return panel(
    { title: 'Meldungen & tatsächliche Rückmeldungen', detail: 'Letzte 50 manuelle Meldungen' },
    messages.length === 0
      ? nothingHere('Noch keine manuellen Meldungen vorbereitet.')
      : html`<div class="rows">${repeat(
          messages,
          ({ id }) => id,
          (row) => card(page, row, deeds),
        )}</div>`,
    html`<div>${fold(
      'operator:delivery-meaning',
      'Was bedeuten die Rückmeldungen?',
      [offered, shown, acknowledged, privacy].map((text) => html`<p class="note">${text}</p>`),
    )}${
      canManageRules
        ? fold(
            'operator:automatic-history',
            'Automatische Hinweise · letzte 50 und ihre Rückmeldungen',
            automatic.length === 0
              ? nothingHere('Noch keine automatischen Hinweise erzeugt.')
              : repeat(automatic, ({ id }) => id, notice),
          )
        : nothing
    }</div>`,
  );
}
