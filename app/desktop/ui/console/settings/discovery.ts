// What search engines read about Tivora, in four languages; and, as a page of its own, notes on a use of blockchains that
// is switched off. Both belong to one record.
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  CHECKS,
  type DiscoveryActions,
  NETWORKS,
  PURPOSE_LENGTH,
  SEO_LENGTHS,
  type SeoLanguageEntry,
  type SiteDiscovery,
} from '../../../../shared/console/discovery-actions.ts';
import { toTheSecond } from '../../../../shared/console/formats.ts';
import { inEachLanguage, LANGUAGE_NAMES, LANGUAGES, type Language } from '../../../../shared/texts/language.ts';
import { whyFailed } from '../blocks/attempt.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { type FieldSpecs, fields } from '../blocks/fields.ts';
import { inlineForm } from '../blocks/inline-form.ts';
import { facts, panel, sheet } from '../blocks/panel.ts';
import { table } from '../blocks/table.ts';
import { type Open, type Page, view } from '../page.ts';

type Section = DiscoveryActions['admin-site-discovery-save']['in']['section'];

const TEXTS = {
  keywords: { label: 'Schlagwörter · durch Kommas trennen', type: 'text' },
  title: { label: 'Startseitentitel · leer übernimmt den bestehenden Titel', type: 'text' },
  description: { label: 'Startseitenbeschreibung · leer übernimmt den bestehenden Text', type: 'lines' },
} as const;
const KEYS = Object.keys(TEXTS) as (keyof SeoLanguageEntry)[];

const PLAN: FieldSpecs = {
  purpose: { label: 'Geplanter nichtpersonenbezogener Einsatzzweck', type: 'lines', max: PURPOSE_LENGTH },
  network: { label: 'Planungsumgebung · stellt keine Verbindung her', type: 'list', options: NETWORKS },
};

const nameIn = (language: Language, key: string) => `${key}-${language}`;

function languageFields(language: Language, texts: SeoLanguageEntry): TemplateResult {
  const specs = KEYS.map((key) => [nameIn(language, key), { ...TEXTS[key], max: SEO_LENGTHS[key] }]);
  const values = KEYS.map((key) => [nameIn(language, key), texts[key]]);
  return html`<fieldset><legend>${LANGUAGE_NAMES[language]}</legend>${fields(Object.fromEntries(specs), Object.fromEntries(values))}</fieldset>`;
}

const chains = () =>
  facts(
    [
      ['Blockchain-Anbindung', 'Ausgeschaltet'],
      ['Wallet / Transaktionen', 'Nicht implementiert · gesperrt'],
      ['Personenbezogene Daten auf einer Chain', 'Nicht zulässig'],
      ['Öffentliche Inhaltsnachweise', 'Ausgeschaltet'],
    ],
    ['Funktion', 'Status'],
  );

const PARTS = {
  seo: {
    title: 'SEO & Sichtbarkeit · vier Sprachen',
    detail: 'Suchbegriffe, Seitenmetadaten und technische Prüfung',
    note: 'Schlagwörter gelten je Sprache. Titel und Beschreibung überschreiben die jeweilige Startseite nur, wenn sie ausgefüllt sind. Unterseiten behalten ihre eigenen beschreibenden Texte. Suchmaschinen entscheiden über das Ranking.',
    fields: ({ settings }: SiteDiscovery) =>
      html`<div class="tongues">${LANGUAGES.map((language) => languageFields(language, settings.languages[language]))}</div>`,
    wanted(data: FormData) {
      const typed = (language: Language, key: string) => String(data.get(nameIn(language, key)) ?? '');
      const languages = inEachLanguage((language) => ({
        keywords: typed(language, 'keywords'),
        title: typed(language, 'title'),
        description: typed(language, 'description'),
      }));
      return { section: 'seo', languages } as const;
    },
  },
  blockchain: {
    title: 'Blockchain · ausgeschaltete Vorbereitung',
    detail: 'Planung ohne Wallet, personenbezogene Daten oder Transaktionen',
    note: 'Diese Funktion ist ausgeschaltet. Hier werden ausschließlich unverbindliche technische Planungsangaben gespeichert. Es gibt keine Verbindung zu einer Blockchain, keine Gebühren und keine Veröffentlichung von Nutzer- oder Inhaltsdaten.',
    fields: ({ settings }: SiteDiscovery) => html`${fields(PLAN, settings.blockchain)}${chains()}`,
    wanted(data: FormData) {
      const network = String(data.get('network')) as keyof typeof NETWORKS;
      const plan = { enabled: false, publicProofs: false, purpose: String(data.get('purpose')), network } as const;
      return { section: 'blockchain', blockchain: plan } as const;
    },
  },
} as const;

