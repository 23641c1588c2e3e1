// A Second Layer in a window of its own.
import { startOperatorMessages } from '../../page/support/messages/install.ts';
import { onAddressKey } from './ground/address-keys.ts';
import { request } from './ground/bridge.ts';
import { appState, takeState } from './ground/state.ts';
import { startLayer } from './layers/start-layer.ts';
import { tellMainWindow } from './pages/own-favourites.ts';

startLayer(true);
onAddressKey();
tellMainWindow();
const first = await request('state');
// A push may have overtaken the answer.
if (!appState()) takeState(first);
startOperatorMessages({ state: appState(), onlyLinks: true });
