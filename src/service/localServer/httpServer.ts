import { createServer, type Server } from 'node:http';
import { print } from '@/utils';
import { answerPage } from './sendFile';

export const LOOPBACK = '127.0.0.1';

/** How often the server looks for a free port before it gives up. */
const MOST_MOVES = 100;
/** Milliseconds that a restart leaves to answers on their way: a class that begins needs its course-ware. */
const PATIENCE_MS = 300;

const isTaken = ({ code }: NodeJS.ErrnoException): boolean => code === 'EADDRINUSE' || code === 'EACCES';

const listen = (server: Server, port: number): Promise<void> =>
  new Promise((done, fail) => {
    server.once('error', fail);
    server.listen(port, LOOPBACK, () => {
      server.off('error', fail);
      done();
    });
  });

/** Serves downloaded course-ware to the pages of this machine, from the first class on. */
export class HttpServer {
  private static defaultPort = 8889;
  private static server: Server | null = null;
  private static moves = 0;
  /** Starts and restarts, one after the other. */
  private static work: Promise<void> = Promise.resolve();

  static getDefaultPort(): number {
    return this.defaultPort;
  }

  static changeDefaultPort(): number {
    return ++this.defaultPort;
  }

  /** Ends when a start that is under way has ended. */
  static whenSettled(): Promise<void> {
    return this.work;
  }

  static initServer(): Promise<void> {
    return this.CreateHttpServer(this.defaultPort);
  }

  /** At each class entry: a server that has come to harm is none of the new class's business. */
  static serverRestart(): Promise<void> {
    return this.next(async () => {
      if (this.server) {
        await this.close(this.server);
        print('重启server');
      }
      await this.initServer();
    });
  }

  /** Starts the server when it does not run yet. */
  static ensureServer(): Promise<void> {
    return this.next(async () => {
      if (!this.server) await this.initServer();
    });
  }

  static async CreateHttpServer(port: number): Promise<void> {
    print(`开始尝试以端口号${port}开启本地代理`);
    const server = createServer((request, response) => {
      answerPage(request, response).catch((error: Error) => {
        // The page may have gone; an answer that has not begun can still say so.
        if (response.headersSent) response.destroy();
        else response.writeHead(500).end();
        print('出问题', error.message);
      });
    });
    // Pages may wait for it; the process need not.
    server.unref();
    try {
      await listen(server, port);
      server.on('error', (error) => print('出问题', error));
      this.server = server;
    } catch (error) {
      if (!isTaken(error as NodeJS.ErrnoException) || ++this.moves > MOST_MOVES) throw error;
      print(`端口号${port}被占用，尝试${this.defaultPort + 1}`);
      print('端口', error);
      await this.CreateHttpServer(this.changeDefaultPort());
    }
  }

  private static next(work: () => Promise<void>): Promise<void> {
    this.work = this.work.then(work).catch((error: unknown) => print('出问题', error));
    return this.work;
  }

  private static close(server: Server): Promise<void> {
    this.server = null;
    return new Promise((done) => {
      const late = setTimeout(() => server.closeAllConnections(), PATIENCE_MS);
      server.close(() => {
        clearTimeout(late);
        done();
      });
      server.closeIdleConnections();
    });
  }
}
