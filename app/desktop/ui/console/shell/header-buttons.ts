// What the header's two buttons do. Each rests while it works.
import { openConfirm } from '../../../../page/kit/form.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { host } from '../host.ts';
import { isServed } from '../served-host.ts';
import { isUnsaved } from './editing.ts';

export interface HeaderButtons {
  readonly refreshing: boolean;
  /** When all pages were last read anew. */
  readonly refreshedAt: number | undefined;
  readonly signingOut: boolean;
  refreshAll(): Promise<void>;
  /** Signs out, and ends the page with it. */
  signOut(): Promise<void>;
}

export interface ButtonParts {
  /** Reads all pages anew, and gives the server's time of it. */
  readAll(): Promise<number>;
  readingFailed(error: unknown): void;
  signingOutFailed(error: unknown): void;
  draw(): void;
}

/** Asks before unsaved words are lost. The app keeps them for their writer; a browser does not. */
const mayLeave = (): Promise<boolean> =>
  new Promise((done) => {
    if (!isServed() || !isUnsaved()) return done(true);
    const { signal } = openConfirm({
      heading: 'Mit ungespeicherten Eingaben abmelden?',
      text: 'Was noch nicht gespeichert oder gesendet ist, kann dabei verloren gehen.',
      send: 'Abmelden',
      async submit() {
        done(true);
        return { ok: true };
      },
    });
    signal.addEventListener('abort', () => done(false));
  });

export function createHeaderButtons({ readAll, readingFailed, signingOutFailed, draw }: ButtonParts): HeaderButtons {
  let refreshing = false;
  let refreshedAt: number | undefined;
  let signingOut = false;
  return {
    get refreshing() {
      return refreshing;
    },
    get refreshedAt() {
      return refreshedAt;
    },
    get signingOut() {
      return signingOut;
    },
    async refreshAll() {
      if (refreshing) return;
      refreshing = true;
      draw();
      try {
        refreshedAt = await readAll();
      } catch (error) {
        readingFailed(error);
      }
      refreshing = false;
      draw();
    },
    async signOut() {
      if (signingOut || !(await mayLeave())) return;
      signingOut = true;
      draw();
      try {
        const { ok, error } = await host.signOut();
        if (ok === false) throw UserError.of(String(error || 'Abmeldung konnte nicht abgeschlossen werden.'));
      } catch (error) {
        signingOut = false;
        signingOutFailed(error);
      }
    },
  };
}
