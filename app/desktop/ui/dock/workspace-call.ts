import type { WorkspaceRequest } from '../../../shared/workspace/workspace-requests.ts';
import { addressBar } from '../ground/current-bar.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { appState } from '../ground/state.ts';

export async function workspaceCall(action: WorkspaceRequest): Promise<boolean> {
  const [left, right] = appState()?.workspace.slots ?? [];
  const standing = { left, right }[String(action.clearSlot)];
  const closing = action.close ?? standing;
  if (!closing || closing === 'website') return Boolean(await requestOrTell('workspace', action));
  const release = addressBar()?.published.preserveOnClose();
  const done = Boolean(await requestOrTell('workspace', action));
  release?.();
  if (done) void addressBar()?.fillIn();
  return done;
}
