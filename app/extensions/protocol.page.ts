// In the web app's pages: tells the scripts that come after it what this extension speaks.
import { createProtocol } from './protocol.ts';

Object.defineProperty(globalThis, 'TivoraProtocol', { value: createProtocol(), configurable: true });
