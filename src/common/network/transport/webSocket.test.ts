import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { openWebSocket } from './webSocket';

test('a server may greet with as many headers as browsers accept', async () => {
  const server = createServer();
  new WebSocketServer({ server }).on('headers', (headers) => headers.push(`x-long: ${'x'.repeat(60_000)}`));
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const socket = openWebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`, 'push');
  onTestFinished(() => {
    socket.terminate();
    server.close();
  });
  const outcome = new Promise((done) => socket.on('open', () => done('open')).on('error', done));
  expect(await outcome).toBe('open');
});
