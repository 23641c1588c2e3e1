// A line between the apps and their server that falls silent: nobody is told that it is gone, and nothing arrives.
import { connect, createServer, type Socket } from 'node:net';
import type { TestContext } from 'node:test';
import { type HostMapping, routeOf } from '../platform/network/host-mapping.ts';

export interface SilentLine {
  /** The server's hosts, at the other end of this line. */
  readonly mapping: HostMapping;
  /** What was connected before stays silent for ever, as after a change of network. */
  fallSilent(milliseconds: number): void;
}

export async function layLine(t: TestContext, mapping: HostMapping): Promise<SilentLine> {
  const sockets = new Set<Socket>();
  const lost = new WeakSet<Socket>();
  let silence = Promise.resolve();

  function forward(from: Socket, to: Socket): void {
    const pass = async (act: () => unknown) => {
      await silence;
      if (!lost.has(from)) act();
    };
    sockets.add(from);
    from.on('data', (data) => pass(() => to.write(data)));
    from.on('end', () => pass(() => to.end()));
    from.on('close', () => [sockets.delete(from), pass(() => to.destroy())]);
    from.on('error', () => {});
  }

  const hosts: Record<string, string> = {};
  for (const host of Object.keys(mapping.hosts)) {
    const { address = '', port = 0 } = routeOf(mapping, host) ?? {};
    const end = createServer((app) => {
      const server = connect(port, address);
      forward(app, server);
      forward(server, app);
    });
    await new Promise<void>((ready) => end.listen(0, '127.0.0.1', ready));
    t.after(() => end.close());
    hosts[host] = `127.0.0.1:${(end.address() as { readonly port: number }).port}`;
  }
  t.after(() => {
    for (const socket of sockets) socket.destroy();
  });
  return {
    mapping: { ...mapping, hosts },
    fallSilent(milliseconds) {
      for (const socket of sockets) lost.add(socket);
      silence = new Promise((over) => setTimeout(over, milliseconds).unref());
    },
  };
}
