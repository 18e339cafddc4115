// Serves http and https on one port, since clients find the school's names at the same port for both.
import type { Server as PlainServer } from 'node:http';
import type { Server as SecureServer } from 'node:https';
import { createServer, type Server, type Socket } from 'node:net';

/** First byte of every TLS connection. */
const HANDSHAKE = 22;

export interface Front {
  server: Server;
  /** Also ends all connections. */
  close: () => Promise<void>;
}

export function plainOrSecure(plain: PlainServer, secure: SecureServer): Front {
  const open = new Set<Socket>();
  const server = createServer((socket) => {
    open.add(socket);
    socket.once('close', () => open.delete(socket)).on('error', () => undefined);
    socket.once('readable', () => {
      const chunk = socket.read() as Buffer | null;
      if (!chunk) return;
      socket.unshift(chunk);
      (chunk[0] === HANDSHAKE ? secure : plain).emit('connection', socket);
    });
  });
  return {
    server,
    close() {
      return new Promise((done) => {
        server.close(() => done());
        for (const socket of open) socket.destroy();
      });
    },
  };
}
