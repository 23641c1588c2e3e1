// What a page hands to the help: who asks, and how. The module never looks around itself.

import type { HelpRequest, Surface } from '../../shared/support/help.ts';
import type { Language } from '../../shared/texts/language.ts';

export type HelpReply = Readonly<Record<string, unknown>>;

export interface HelpHost {
  readonly surface: Surface;
  /** The page's own language. */
  language(): Language;
  /** The reply may say that something went wrong. Without any reply, it fails. */
  send(request: HelpRequest, signal?: AbortSignal): Promise<HelpReply>;
  /** The signed-in user's name; empty for nobody. */
  viewer(): Promise<string>;
  /** The origin of a page on the web; the app's windows have none. */
  readonly origin?: string;
  /** Opens a link where links can't open by themselves. */
  openLink?(address: string): void;
  /** Calls back, until the signal ends it, when somebody else is signed in. */
  whenSomebodyElse?(run: () => void, signal: AbortSignal): void;
}
