// What a page hands to the operators' messages, and what it tells of itself.

import type { AppState } from '../../../shared/app-state.ts';
import type { Surface } from '../../../shared/support/help.ts';
import type { Language } from '../../../shared/texts/language.ts';

/** What the messages read of the app's state. */
export type ClientState = Partial<
  Pick<AppState, 'account' | 'anonymous' | 'version' | 'capabilities' | 'update' | 'confirmedMessages'>
>;

/** The way to the main process. Pages on the web have none. */
export interface MessageBridge {
  call(name: string, value?: unknown): Promise<unknown>;
  onState?(listener: (state: ClientState) => void): () => void;
  /** Only the main window hears of it: somebody has pressed the system's notice. */
  onOperatorFocus?(listener: () => void): () => void;
}

/** All options have a default that fits the page. */
export interface ControllerOptions {
  readonly bridge?: MessageBridge | undefined;
  /** The app's state, where the page knows it already. */
  readonly state?: ClientState | undefined;
  readonly surface?: Surface;
  readonly language?: Language;
  /** Opens the help, and loads it where that is necessary. */
  readonly openHelp?: () => unknown;
  /** This window can open links, and do nothing else that a message may offer. */
  readonly onlyLinks?: boolean;
  readonly fetch?: typeof fetch;
  readonly now?: () => number;
  /** With false, every question goes out at its exact time. */
  readonly jitter?: boolean;
}

export const randomId = (): string =>
  [...crypto.getRandomValues(new Uint8Array(16))].map((byte) => byte.toString(16).padStart(2, '0')).join('');

/** Whether somebody looks at this page, and at no other. */
export const isVisible = (): boolean => !document.hidden && document.hasFocus();
