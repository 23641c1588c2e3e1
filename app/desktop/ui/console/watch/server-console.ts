// The owner's way to the server: one command or one query at a time, each confirmed as it stands.
import { html, nothing } from 'lit-html';
import { createRef, ref } from 'lit-html/directives/ref.js';
import { icon } from '../../../../page/kit/icon.ts';
import { COMMAND_LENGTH } from '../../../../shared/console/watch-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { type Open, type Page, view } from '../page.ts';

type Mode = 'shell' | 'sql';
const MODES: Readonly<Record<Mode, { readonly label: string; readonly placeholder: string }>> = {
  shell: { label: 'Server-Shell', placeholder: 'Befehl eingeben, zum Beispiel: pwd' },
  sql: {
    label: 'Datenbank · SELECT',
    placeholder: 'SELECT id, username, created_at FROM users ORDER BY created_at DESC',
  },
};

async function run(page: Page, mode: Mode, command: string): Promise<string> {
  const order = { command, confirmed: true } as const;
  if (mode === 'sql') {
    const { items, more } = await page.ask('admin-sql', order);
    return `${JSON.stringify(items, null, 2)}${more ? '\nWeitere Zeilen wurden begrenzt.' : ''}`;
  }
  const { output, exit, ms, truncated, late } = await page.ask('admin-console', order);
  const cut = truncated ? ' · Ausgabe auf 64 KiB begrenzt' : '';
  return `${output || '(keine Ausgabe)'}\n\nExit ${exit}${late ? ' · Beendet, weil die Zeit um war' : ''} · ${ms} ms${cut}`;
}

export const open: Open = (page) => {
  const modes: readonly Mode[] = page.may('admin-console') ? ['shell', 'sql'] : ['sql'];
  let mode = modes[0] as Mode;
  let output = '';
  const command = createRef<HTMLTextAreaElement>();
  const tick = createRef<HTMLInputElement>();

  /** Takes away the confirmation: it holds for one text, letter by letter. */
  const untick = () => {
    if (tick.value) tick.value.checked = false;
  };
  const choose = ({ currentTarget }: Event) => {
    mode = (currentTarget as HTMLSelectElement).value as Mode;
    if (command.value) command.value.value = '';
    untick();
    page.redraw();
  };
  async function start(): Promise<void> {
    if (!tick.value?.checked) throw UserError.of('Bitte den Befehl vor dem Ausführen bestätigen.');
    const outputBefore = output;
    output = 'Läuft …';
    page.redraw();
    try {
      output = await run(page, mode, command.value?.value ?? '');
      untick();
    } catch (error) {
      output = outputBefore;
      throw error;
    } finally {
      page.redraw();
    }
  }

  return view({
    draw() {
      if (page.role !== 'owner') {
        return html`<p class="note">Der Serverzugang ist ausschließlich für den Inhaber der Administration verfügbar.</p>`;
      }
      const hasShell = modes.includes('shell');
      return html`<div class="sheet server-console">${panel(
        { title: 'Serverkonsole', detail: hasShell ? 'Hosting-Konto · keine Root-Rechte' : 'Nur lesen' },
        html`<span class="pick wide"><select aria-label="Art" @change=${choose}>${modes.map(
          (each) => html`<option value=${each} ?selected=${each === mode}>${MODES[each].label}</option>`,
        )}</select>${icon('open', 's')}</span>
        ${
          hasShell
            ? html`<p class="note">Shell-Befehle können die Website und Daten verändern. Führe nur Befehle aus, deren Wirkung du kennst. Die Shell läuft als Hosting-Benutzer, höchstens acht Sekunden pro Vordergrundbefehl. Lang laufende Dienste und interaktive Programme gehören in SSH.</p>`
            : nothing
        }
        <div class="order"><textarea rows="4" spellcheck="false" aria-label="Serverbefehl" maxlength=${COMMAND_LENGTH}
            placeholder=${MODES[mode].placeholder} @input=${untick} ${ref(command)}></textarea>
          <div><label class="check"><input type="checkbox" data-confirms ${ref(tick)}><span>Ich möchte genau den oben angezeigten Befehl ausführen.</span></label>
            <button type="button" class="btn main" @click=${press(page, start)}>Ausführen</button></div></div>
        <pre class="output" tabindex="0" role="status" aria-label="Ausgabe">${output}</pre>
        <p class="note">SQL: einzelne SELECT-Abfragen, höchstens 100 Zeilen und zwei Sekunden. Freigegeben: öffentliche Inhalte, Kennzahlen und Auditdaten. Passwort- und Sitzungstabellen sowie private Nachrichten sind ausgeschlossen.</p>`,
      )}</div>`;
    },
  });
};
