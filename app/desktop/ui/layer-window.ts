// A Second Layer in a window of its own.
import { measureScrollbar } from '../../shared/page/kit/scrollbar.ts';
import { listen, request } from './bridge.ts';
import { saveEverywhere } from './drafts/drafts.ts';
import { followState, onState } from './state.ts';

measureScrollbar();
followState();
// The page's title is the window's.
onState(({ layerWindows, surface }) => {
  const layer = layerWindows.find(({ key }) => key === surface);
  if (layer) document.title = `App Tivora · ${layer.title}`;
});
listen('save-drafts', (round) => void saveEverywhere().then(() => request('drafts-saved', round)));
