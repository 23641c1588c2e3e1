// One controller for each page, which scripts outside this system find as `TivoraOperatorMessages`.
import { safeLink } from '../../../shared/support/service-messages.ts';
import { createController, type MessageController } from './controller.ts';
import type { ControllerOptions } from './host.ts';

let installed: MessageController | undefined;

export const TivoraOperatorMessages = {
  createController,
  safeLink,
  report: (code: string): unknown => installed?.report(code),
  resolve: (code: string): void => installed?.resolve(code),
  pollNow: (): unknown => installed?.pollNow(),
  stop: (): void => installed?.stop(),
  state: (): unknown => installed?.state(),
};

export function startOperatorMessages(options?: ControllerOptions): void {
  if (installed) return;
  Object.assign(globalThis, { TivoraOperatorMessages });
  installed = createController(options);
  installed.start();
}
