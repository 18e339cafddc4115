// Puts the live service on real sockets and requests.
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { TLSSocket } from 'node:tls';
import { WebSocketServer } from 'ws';
import type { Answer, SchoolRequest } from '../answers';
import { endpointAt, type LiveService } from './service';

const SUBPROTOCOL = 'push';

/** Returns the listener for a server's "upgrade" event. */
export function liveSockets(live: LiveService): (request: IncomingMessage, stream: Duplex, head: Buffer) => void {
  const server = new WebSocketServer({ noServer: true, clientTracking: false });
  return (request, stream, head) => {
    const address = `${stream instanceof TLSSocket ? 'wss' : 'ws'}://${request.headers.host}${request.url}`;
    const isOurs = request.headers['sec-websocket-protocol'] === SUBPROTOCOL && URL.canParse(address);
    const join = isOurs && live.admit(new URL(address));
    if (!join) {
      stream.on('error', () => undefined).end('HTTP/1.1 403 Forbidden\r\nconnection: close\r\n\r\n');
      return;
    }
    server.handleUpgrade(request, stream, head, (socket) => {
      const peer = join({ send: (text) => socket.send(text), cut: () => socket.terminate() });
      socket.on('message', (data: Buffer) => peer.receive(data.toString()));
      // Every error is followed by a "close" event.
      socket.on('close', () => peer.closed()).on('error', () => undefined);
    });
  };
}

/** Returns undefined if the request is not for the live service. */
export function liveAnswer(live: LiveService, { method, path, url, body }: SchoolRequest): Answer | undefined {
  const endpoint = method === 'POST' && endpointAt(path);
  if (!endpoint) return undefined;
  const answer = live.answer(endpoint, new URL(url), body.toString());
  return answer ? { body: answer } : { drop: true };
}
