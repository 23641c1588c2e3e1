// Messages to users. They are written at the left; at the right stands what is out, and who saw it. Below are the
// people who can receive them, and what the server says by itself.
import { html } from 'lit-html';
import { cssValues } from '../../../../page/kit/css-values.ts';
import { number } from '../../../../shared/console/formats.ts';
import { figure, panel, sheet } from '../blocks/panel.ts';
import { type Open, view } from '../page.ts';
import { sentMessages } from './cards.ts';
import { createCompose } from './compose.ts';
import { coverage, errorCodes } from './coverage.ts';
import { createRules } from './rules.ts';

export const open: Open = (page) => {
  const compose = createCompose(page);
  const rules = createRules(page);
  return view({
    load: () => page.ask('admin-operator-messages', {}),
    draw(overview) {
      const { messages, settings, semantics, canManageRules } = overview;
      const { compatible, reportedClients } = overview.coverage;
      const out = messages.filter(({ status, expired }) => status === 'published' && !expired);
      const active = Object.values(settings.values.rules).filter(({ enabled }) => enabled);
      return html`${panel(
        {
          title: 'Betriebsmeldungen & Nutzerhinweise',
          detail: 'Vorbereiten · prüfen · bereitstellen · tatsächliche Anzeige erkennen',
          look: 'intro',
        },
        html`<p class="note">${semantics.draft}<br>${semantics.offline}</p>
          <div class="tally">${figure({ label: 'Bereitgestellte Meldungen', value: number(out.length) })}${figure({
            label: 'Gemeldete kompatible Sitzungen',
            value: number(compatible ?? reportedClients.filter(({ fresh }) => fresh).length),
          })}${figure({ label: 'Automatische Regeln', value: number(active.length) })}</div>`,
      )}
      ${sheet(
        html`<div class="row split messages" ${cssValues({ beside: '51%' })}>${compose.draw(overview)}${sentMessages(page, overview, compose)}</div>`,
        coverage(overview),
        canManageRules
          ? rules(settings)
          : html`<div class="panel"><p class="note">Globale Vorlagen, Fehlerregeln und die allgemeine Pause verwaltet der Inhaber. Administratoren verwalten ihre eigenen gezielten Meldungen.</p></div>`,
        errorCodes(overview),
      )}`;
    },
  });
};
