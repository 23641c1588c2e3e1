// One entry of the change log: what stood there before, and after.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ActivityEntry } from '../../../../shared/console/activity-actions.ts';
import { NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import { isCommunication, redacted } from '../../../../shared/console/redaction.ts';
import { openReading, type Reading } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';
import { outcomeName } from './outcomes.ts';

const BASE = 'Historischer Basiseintrag';

const linesOf = (value: unknown) => JSON.stringify(redacted(value ?? {}), null, 2).split('\n');
/** A line without the comma at its end, which comes and goes with the line after it. */
const words = (line: string) => line.replace(/,$/, '');

/** One of both states. Lines that the other one doesn't have are marked. */
function state(heading: string, own: readonly string[], other: readonly string[]): TemplateResult {
  const known = new Set(other.map(words));
  return html`<section class="part"><h3>${heading}</h3><pre class="raw" tabindex="0">${own.map(
    (line, at) =>
      html`${at ? '\n' : ''}${known.has(words(line)) ? line : html`${/^ */.exec(line)?.[0]}<mark>${line.trimStart()}</mark>`}`,
  )}</pre></section>`;
}

function states({ before, after }: ActivityEntry): TemplateResult {
  const [earlier, later] = [linesOf(before), linesOf(after)];
  return html`${state('Vorher', earlier, earlier)}${state('Nachher', later, earlier)}`;
}

export function openChange(page: Page, entry: ActivityEntry): Reading | undefined {
  if (!page.may('admin-activity')) return undefined;
  const { at, actor, action, target, outcome, correlationId, permissionRevision } = entry;
  const who = `${actor?.username || 'Konto nicht mehr verfügbar'} · ${actor?.id || NONE}`;
  return openReading(page, {
    heading: `Änderung · ${action}`,
    intro: () => html`<p class="note">${toTheMinute(at)} · ${who}</p>`,
    load: async () => entry,
    body: () => html`<div class="part"><p>Ziel: ${target}</p><p>Ergebnis: ${outcomeName(outcome)}</p>
        <p class="note">Vorgangskennung: ${correlationId || BASE}</p></div>
      ${
        isCommunication(action)
          ? html`<p class="note">Kommunikationsinhalte sind von der Verwaltungsansicht ausgeschlossen.</p>`
          : states(entry)
      }${permissionRevision ? nothing : html`<p class="note">${BASE} – keine vollständige Rechteänderung erfasst.</p>`}`,
  });
}
