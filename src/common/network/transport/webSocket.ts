import { connect, isIP } from 'node:net';
import { connect as connectSecurely } from 'node:tls';
import WebSocket from 'ws';
import { trusted } from './agents';
import { maxHeaderSize } from './exchange';
import { routeTo } from './route';

/**
 * Opens a web socket, which finds its host and checks certificates as requests do. Throws if the address is not valid.
 */
export function openWebSocket(address: string, subprotocol: string): WebSocket {
  const { protocol, hostname, port } = new URL(address);
  const name = hostname.replace(/^\[|\]$/g, '');
  const isSecure = protocol === 'wss:';
  const route = routeTo(name, Number(port) || (isSecure ? 443 : 80));
  const createConnection = () =>
    isSecure
      ? connectSecurely({
          ...route,
          ...trusted(),
          ...(isIP(name) ? {} : { servername: name }),
          rejectUnauthorized: true,
        })
      : connect(route);
  return new WebSocket(address, subprotocol, { createConnection, maxHeaderSize });
}
