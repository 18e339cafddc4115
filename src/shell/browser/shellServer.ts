// Serves the document of the client's windows, under a name that only the client's own browser knows.
import { createHash } from 'node:crypto';
import { readFileSync, statSync } from 'node:fs';
import { createServer } from 'node:http';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { scriptFile } from '../scripts';
import { limitConnections } from '../session/connections';
import { hiddenScripts } from '../system/hiddenDocument';
import type { HostSettings } from '../types';

export const SHELL_HOST = 'shell.localhost';

const manifest = {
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
    'screen-wake-lock': ['self'],
    'idle-detection': ['self'],
    camera: ['*'],
    microphone: ['*'],
    fullscreen: ['*'],
  },
  icons: [{ src: '/icon.svg', sizes: 'any', type: 'image/svg+xml', purpose: 'any' }],
};

/** What the browser remembers of the app when it installs it. Every window has this name, icon and first colour. */
export interface Look {
  name: string;
  icon: string;
  ground: string;
  /** Changes with everything that the browser remembers. */
  stamp: string;
}

/** Inside an SVG drawing a picture may have any size and kind, and a damaged one does not stop the installation. */
function iconOf(file: string | undefined): string {
  let content = '<rect width="256" height="256" rx="48" fill="#667782"/>';
  if (file && statSync(file, { throwIfNoEntry: false })?.isFile()) {
    // The browser recognises the kind of a bitmap by its content, so "png" is good for all.
    const type = file.endsWith('.svg') ? 'image/svg+xml' : 'image/png';
    content = `<image width="256" height="256" href="data:${type};base64,${readFileSync(file, 'base64')}"/>`;
  }
  return `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256" viewBox="0 0 256 256">${content}</svg>`;
}

export function lookOf({ name, title, icon, ground }: Pick<HostSettings, 'name' | 'title' | 'icon' | 'ground'>): Look {
  const isColour = /^#[\da-f]{6}$/i.test(ground ?? '');
  const look = { name: title || name, icon: iconOf(icon), ground: isColour ? ground! : '#ffffff' };
  const kept = JSON.stringify([look, manifest]);
  return { ...look, stamp: createHash('sha256').update(kept).digest('hex') };
}

const page = (ground: string): string =>
  '<!doctype html><html><head><meta charset="utf-8"><link rel="manifest" href="/.well-known/manifest.webmanifest">' +
  `<title></title><style>html{background:${ground}}html,body{margin:0;height:100%;overflow:hidden}</style></head>` +
  '<body><script src="/shell.js"></script></body></html>';

export interface ShellServer {
  port: number;
  close(): void;
}

export function serveShell(look: Look): Promise<ShellServer> {
  // The browser updates an app only to a higher version.
  const version = `1.${Math.floor(Date.now() / 1000)}.0`;
  const files: Record<string, [type: string, body: string]> = {
    '/': ['text/html; charset=utf-8', page(look.ground)],
    '/shell.js': ['text/javascript; charset=utf-8', readFileSync(scriptFile('shell'), 'utf8')],
    '/icon.svg': ['image/svg+xml', look.icon],
    '/.well-known/manifest.webmanifest': [
      'application/manifest+json',
      JSON.stringify({
        ...manifest,
        name: look.name,
        background_color: look.ground,
        theme_color: look.ground,
        version,
      }),
    ],
  };
  for (const [name, script] of Object.entries(hiddenScripts)) {
    files[`/${name}`] = [
      'text/html; charset=utf-8',
      `<!doctype html><title></title><script src="/${name}.js"></script>`,
    ];
    files[`/${name}.js`] = ['text/javascript; charset=utf-8', script];
  }
  const server: Server = createServer((request, response) => {
    const file = files[request.url ?? ''];
    if (!file) return response.writeHead(404).end();
    return response.writeHead(200, { 'content-type': file[0], 'cache-control': 'no-store' }).end(file[1]);
  });
  limitConnections(server);
  server.unref();
  return new Promise((done, fail) => {
    server.once('error', fail);
    server.listen(0, '127.0.0.1', () => {
      done({ port: (server.address() as AddressInfo).port, close: () => server.close() });
    });
  });
}
