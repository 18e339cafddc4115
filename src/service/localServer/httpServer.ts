import { randomBytes } from 'node:crypto';
import { createServer, type Server } from 'node:http';
import { print } from '@/utils/print';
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

/**
 * All addresses of the server begin with it. Only the client's own redirects name it, so that no other browser, account or
 * page of this machine finds what is served. Written like this it is masked in every log line.
 */
const KEY = `/token=${randomBytes(16).toString('hex')};`;

/** Serves downloaded course-ware to the pages of the client. */
export class HttpServer {
  private static defaultPort = 8889;
  private static server: Server | null = null;
  private static moves = 0;
  /** Starts and restarts, one after the other. */
  private static work: Promise<void> = Promise.resolve();

  /** Offered to other modules; the client itself does not call it. */
  static getDefaultPort(): number {
    return this.defaultPort;
  }

  static changeDefaultPort(): number {
    return ++this.defaultPort;
  }

  /** Where the client's pages find a path of the course-ware folder. The server runs then: nobody else may answer there. */
  static async addressOf(path: string): Promise<string> {
    await this.ensureServer();
    if (!this.server) throw new Error('the file server does not run');
    return `http://${LOOPBACK}:${this.defaultPort}${KEY}${path}`;
  }

  /**
   * The path that a served page asks for. The server may have moved since the page came from it, and a link from the root
   * leaves the key out.
   */
  static pathIn(url: string, referrer: string): string | undefined {
    const [, origin, rest] = /^(http:\/\/127\.0\.0\.1:\d+)(\/.*)$/s.exec(url) ?? [];
    if (rest?.startsWith(`${KEY}/`)) return rest.slice(KEY.length);
    return origin && referrer.startsWith(`${origin}${KEY}/`) ? rest : undefined;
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
      const path = request.url?.startsWith(`${KEY}/`) ? request.url.slice(KEY.length) : undefined;
      answerPage(path, request, response).catch((error: Error) => {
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
