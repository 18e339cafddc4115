import { once } from 'node:events';
import { createServer } from 'node:http';
import { type AddressInfo, createServer as createSilentServer, type Socket } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { openWebSocket } from './webSocket';

async function connectTo(prepare: (service: WebSocketServer) => void): Promise<ReturnType<typeof openWebSocket>> {
  const server = createServer();
  prepare(new WebSocketServer({ server }));
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const socket = openWebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`, 'push');
  onTestFinished(() => {
    socket.terminate();
    server.close();
  });
  return socket;
}

test('a server may greet with as many headers as browsers accept', async () => {
  const socket = await connectTo((service) =>
    service.on('headers', (headers) => headers.push(`x-long: ${'x'.repeat(60_000)}`)),
  );
  const outcome = new Promise((done) => socket.on('open', () => done('open')).on('error', done));
  expect(await outcome).toBe('open');
});

test('other work has its turn during a flood of messages, and all of them arrive in order', async () => {
  const flood = Array.from({ length: 20_000 }, (_, index) => `${index}`.padStart(100));
  const socket = await connectTo((service) =>
    service.on('connection', (client) => {
      for (const text of flood) client.send(text);
      client.close();
    }),
  );
  const heard: string[] = [];
  let [turnBegan, longestTurn] = [0, 0];
  socket.on('message', (data: Buffer) => {
    if (heard.length === turnBegan) {
      setImmediate(() => {
        longestTurn = Math.max(longestTurn, heard.length - turnBegan);
        turnBegan = heard.length;
      });
    }
    heard.push(data.toString());
  });
  await new Promise((done) => socket.on('close', done));
  expect(heard).toEqual(flood);
  expect(longestTurn).toBeLessThan(2000);
});

test('a connection ends with its web socket, even if the server never finishes the handshake', async () => {
  const server = createSilentServer().listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const socket = openWebSocket(`wss://127.0.0.1:${(server.address() as AddressInfo).port}`, 'push');
  socket.on('error', () => {});
  const [connection] = (await once(server, 'connection')) as [Socket];
  onTestFinished(() => void connection.destroy());
  connection.on('error', () => {}).resume();
  await once(connection, 'data');
  socket.terminate();
  await once(connection, 'close');
});
