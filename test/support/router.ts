// A router between the client and the school. Its internet connection can fail while the client's own network works.
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { afterAll } from 'vitest';
import { namePatterns } from '@school/names';
import { startSchool, type School } from '@school/server';
import { testFolder } from './tracks';

/** If its line is not "up", the router refuses connections, never answers, or shows its own login page for any site. */
export type Line = 'up' | 'refused' | 'silent' | 'portal';

export interface Router {
  /** Settings for a client that reaches the school through this router. */
  runtime: { resolve: Record<string, string> };
  /** Also ends all open connections. */
  set(line: Line): void;
  /** Resolves when the next connection is tried. */
  tried(): Promise<unknown>;
}

export async function startRouter(school: School): Promise<Router> {
  // The login page has its own key, since only the school has the school's.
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
