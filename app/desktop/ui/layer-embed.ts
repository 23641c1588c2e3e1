// The Second Layer in the main window.
import { listenToHost } from './ground/frame-bridge.ts';
import { startLayer } from './layers/start-layer.ts';

startLayer(false);
listenToHost();
