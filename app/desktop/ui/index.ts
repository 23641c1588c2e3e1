import { request } from './bridge.ts';

await request('state');
await request('ui-ready');
