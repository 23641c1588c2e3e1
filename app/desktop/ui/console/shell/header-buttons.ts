// What the header's two buttons do. Each rests while it works.
import { UserError } from '../../../../shared/user-error.ts';
import { host } from '../host.ts';

export interface HeaderButtons {
  readonly refreshing: boolean;
  /** When all was last read anew. */
  readonly refreshedAt: number | undefined;
  readonly signingOut: boolean;
  refreshAll(): Promise<void>;
  /** The page ends with it. */
  signOut(): Promise<void>;
}

export interface ButtonParts {
  /** Gives the server's time of it. */
  readAll(): Promise<number>;
  readingFailed(error: unknown): void;
  signingOutFailed(error: unknown): void;
  draw(): void;
}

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
      if (signingOut) return;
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
