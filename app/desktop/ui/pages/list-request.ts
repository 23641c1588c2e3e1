import { wishForCursor } from '../../../page/kit/cursor.ts';
import { t } from '../../../page/texts.ts';
import { isRecord } from '../../../shared/is-record.ts';
import type { RequestName, Requests } from '../../../shared/requests.ts';
import { addressOf } from '../../../shared/workspace/layer-tabs.ts';
import { leaveEditorFor } from '../ground/around-frame.ts';
import { addressBar } from '../ground/current-bar.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { appState } from '../ground/state.ts';
import type { SiteMode } from '../website/site-view.ts';

/** Makes a request of the list. Gives nothing if somebody has turned to something else before it came true. */
export async function ask<Name extends RequestName>(name: Name, value: Requests[Name]['in']) {
  const before = addressOf(appState()?.workspace.layerTarget);
  const wish = wishForCursor();
  const pageCame = addressBar()?.awaitPage();
  const reply = await requestOrTell(name, value, t('Die Einstellung konnte nicht gespeichert werden.'));
  if (reply && 'behind' in reply) return undefined;
  if (reply && name === 'open-page' && isRecord(value) && value.mode !== 'chat') {
    leaveEditorFor('url' in reply ? reply.url : value.url, before, wish);
  }
  // A row opens the website, too; its small buttons change only one pane.
  if (reply && name === 'open-page' && isRecord(value) && value.fromSidebar !== true) {
    const url = 'url' in reply ? reply.url : value.url;
    pageCame?.(String(url), (value.mode as SiteMode | undefined) ?? 'both');
  }
  return reply;
}
