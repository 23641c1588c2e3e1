// What a message to users says, does and whom it reaches, as the fields of a form.
import { html, nothing, type TemplateResult } from 'lit-html';
import { MAKER_HOST } from '../../../../shared/build-settings.ts';
import type { OperatorMessageDraft, OperatorMessagesOverview } from '../../../../shared/console/messages-actions.ts';
import type { MessageAction } from '../../../../shared/support/service-messages.ts';
import { pick } from '../blocks/fields.ts';
import { fold } from '../blocks/panel.ts';
import { HOUR } from './draft.ts';
import { line, platforms, wording } from './fields.ts';
import { ACTIONS, ALL_RECEIVERS, OTHER_LANGUAGES, SEVERITIES } from './words.ts';

const VERSION = 'z. B. 0.68.0';

export interface DraftFields {
  readonly draft: OperatorMessageDraft;
  /** The chosen action: a link has a field of its own. */
  readonly kind: MessageAction['kind'];
  readonly isOwner: boolean;
  readonly templates: OperatorMessagesOverview['settings']['values']['templates'];
  /** The choice of accounts, where a message is for some by name. */
  readonly accounts: unknown;
}

export function draftFields({ draft, kind, isOwner, templates, accounts }: DraftFields): TemplateResult {
  const { texts, severity, messageAction, targets, ttl } = draft;
  const names = Object.entries(templates).map(([id, { texts }]) => [id, texts.de.title]);
  const modes = { ...(isOwner && { all: ALL_RECEIVERS }), users: 'Ausgewählte Konten' };
  const href = messageAction.kind === 'link' ? messageAction.href : '';
  return html`<div class="fields two">
    ${pick({ name: 'template', label: 'Vorlage auswählen', options: { '': 'Eigener Text', ...Object.fromEntries(names) }, value: '' })}
    ${pick({ name: 'severity', label: 'Meldungsstufe', options: SEVERITIES, value: severity })}
    ${wording('de', { words: texts.de, required: true })}
    <div class="all translations">${OTHER_LANGUAGES.map((language) =>
      fold(
        `operator:language-${language}`,
        html`<span class=${texts[language] ? 'filled' : ''}>${language.toUpperCase()} · optionale eigene Übersetzung</span>`,
        html`<div class="fields two">${wording(language, { words: texts[language], required: false })}</div>`,
      ),
    )}</div>
    <p class="note all">Ohne zusätzliche Sprachfassung wird der deutsche Text mit sichtbarer Sprachkennzeichnung verwendet. Es findet keine automatische Übersetzung statt.</p>
    ${pick({ name: 'action', label: 'Aktion nach bewusstem Klick', options: ACTIONS, value: messageAction.kind })}
    <label class="field"><span>Gültigkeit ab Bereitstellung · Stunden</span><input class="input" name="hours" type="number" step="1" min="1"
      max="168" required data-rule="Gültigkeit: eine ganze Zahl von 1 bis 168 Stunden" .defaultValue=${String(ttl / HOUR)}></label>
    ${
      kind === 'link'
        ? line({
            name: 'href',
            label: 'Tivora-Link · nur angebotene eigene Seiten',
            value: href,
            placeholder: `https://${MAKER_HOST}/downloads.html`,
            className: 'all',
          })
        : nothing
    }
    ${line({ name: 'from', label: 'Ab App-Version · optional', value: targets.minVersion ?? '', placeholder: VERSION })}
    ${line({ name: 'to', label: 'Bis App-Version · optional', value: targets.maxVersion ?? '', placeholder: VERSION })}
    ${pick({ name: 'mode', label: 'Empfänger', options: modes, value: targets.mode })}
    ${platforms(targets.platforms)}
    ${accounts}
  </div>`;
}
