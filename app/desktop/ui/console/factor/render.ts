// One's second factor as a view of its own, for the pages of the console, its door, and hosts that draw it themselves.
// It is drawn as a whole, from what the server says at that moment.
import { render as draw, html, nothing, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { failureText } from '../../../../page/kit/failure.ts';
import { icon } from '../../../../page/kit/icon.ts';
import { toTheSecond } from '../../../../shared/console/formats.ts';
import { note } from '../blocks/note.ts';
import { fold, panel } from '../blocks/panel.ts';
import { type Controller, challenge } from './challenge.ts';
import { enrolment } from './enrolment.ts';
import { canSwitchOff, modePanels, renewal, switchOff } from './modes.ts';
import { type FactorView, messageLine, type Request, type Status, tell, whileBusy } from './parts.ts';
import { passkeyPanels, previewPanels } from './passkey-panels.ts';

export type Section = 'all' | 'passkey' | 'authenticator';

const TITLES: Readonly<Record<Section, string>> = {
  all: 'Anmeldung & Sicherheit',
  passkey: 'Passkeys verwalten',
  authenticator: 'Authenticator-App',
};

export interface FactorOptions {
  readonly request: Request;
  /** Called after each change. */
  onChanged?(): unknown;
  /** Whether setting it up begins without a click, once. */
  readonly autoBegin?: boolean;
  readonly section?: Section;
}

export interface FactorController extends Controller {
  /** Draws what holds now, unless there are codes to be saved: nobody sees them again. */
  look(): Promise<void>;
}

export async function render(host: HTMLElement, options: FactorOptions): Promise<FactorController> {
  const { request, onChanged, section = 'all' } = options;
  let begins = options.autoBegin === true;
  let disposed = false;
  let drawn = 0;

  const show = (...content: readonly unknown[]) => {
    if (!disposed) draw(keyed(++drawn, html`<div class="sheet security">${content}</div>`), host);
  };
  async function redraw(): Promise<void> {
    const { twoFactor: status = {} } = await request('admin-twofactor-status');
    if (disposed) return;
    show(...panelsOf({ status, request, changed: redrawAfterChange, redraw }));
    if (!begins || !needsSetup(status)) return;
    begins = false;
    await begin().catch((error) => {
      const button = host.querySelector('[data-begin]');
      const unexpected = 'Die Einrichtung ist momentan nicht verfügbar. Bitte gleich erneut versuchen.';
      if (button) tell(button, failureText(error, unexpected));
    });
  }
  async function redrawAfterChange(): Promise<void> {
    if (disposed) return;
    await redraw();
    if (!disposed) await onChanged?.();
  }
  const needsSetup = ({ enabled }: Status) => section !== 'passkey' && !enabled;

  async function begin(): Promise<void> {
    const { setup } = await request('admin-twofactor-begin');
    if (disposed || !setup) return;
    show(
      enrolment({
        setup,
        async enable(code) {
          await request('admin-twofactor-enable', { code, codesSaved: true });
          await redrawAfterChange();
        },
        async cancel() {
          await request('admin-twofactor-cancel');
          await redraw();
        },
      }),
    );
    // At the door, scrolling there would push out of sight what this is about, and the way to sign out.
    if (!host.closest('.door')) host.querySelector('.enrolment')?.scrollIntoView({ block: 'nearest' });
  }

  function panelsOf(view: FactorView): unknown[] {
    const { status } = view;
    const title = TITLES[section];
    const passkeys = () => {
      if (!status.testAccount) return passkeyPanels(view, section === 'all' ? 'Passkeys' : title);
      return [
        panel(
          { title },
          note(
            'Isoliertes Vorschaukonto · Hier kannst du die Einrichtung mit Testdaten ausprobieren. Deinen persönlichen Verwaltungszugang schützt die verpflichtende Einrichtung im echten Control Room.',
          ),
        ),
        ...(section === 'authenticator' ? [] : previewPanels(section === 'all')),
      ];
    };
    const above = section === 'authenticator' && !status.testAccount ? [] : [passkeys()];
    return section === 'passkey' ? above : [...above, ...authenticator(view, title)];
  }

  function authenticator(view: FactorView, title: string): TemplateResult[] {
    const { status } = view;
    if (!status.enabled) {
      return [
        panel(
          { title },
          messageLine(),
          html`<p>Richte für den Control Room zuerst deine Authenticator-App ein. Die Einrichtung wird mit deinem Code bestätigt.</p>
            <div class="acts"><button type="button" class="btn main" data-begin @click=${whileBusy(begin)}>Authenticator einrichten</button></div>`,
        ),
      ];
    }
    return status.required ? [locked(view, title)] : released(view, title);
  }

  function locked({ status, changed }: FactorView, title: string): TemplateResult {
    const unlock = async () => {
      const place = host.querySelector<HTMLElement>('.unlocks');
      if (place) await challenge(place, { request, status, onVerified: changed });
    };
    return panel(
      { title },
      messageLine(),
      html`<div class="acts"><button type="button" class="btn main" @click=${whileBusy(unlock)}>Diese Sitzung entsperren</button></div>
        <div class="unlocks"></div>`,
    );
  }

  function released(view: FactorView, title: string): TemplateResult[] {
    const { status } = view;
    const lock = async () => {
      await request('admin-twofactor-lock');
      await redrawAfterChange();
    };
    // New codes come in place of the form that asked for them, and stay until they are saved.
    const codes = document.createElement('div');
    draw(
      renewal(view, (list) => draw(list, codes)),
      codes,
    );
    return [
      panel(
        { title },
        messageLine(),
        html`<p><b>Verfügbare Wiederherstellungscodes · ${status.recoveryRemaining ?? 0} von 10.</b> Sitzung bestätigt bis ${toTheSecond(status.verifiedUntil)}.</p>
          <div class="acts"><button type="button" class="btn soft" @click=${whileBusy(lock)}>${icon('lock', 's')}Control Room jetzt sperren</button></div>`,
      ),
      modePanels(view),
      html`<section class="panel folds">${fold('renewal', 'Neue Wiederherstellungscodes erstellen', codes)}</section>`,
      ...(canSwitchOff(status) ? [html`<section class="panel folds">${switchOff(view)}</section>`] : []),
    ];
  }

  await redraw();
  return {
    dispose() {
      disposed = true;
      draw(nothing, host);
    },
    refresh: () => false,
    look: async () => (host.querySelector('.kept') ? undefined : redraw()),
  };
}
