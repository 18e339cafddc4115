import type { Server } from 'node:http';
import type { Socket } from 'node:net';

/** The browser never has as many, even if a game asks for thousands of files at once. */
const MOST_UNKNOWN = 1000;

/**
 * Every account of this computer can connect to the client's servers, and thousands of connections would use up the files
 * that the client may have open. So beyond a limit the oldest connection ends. The newest one may be the browser's, which
 * asks at once. Returns a function to call for a connection that has proved to be the browser's: it no longer counts.
 */
export function limitConnections(server: Server): (known: Socket) => void {
  const unknown = new Set<Socket>();
  server.on('connection', (socket) => {
    unknown.add(socket);
    socket.once('close', () => unknown.delete(socket));
    if (unknown.size > MOST_UNKNOWN) unknown.values().next().value!.destroy();
  });
  return (known) => void unknown.delete(known);
}
