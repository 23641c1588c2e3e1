// The console's door. It covers everything, and takes nothing down: whoever shows who they are goes on where they were.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { failureText } from '../../../../page/kit/failure.ts';
import { icon } from '../../../../page/kit/icon.ts';
import { forgetSecrets } from '../blocks/attempt.ts';
import type { Page } from '../page.ts';
import { secondFactor } from './places.ts';
import { controlVersion, isConfirmed } from './version.ts';
import { type WaysBack, wayBack } from './way-back.ts';

/** Why the door is closed. */
export type Reason =
  | { readonly kind: 'checking' }
  | { readonly kind: 'factor'; readonly setup: boolean }
  | { readonly kind: 'failed'; readonly error: unknown };

export interface DoorParts extends WaysBack {
  /** Asks the server while the door is closed. */
  readonly ask: Page['ask'];
  signOut(): unknown;
  identity(): string;
}

export interface Door {
  readonly closed: boolean;
  close(reason: Reason): void;
  open(): void;
}

const HEADS = {
  checking: ['Control Room entsperren', 'Sicherheitsprüfung wird erneuert …'],
  setup: ['Authenticator einrichten', 'Persönlicher Schutz für deinen Verwaltungszugang.'],
  factor: ['Control Room entsperren', 'Persönlicher Schutz für deinen Verwaltungszugang.'],
  failed: [
    'Die Administration ist noch gesperrt.',
    'Nutze die Anmeldung oder Authentifizierung direkt auf dieser Seite.',
  ],
} as const;

export function createDoor(parts: DoorParts): Door {
  const { again, signOut, identity } = parts;
  const element = document.createElement('dialog');
  element.className = 'door';
  // With "closerequest", a second Escape would open the door.
  element.setAttribute('closedby', 'none');
  element.dataset.explicitClose = 'true';
  let reason: Reason | undefined;
  element.addEventListener('cancel', (event) => event.preventDefault());
  element.addEventListener('close', () => reason && stand());

  function stand(): void {
    if (!element.isConnected) document.body.append(element);
    if (!element.open) element.showModal();
    // By itself, the focus would go to the button that signs out.
    const first = element.querySelector<HTMLElement>('.content :is(input, button)') ?? element.querySelector('h1');
    first?.focus();
  }

  const failure = (error: unknown): TemplateResult => {
    const told = html`<p class="status err" role="alert">${failureText(error, 'Die Anfrage konnte nicht abgeschlossen werden.')}</p>`;
    return html`${told}${wayBack(error, parts, 'way')}<div class="way"><button type="button" class="btn line" @click=${again}
      >${icon('reload', 's')}Anmeldung und Sicherheitsstatus erneut prüfen</button></div>`;
  };

  const fail = (error: unknown) => door.close({ kind: 'failed', error });
  function inside(given: Reason): unknown {
    if (given.kind === 'factor') return secondFactor({ setup: given.setup, ask: parts.ask, again, failed: fail });
    return given.kind === 'failed' ? html`<section class="panel">${failure(given.error)}</section>` : nothing;
  }

  const door: Door = {
    get closed() {
      return reason !== undefined;
    },
    close(closing) {
      reason = closing;
      const [title, about] = HEADS[closing.kind === 'factor' && closing.setup ? 'setup' : closing.kind];
      const record = controlVersion();
      const version = isConfirmed(record) ? html` <span>· ${record.version}</span>` : nothing;
      render(
        html`<div class="brand">${icon('tivora')}<div><b>Tivora${version}</b><small class="eyebrow">Control Room</small></div></div>
          <p class="leave"><span class="who">${identity()}</span><button type="button" class="btn quiet" @click=${signOut}
            >${icon('out', 's')}<span>Abmelden</span></button></p>
          <div class="heading"><span class="eyebrow">Tivora · Administration</span><h1 id="door" tabindex="-1">${title}</h1><p class="about">${about}</p></div>
          <div class="content">${inside(closing)}</div>`,
        element,
      );
      element.setAttribute('aria-labelledby', 'door');
      // Others may read the screen until its owner is back, so no secret stays in a field, and nothing stays confirmed.
      forgetSecrets(document);
      for (const tick of document.querySelectorAll<HTMLInputElement>('[data-confirms]')) tick.checked = false;
      stand();
    },
    open() {
      reason = undefined;
      element.close();
      element.remove();
    },
  };
  return door;
}
