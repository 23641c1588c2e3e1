// What each kind of action is worth.
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { XpOverview, XpRule } from '../../../../shared/console/points-actions.ts';
import type { PointsGroup } from '../../../../shared/levels/points.ts';
import { inlineForm } from '../blocks/inline-form.ts';
import { fold, panel } from '../blocks/panel.ts';
import { table } from '../blocks/table.ts';
import type { Page } from '../page.ts';

const GROUPS: Readonly<Record<PointsGroup, string>> = {
  learning: 'Anmeldung & Einführungen',
  community: 'Community-Aktionen',
  work: 'Projektarbeit & Verwaltung',
};
const LIMIT =
  'Bitte die angezeigte Grenze je Aktionsart beachten; nur der einmalige Gründerbonus darf bis 500 XP erhalten.';
const USUAL_MOST = 50;

const nameOf = ({ kind }: XpRule) => `weight-${kind}`;
const labelOf = ({ label, status }: XpRule) => (status === 'prepared' ? `${label} · vorbereitet` : label);

function row(rule: XpRule, mayEdit: boolean) {
  const { kind, points, maximum = USUAL_MOST, explanation } = rule;
  const label = labelOf(rule);
  return {
    key: kind,
    cells: [
      label,
      html`<input class="input weight" type="number" name=${nameOf(rule)} min="0" max=${maximum} step="1" required ?disabled=${!mayEdit}
        aria-label="${label} · XP je Aktion" data-rule=${LIMIT} .defaultValue=${live(String(points))}>`,
      `0–${maximum} XP`,
      html`<span class="muted">${explanation}</span>`,
    ],
  };
}

const groups = (rules: readonly XpRule[], mayEdit: boolean): TemplateResult =>
  html`<div class="weights">${Object.entries(GROUPS).map(([group, title]) => {
    const own = rules.filter((rule) => rule.group === group);
    if (own.length === 0) return '';
    const heads = ['Bestätigte Aktion', 'Gewicht', 'Grenze', 'Nachweis / Verfügbarkeit'];
    const rows = own.map((rule) => row(rule, mayEdit));
    return html`<div class=${group}>${fold(`xp:${title}`, `${title} · ${own.length} Arten`, table(heads, rows), true)}</div>`;
  })}</div>
  <p class="note">0 deaktiviert die Vergütung dieser Aktionsart. Änderungen verändern Regeln; sie erzeugen keine freie Gutschrift für ein ausgewähltes Konto. Ein technischer Nachweisabgleich bleibt erkennbar getrennt.</p>`;

export function createWeights(page: Page) {
  const form = inlineForm(page, {
    fields: ({ rules }: XpOverview['policy']) => groups(rules, true),
    submit(data, { revision, rules }) {
      const weights = rules.map((rule) => [rule.kind, Number(data.get(nameOf(rule)))]);
      return page.ask('admin-xp-save', { revision, weights: Object.fromEntries(weights) });
    },
    send: 'Aktionsgewichte speichern',
    saved: 'Aktionsgewichte gespeichert.',
    conflict:
      'Der Regelstand wurde inzwischen geändert. Deine Eingaben bleiben erhalten; lade vor einem neuen Versuch den aktuellen Stand.',
  });
  return ({ policy, policyActivation, canEdit }: XpOverview) => {
    const mayEdit = canEdit && page.role === 'owner';
    const reason = policyActivation.ready
      ? 'Aktionsgewichte können nur vom Inhaber im freigegebenen Verwaltungszugang geändert werden.'
      : policyActivation.reason || 'Die Aktivierung des öffentlichen XP-Schreibpfads steht noch aus.';
    return panel(
      { title: 'Gewichte je Aktionsart', detail: `Regelstand ${policy.revision}` },
      mayEdit ? form(policy) : html`${groups(policy.rules, false)}<p class="note">${reason}</p>`,
    );
  };
}
