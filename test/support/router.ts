// The box between the client and the school, whose line to the internet can fail while the client's own network is up.
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { afterAll } from 'vitest';
import { namePatterns } from '@school/names';
import { startSchool, type School } from '@school/server';
import { testFolder } from './tracks';

/** Without its line it refuses connections, never answers them, or shows its own login page in the school's place. */
export type Line = 'up' | 'refused' | 'silent' | 'portal';

export interface Router {
  /** For a client that reaches the school through this router. */
  runtime: { resolve: Record<string, string> };
  /** Ends the connections that there are. */
  set(line: Line): void;
  /** Somebody has tried to get through, from now on. */
  tried(): Promise<unknown>;
}

export async function startRouter(school: School): Promise<Router> {
  // Another key than the school's, as everybody's but the school's is.
  const portal = await startSchool({ identityFolder: await testFolder() });
  portal.answer(() => true, { body: '<title>Hotel</title><h1>Sign in to the network</h1>' });
  let line: Line = 'up';
  const sockets = new Set<Socket>();
  const keep = (socket: Socket): void => {
    sockets.add(socket);
    socket.on('error', () => undefined).on('close', () => sockets.delete(socket));
  };
  const server = createServer((socket) => {
    keep(socket);
    if (line === 'refused') socket.destroy();
    if (line === 'refused' || line === 'silent') return;
    const onward = connect((line === 'up' ? school : portal).port, '127.0.0.1');
    keep(onward);
    socket.pipe(onward).pipe(socket);
    socket.on('close', () => onward.destroy());
    onward.on('close', () => socket.destroy());
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const cut = (): void => sockets.forEach((socket) => socket.destroy());
  afterAll(async () => {
    server.close();
    cut();
    await portal.close();
  });
  const place = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const resolve = Object.fromEntries(namePatterns.map((name) => [name, place]));
  return {
    runtime: { resolve },
    tried: () => once(server, 'connection'),
    set(next) {
      line = next;
      cut();
    },
  };
}
