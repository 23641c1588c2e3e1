// Every gesture that changes the layout is a request; the next snapshot shows what came of it.
import { requestOrTell } from '../request-or-tell.ts';

export const workspaceCall = (action: Readonly<Record<string, unknown>>): Promise<boolean> =>
  requestOrTell('workspace', action).then(Boolean);
