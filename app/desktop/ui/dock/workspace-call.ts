// Every gesture that changes the layout is a request; the next snapshot shows what came of it.
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import type { WorkspaceRequest } from '../../../shared/workspace/workspace-requests.ts';
import { addressBar } from '../ground/current-bar.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { appState } from '../ground/state.ts';

export async function workspaceCall(action: WorkspaceRequest): Promise<boolean> {
  const [left, right] = appState()?.workspace.slots ?? [];
  const standing = { left, right }[String(action.clearSlot)];
  const closing = (action.close ?? standing) as PaneKind | null | undefined;
  if (!closing || closing === 'website') return Boolean(await requestOrTell('workspace', action));
  const release = addressBar()?.published.preserveOnClose();
  const done = Boolean(await requestOrTell('workspace', action));
  release?.();
  if (done) void addressBar()?.fillIn();
  return done;
}
