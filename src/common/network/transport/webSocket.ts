import { once } from 'node:events';
import type { ClientRequestArgs } from 'node:http';
import { connect, type Socket } from 'node:net';
import { connect as connectSecurely } from 'node:tls';
import WebSocket from 'ws';
import { completeChain, leavesOut } from './chain';
import { maxHeaderSize } from './exchange';
import { type Place, placeOf } from './route';
import { trusted } from './trust';

/** After so many messages, a socket waits until all other work has had its turn. */
const TURN = 100;

/** `givenUp` ends a connection whose server never finishes its part. Until it does, nobody else knows the connection. */
async function connectTo(place: Place, givenUp: AbortSignal, mayComplete = true): Promise<Socket> {
  const socket = connectSecurely({ ...place, ...trusted(), rejectUnauthorized: true });
  try {
    await once(socket, 'secureConnect', { signal: givenUp });
    return socket;
  } catch (error) {
    socket.destroy();
    if (mayComplete && leavesOut(error) && (await completeChain(place))) return connectTo(place, givenUp, false);
    throw error;
  }
}

/**
 * Node.js reads up to 2 MB of a socket at once. During a flood of signals, the page would get the first ones only when
 * thousands have been read.
 */
function takeTurns(socket: WebSocket): void {
  let taken = 0;
  socket.on('message', () => {
    if (++taken !== TURN) return;
    socket.pause();
    setImmediate(() => {
      taken = 0;
      socket.resume();
    });
  });
}

/**
 * Opens a web socket, which finds its host and checks certificates as requests do. Throws if the address is not valid.
 */
export function openWebSocket(address: string, subprotocol: string): WebSocket {
  const url = new URL(address);
  const place = placeOf(url);
  const closed = new AbortController();
  const createConnection: ClientRequestArgs['createConnection'] = (_options, done) => {
    if (url.protocol !== 'wss:') return connect(place);
    connectTo(place, closed.signal).then((socket) => done(null, socket), done as (error: Error) => void);
    return undefined;
  };
  const socket = new WebSocket(address, subprotocol, { createConnection, maxHeaderSize });
  socket.once('close', () => closed.abort());
  takeTurns(socket);
  return socket;
}
