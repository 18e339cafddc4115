import { once } from 'node:events';
import type { ClientRequestArgs } from 'node:http';
import { connect, type Socket } from 'node:net';
import { connect as connectSecurely } from 'node:tls';
import WebSocket from 'ws';
import { completeChain, leavesOut } from './chain';
import { maxHeaderSize } from './exchange';
import { type Place, placeOf } from './route';
import { trusted } from './trust';

async function connectTo(place: Place, mayComplete = true): Promise<Socket> {
  const socket = connectSecurely({ ...place, ...trusted(), rejectUnauthorized: true });
  try {
    await once(socket, 'secureConnect');
    return socket;
  } catch (error) {
    if (mayComplete && leavesOut(error) && (await completeChain(place))) return connectTo(place, false);
    throw error;
  }
}

/**
 * Opens a web socket, which finds its host and checks certificates as requests do. Throws if the address is not valid.
 */
export function openWebSocket(address: string, subprotocol: string): WebSocket {
  const url = new URL(address);
  const place = placeOf(url);
  const createConnection: ClientRequestArgs['createConnection'] = (_options, done) => {
    if (url.protocol !== 'wss:') return connect(place);
    connectTo(place).then((socket) => done(null, socket), done as (error: Error) => void);
    return undefined;
  };
  return new WebSocket(address, subprotocol, { createConnection, maxHeaderSize });
}
