// What runs in the relay's own thread.
import { parentPort, workerData } from 'node:worker_threads';
import { createRelay } from './relay.ts';

const { port } = await createRelay(workerData);
parentPort?.postMessage(port);
