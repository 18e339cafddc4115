import { connect, isIP } from 'node:net';
import { connect as connectSecurely } from 'node:tls';
import WebSocket from 'ws';
import { trusted } from './agents';
import { routeTo } from './route';

/** A web socket that finds its host and checks its certificate as requests do. Throws for an address that is none. */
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
  return new WebSocket(address, subprotocol, { createConnection });
}
