/*
 * Opens 1500 idle connections to a real local server while one response is unfinished, and checks
 * that the limit ends old connections but spares the one made known.
 */
import { once } from 'node:events';
import { createServer, get, type IncomingMessage } from 'node:http';
import { type AddressInfo, connect, type Socket } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { limitConnections } from './connections';

test('silent connections can neither pile up nor keep the browser out, and a film goes on', async () => {
  const server = createServer((request, response) => {
    know(request.socket);
    // This response never ends, so its connection stays open as the oldest, the first to go if it
    // still counted.
    if (request.url === '/film') response.write('begins');
    else response.end();
  });
  const know = limitConnections(server);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  const ask = (path: string) =>
    new Promise<IncomingMessage>((done) => get({ port, path, host: '127.0.0.1', agent: false }, done));
  const film = await ask('/film');
  let hasEnded = false;
  film.on('error', () => (hasEnded = true)).resume();

  const sockets: Socket[] = [];
  onTestFinished(() => {
    for (const socket of sockets) socket.destroy();
    server.close().closeAllConnections();
  });
  // The server resets some of these, and an error without a listener would be thrown.
  for (let n = 0; n < 1500; n++) sockets.push(connect(port, '127.0.0.1').on('error', () => {}));
  await Promise.all(sockets.map((socket) => once(socket, 'connect')));
  expect((await ask('/')).statusCode).toBe(200);
  const open = await new Promise((done) => server.getConnections((_, count) => done(count)));
  // Up to 1000 unknown connections and the film's may remain; the rest is leeway for sockets still
  // closing.
  expect(open).toBeLessThan(1010);
  expect(hasEnded).toBe(false);
});
