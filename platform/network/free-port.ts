import { once } from 'node:events';
import { createServer } from 'node:net';

/** Whether a program could listen at this port of the machine now. */
export async function isFree(port: number): Promise<boolean> {
  const server = createServer();
  try {
    await once(server.listen(port, '127.0.0.1'), 'listening');
    await new Promise((closed) => server.close(closed));
    return true;
  } catch {
    return false;
  }
}
