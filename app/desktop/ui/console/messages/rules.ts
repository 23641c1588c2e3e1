// Rules for what the server says by itself when an app reports an error, and their texts. They are saved together.
import { html } from 'lit-html';
import type { ConsoleMessageSettings, ConsoleTemplate } from '../../../../shared/console/messages-actions.ts';
import type { ErrorCode, OperatorRule, Severity } from '../../../../shared/support/service-messages.ts';
import type { Language } from '../../../../shared/texts/language.ts';
import { type FieldSpecs, fields, pick, tick, valuesIn } from '../blocks/fields.ts';
import { inlineForm } from '../blocks/inline-form.ts';
import { fold, panel } from '../blocks/panel.ts';
import { sign } from '../blocks/signs.ts';
import type { Page } from '../page.ts';
import { line, platforms, wording, wordsIn } from './fields.ts';
import { ACTIONS, actionIn, kindsOf, SEVERITIES } from './words.ts';

interface Settings {
  readonly revision: number;
  readonly values: ConsoleMessageSettings;
}

const MINUTE = 60;
const PACE: FieldSpecs = {
  pollSeconds: { label: 'Abrufintervall aktiver Ansichten · Sekunden', type: 'number', min: 10, max: 120 },
  maxAutomaticPerHour: {
    label: 'Höchstens automatische Meldungen je Sitzung/Stunde',
    type: 'number',
    min: 1,
    max: 12,
  },
};
const spans = (code: string): FieldSpecs => ({
  [`${code}-cooldown`]: { label: 'Abstand gleicher Fehler · Minuten', type: 'number', min: 5, max: 1440 },
  [`${code}-ttl`]: { label: 'Gültigkeit des Hinweises · Minuten', type: 'number', min: 1, max: 1440 },
});
const languagesOf = ({ texts }: ConsoleTemplate) => Object.keys(texts) as Language[];

function rule(code: string, settings: OperatorRule, titles: Readonly<Record<string, string>>) {
  const { enabled, template, cooldownSeconds, ttlSeconds } = settings;
  const minutes = { [`${code}-cooldown`]: cooldownSeconds / MINUTE, [`${code}-ttl`]: ttlSeconds / MINUTE };
  return fold(
    `operator:rule-${code}`,
    html`<b>${code}</b><span class="mark" data-health=${enabled ? 'ok' : 'unknown'} title=${enabled ? 'Aktiviert' : 'Ausgeschaltet'}>${sign()}</span>`,
    html`${tick({ name: `${code}-enabled`, label: 'Regel aktiviert', value: enabled })}${fields(spans(code), minutes)}
      <div class="fields two">${pick({ name: `${code}-template`, label: 'Vorlage', options: titles, value: template })}${platforms(
        settings.platforms,
        `${code}-`,
      )}</div>`,
  );
}

function template(entry: ConsoleTemplate) {
  const { id, texts, severity, action } = entry;
  const prefix = `of-${id}-`;
  return fold(
    `operator:template-${id}`,
    `Vorlage bearbeiten · ${texts.de.title}`,
    html`${pick({ name: `${prefix}severity`, label: 'Meldungsstufe', options: SEVERITIES, value: severity })}
      ${pick({ name: `${prefix}action`, label: 'Feste Aktion nach Klick', options: ACTIONS, value: action.kind })}
      ${line({
        name: `${prefix}href`,
        label: 'Eigener sicherer Tivora-Link · nur bei Link-Aktion',
        value: action.kind === 'link' ? action.href : '',
      })}
      ${languagesOf(entry).map((language) =>
        fold(
          `operator:template-${id}-${language}`,
          language.toUpperCase(),
          wording(language, { prefix, words: texts[language], required: true, rows: 4, text: 'Text' }),
        ),
      )}`,
  );
}

/** The settings as the form has them. Whatever it has no field for goes back as it came. */
function valuesOf(data: FormData, previous: ConsoleMessageSettings): ConsoleMessageSettings {
  const seconds = (name: string) => Math.round(Number(data.get(name)) * MINUTE);
  const rules = Object.keys(previous.rules).map((code): [ErrorCode, OperatorRule] => [
    code as ErrorCode,
    {
      enabled: data.has(`${code}-enabled`),
      template: String(data.get(`${code}-template`) ?? ''),
      cooldownSeconds: seconds(`${code}-cooldown`),
      ttlSeconds: seconds(`${code}-ttl`),
      platforms: kindsOf(data, `${code}-`),
    },
  ]);
  const templates = Object.entries(previous.templates).map(([id, given]) => {
    const prefix = `of-${id}-`;
    const texts = languagesOf(given).map((language) => [language, wordsIn(data, language, prefix)]);
    const severity = data.get(`${prefix}severity`) as Severity;
    return [id, { id, texts: Object.fromEntries(texts), severity, action: actionIn(data, prefix) }];
  });
  return {
    ...previous,
    ...valuesIn(PACE, data),
    enabled: data.has('enabled'),
    websiteEnabled: data.has('websiteEnabled'),
    rules: Object.fromEntries(rules),
    templates: Object.fromEntries(templates),
  };
}

export function createRules(page: Page) {
  const form = inlineForm(page, {
    fields({ values }: Settings) {
      const titles = Object.fromEntries(
        Object.entries(values.templates).map(([id, { texts }]) => [id, texts.de.title]),
      );
      return html`<div class="general">${tick({ name: 'enabled', label: 'Betriebsmeldungen insgesamt aktiviert', value: values.enabled })}
          ${tick({ name: 'websiteEnabled', label: 'Meldungen auch auf der geöffneten Website anzeigen', value: values.websiteEnabled })}
          ${fields(PACE, values)}
          <p class="note">Änderungen an Vorlagen verändern keine bereits bereitgestellten Meldungen. Automatische Regeln erzeugen nur einen Hinweis für die meldende Sitzung, keinen Broadcast. Reparatur oder Installation startet immer erst nach bewusstem Klick und lokaler Bestätigung. Im Hintergrund werden Abrufe auf mindestens 60 Sekunden begrenzt; Fokus, erneute Verbindung und bekannte Fehler lösen eine sofortige Prüfung aus. Bereits bestätigte Regeln können bei kurzer Trennung maximal fünf Minuten für einen lokalen Verbindungshinweis verwendet werden.</p></div>
        <div class="folds">${Object.entries(values.rules).map(([code, given]) => rule(code, given, titles))}</div>
        <div class="folds">${Object.values(values.templates).map(template)}</div>`;
    },
    submit: (data, { revision, values }) =>
      page.ask('admin-operator-messages-settings', { revision, values: valuesOf(data, values) }),
    send: 'Regeln und Vorlagen speichern',
    conflict: '',
    saved: 'Regeln gespeichert. Es wurde keine manuelle Meldung bereitgestellt.',
  });
  return (settings: Settings) =>
    panel(
      { title: 'Automatische Fehlerregeln & Vorlagen', detail: 'Nur der Inhaber ändert globale Regeln' },
      html`<div class="message-rules">${form(settings)}</div>`,
    );
}