function askBefore(page: Page, takeBack: () => Promise<void>): void {
  openEdit(page, {
    heading: 'Ungespeicherte Eingaben erhalten',
    className: 'small',
    fields: () =>
      html`<p>Eine andere Sitzung kann inzwischen gespeichert haben. Deine Eingaben bleiben bis zu deiner Entscheidung im Formular.</p>`,
    send: 'Eingaben verwerfen & aktuellen Stand laden',
    danger: true,
    submit: takeBack,
    leave: 'Meine Eingaben weiter bearbeiten',
  });
}

const inspection = ({ inspection: { scope, at, pages } }: SiteDiscovery): TemplateResult =>
  panel(
    {
      title: 'Metadaten · technischer Prüfstand',
      detail: 'Bereitgestellte Startseiten',
      health: pages.every(({ health }) => health === 'ok') ? 'ok' : 'attention',
      page: 'seo',
    },
    html`<p class="note">${scope} Prüfung ${toTheSecond(at)}</p>`,
    table(
      ['Sprache', 'Datei', ...Object.values(CHECKS)],
      pages.map(({ language, file, checks }) => ({
        key: language,
        cells: [
          LANGUAGE_NAMES[language],
          file,
          ...(Object.keys(CHECKS) as (keyof typeof CHECKS)[]).map((key) =>
            checks[key]
              ? html`<span class="muted">✓ Vorhanden</span>`
              : html`<span class="badge attention">Prüfen</span>`,
          ),
        ],
      })),
    ),
  );

const openSection =
  (section: Section): Open =>
  (page) => {
    const { title, detail, note, fields: sectionFields, wanted } = PARTS[section];
    const form = inlineForm<SiteDiscovery>(page, {
      fields: sectionFields,
      send: 'Einstellungen speichern',
      submit: (data, { settings: { revision } }) =>
        page.ask('admin-site-discovery-save', { ...wanted(data), revision }),
      conflict: 'Deine Eingaben bleiben erhalten. Lade den aktuellen Stand bewusst über den Knopf daneben.',
      saved: 'Gespeichert.',
      beforeTakingBack: (takeBack) => askBefore(page, takeBack),
    });
    const locked = (state: SiteDiscovery) =>
      html`<fieldset class="stands" disabled>${sectionFields(state)}<div class="acts"><button type="button" class="btn main small">Einstellungen speichern</button></div></fieldset>`;
    let failure = '';
    return view({
      async load() {
        const found = await page.ask('admin-site-discovery', {});
        failure = '';
        return found;
      },
      failed(error) {
        failure = `Aktualisierung nicht bestätigt: ${whyFailed(error)}. Der letzte geladene Stand bleibt erhalten.`;
      },
      draw(state) {
        const { revision, updatedAt } = state.settings;
        return html`${failure ? html`<p class="note" role="status">${failure}</p>` : nothing}${sheet(
          panel(
            { title, detail, health: 'ok', page: section },
            html`<p class="note">${note}<br>Änderungsstand ${revision} · gespeichert ${toTheSecond(updatedAt)}</p>`,
            state.canEdit ? form(state) : locked(state),
          ),
          section === 'seo' ? inspection(state) : nothing,
        )}`;
      },
    });
  };

export const open: Open = (page) => openSection(page.key === 'blockchain' ? 'blockchain' : 'seo')(page);
