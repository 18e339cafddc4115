import { randomBytes } from 'node:crypto';
import { createServer, type Server } from 'node:http';
import { limitConnections } from '@/shell/session/connections';
import { print } from '@/utils/print';
import { answerPage } from './sendFile';

export const LOOPBACK = '127.0.0.1';

/** How often the server looks for a free port before it gives up. */
const MOST_MOVES = 100;
/** How long a restart waits for unfinished answers. The class that begins needs its course-ware soon. */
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
 * All paths of the server begin with this key. Only the client's own redirects contain it, so other browsers, accounts
 * and pages on this machine cannot find the files. Because it looks like a token, every log line masks it.
 */
const KEY = `/token=${randomBytes(16).toString('hex')};`;

/** Serves downloaded course-ware to the pages of the client. */
export class HttpServer {
  private static defaultPort = 8889;
  private static server: Server | null = null;
  private static moves = 0;
  /** Starts and restarts, one after the other. */
  private static work: Promise<void> = Promise.resolve();

  /** @offered */
  static getDefaultPort(): number {
    return this.defaultPort;
  }

  static changeDefaultPort(): number {
    return ++this.defaultPort;
  }

  /** Returns the address of a file in the course-ware folder. The server must run, or another program could answer. */
  static async addressOf(path: string): Promise<string> {
    await this.ensureServer();
    if (!this.server) throw new Error('the file server does not run');
    return `http://${LOOPBACK}:${this.defaultPort}${KEY}${path}`;
  }

  /**
   * Returns the path that a served page asks for, even if the server has changed its port since it sent the page. Links
   * that begin with "/" lack the key, so the referrer must have it.
   */
  static pathIn(url: string, referrer: string): string | undefined {
    const [, origin, rest] = /^(http:\/\/127\.0\.0\.1:\d+)(\/.*)$/s.exec(url) ?? [];
    if (rest?.startsWith(`${KEY}/`)) return rest.slice(KEY.length);
    return origin && referrer.startsWith(`${origin}${KEY}/`) ? rest : undefined;
  }

  static initServer(): Promise<void> {
    return this.CreateHttpServer(this.defaultPort);
  }

  /** Called at each class entry, so that a broken server does not harm the new class. */
  static serverRestart(): Promise<void> {
    return this.next(async () => {
      if (this.server) {
        await this.close(this.server);
        print('重启server');
      }
      await this.initServer();
    });
  }

  /** Starts the server if it does not run yet. */
  static ensureServer(): Promise<void> {
    return this.next(async () => {
      if (!this.server) await this.initServer();
    });
  }

  static async CreateHttpServer(port: number): Promise<void> {
    print(`开始尝试以端口号${port}开启本地代理`);
    const server = createServer((request, response) => {
      const path = request.url?.startsWith(`${KEY}/`) ? request.url.slice(KEY.length) : undefined;
      if (path !== undefined) know(request.socket);
      answerPage(path, request, response).catch((error: Error) => {
        // The page may be gone. If the answer has not begun, it can still report the failure.
        if (response.headersSent) response.destroy();
        else response.writeHead(500).end();
        print('出问题', error.message);
      });
    });
    const know = limitConnections(server);
    // The server does not keep the process from ending.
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
