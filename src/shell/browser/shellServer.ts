// Serves the document of the client's windows. Only the browser knows the name under which it is installed as an app.
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { scriptFile } from '../scripts';

export const SHELL_HOST = 'shell.localhost';

const manifest = {
  name: 'Client',
  version: '1.0.0',
  id: '/',
  start_url: '/',
  scope: '/',
  display: 'standalone',
  display_override: ['unframed', 'standalone'],
  isolated_storage: true,
  permissions_policy: {
    'cross-origin-isolated': ['self'],
    'controlled-frame': ['self'],
    'window-management': ['self'],
    camera: ['*'],
    microphone: ['*'],
    fullscreen: ['*'],
  },
  icons: [{ src: '/icon.svg', sizes: 'any', type: 'image/svg+xml', purpose: 'any' }],
};

const icon =
  '<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512"><rect width="512" height="512" rx="96" fill="#2f6fde"/></svg>';

const page =
  '<!doctype html><html><head><meta charset="utf-8"><link rel="manifest" href="/.well-known/manifest.webmanifest">' +
  '<title></title><style>html,body{margin:0;height:100%;overflow:hidden}</style></head>' +
  '<body><script src="/shell.js"></script></body></html>';

export interface ShellServer {
  port: number;
  close(): void;
}

export function serveShell(): Promise<ShellServer> {
  const files: Record<string, [type: string, body: string]> = {
    '/': ['text/html; charset=utf-8', page],
    '/shell.js': ['text/javascript; charset=utf-8', readFileSync(scriptFile('shell'), 'utf8')],
    '/icon.svg': ['image/svg+xml', icon],
    '/.well-known/manifest.webmanifest': ['application/manifest+json', JSON.stringify(manifest)],
  };
  const server: Server = createServer((request, response) => {
    const file = files[request.url ?? ''];
    if (!file) return response.writeHead(404).end();
    return response.writeHead(200, { 'content-type': file[0], 'cache-control': 'no-store' }).end(file[1]);
  });
  server.unref();
  return new Promise((done, fail) => {
    server.once('error', fail);
    server.listen(0, '127.0.0.1', () => {
      done({ port: (server.address() as AddressInfo).port, close: () => server.close() });
    });
  });
}
