// The Second Layer in the main window.
import { bridgeThroughHost } from './layers/frame-bridge.ts';
import { startLayer } from './layers/start-layer.ts';

const host = bridgeThroughHost();
startLayer(false);
host.ready();
