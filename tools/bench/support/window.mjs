// A window of the client's host in the measurement's own process, where bare frames can be made beside its views.
import { symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { root } from '../../setup.mjs';

async function load(bench, exports) {
  const school = await bench.school();
  const { argv, env } = process;
  // The client's modules read their runtime file when they are loaded.
  const runtimeFile = await school.runtimeFile(bench.folder, { schoolHosts: ['*.test'] });
  process.argv = [...argv.slice(0, 2), '--runtime', runtimeFile, '--data', bench.folder];
  // In this mode the modules' folders lie beside the modules, and are deleted with the measurement.
  process.env = { ...env, KRV_CONFIG_MODE: 'core' };
  try {
    const parts = await bench.parts(`
      export { BrowserHost } from './src/shell/host';
      ${exports}
      export { CODE_SRC_PATH } from './src/config/layout';
      export { studentAppConfig } from './src/config/studentAppConfig';
    `);
    // The views look for their bootstrap scripts beside the modules.
    await symlink(join(root, 'dist/client/src/hybrid'), join(parts.CODE_SRC_PATH, 'hybrid'), 'junction');
    return parts;
  } finally {
    Object.assign(process, { argv, env });
  }
}

/** Also returns what `exports` names. Web addresses for which `answer` returns nothing show a page with a few words. */
export async function openWindow(bench, exports, answer = () => undefined) {
  const parts = await load(bench, exports);
  const { BrowserHost, studentAppConfig } = parts;
  studentAppConfig._bootstrap();
  const host = new BrowserHost();
  host.app.on('window-all-closed', () => {});
  await host.prepare({ name: 'bench', headless: true, dataDir: join(bench.folder, 'host') });
  bench.closers.push(() => host.closeBrowser());
  const headers = { 'content-type': 'text/html' };
  host.session.onRequest(({ url }) =>
    host.session.isLocal(url)
      ? undefined
      : { respond: { status: 200, headers, body: '<!doctype html>A view.', ...answer(new URL(url)) } },
  );
  await host.start();
  const window = host.windows.create();
  await window.page.load('https://room.test/');
  const session = await window.shellSession();
  const inWindow = (expression) =>
    host.pipe.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }, session);
  return { ...parts, host, window, inWindow };
}
