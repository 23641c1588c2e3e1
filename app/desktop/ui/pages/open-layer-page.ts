// The ways to a page's Second Layer from the main window.

import { wishForCursor } from '../../../page/kit/cursor.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import { isRecord } from '../../../shared/is-record.ts';
import { addressOf } from '../../../shared/workspace/layer-tabs.ts';
import { leaveEditorFor } from '../ground/around-frame.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { showPane } from '../ground/show-pane.ts';
import { appState } from '../ground/state.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import { choosePage, layerPageChoices, type PlaceRecord } from './page-choice.ts';

/** With `turn`, the Second Layer takes the place of what is shown now. */
export async function openLayerPage(page: PlaceRecord | undefined, turn = false): Promise<unknown> {
  if (!page) return undefined;
  const choices = layerPageChoices(page);
  if (!choices.length) {
    toast(t('Geschützter Bereich · Second Layer und Chats bleiben hier deaktiviert.'), { tone: 'bad' });
    return undefined;
  }
  const waits = stillWaiting();
  const chosenPage = await choosePage(choices);
  if (!chosenPage) return undefined;
  const before = addressOf(appState()?.workspace.layerTarget);
  const wish = wishForCursor();
  const opened = await (turn
    ? requestOrTell('switch-surface', { to: 'layer', url: chosenPage.url })
    : requestOrTell('open-layer', { ...page, ...chosenPage, layerPages: [chosenPage] }));
  if (opened && !('behind' in opened)) {
    leaveEditorFor(chosenPage.url, before, wish);
    // The page was confirmed first, which may be slow: anyone who writes elsewhere by then goes on there.
    if (waits()) showPane('layer');
  }
  return opened;
}

/** Tells that a shared link led nowhere, or not yet. All other targets are opened elsewhere. */
export function sayShareError(target: unknown): void {
  if (!isRecord(target)) return;
  const { type, message, link } = target;
  if (type === 'share-error') toast(tAny(String(message)), { tone: 'bad' });
  const open = () => requestOrTell('open-link', String(link));
  if (type === 'late-link')
    toast(t('Dein Link wartet, weil du gerade schreibst.'), { action: { label: t('Öffnen'), run: open } });
}
