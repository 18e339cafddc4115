// Who may import whom. A file may import from its own line and from the lines above it. Pages and their bootstrap
// scripts are browser code: from `src` they may import only the page API's contract and the enumerations.
import { existsSync } from 'node:fs';
import { isBuiltin } from 'node:module';
import path from 'node:path';
import { aliases, sharedFolders } from './applications.mjs';

const lines = [
  ['src/shell'],
  ['src/utils', 'src/enum', 'src/interface'],
  ['src/config', 'src/logger', 'src/data', 'src/apis', 'src/addons'],
  ['src/common', 'src/service', 'src/debug'],
  ['src/lifecycle', 'src/host', 'src/business', 'src/bridge'],
  ['src/hybrid'],
  ['src/index', 'src/app'],
];

const { kit, sdks, contract, enumerations } = sharedFolders;
const ofClient = [contract, enumerations];

/** Exceptions, each with its reason: [importing folder or file, imported folder or file]. */
const exceptions = [
  // Bootstrap scripts are put together from page code.
  ['src/hybrid/preloadEntry', 'src/hybrid/render'],
  ['src/hybrid/preloadEntry', 'src/hybrid/testPreolad'],
  // Probes write to the console as the page objects do.
  ['src/hybrid/dev', 'src/hybrid/render/pageConsole'],
  // The same code masks secrets in every log line, in pages too.
  ['app/kit/classroom', 'src/logger/redact'],
  ['app/kit/widgets/base', 'src/logger/redactText'],
  // Pages read the common data of a lesson through this code, too. A test checks that it can be bundled for browsers.
  ['src/hybrid/render', 'src/data/commonData/localCommonData'],
  // Players pass over the damaged segments of a stream in the way in which the client mends kept lessons.
  ['src/hybrid/render', 'src/utils/segments'],
];

const isIn = (file, folder) => file === folder || file.startsWith(`${folder}/`) || file.startsWith(`${folder}.`);

/** The line that a file belongs to. If several folders match, the longest decides. */
function lineOf(file) {
  let best = { line: -1, length: 0 };
  lines.forEach((folders, line) => {
    for (const folder of folders)
      if (isIn(file, folder) && folder.length > best.length) best = { line, length: folder.length };
  });
  return best.line;
}

/** The outermost folder around the file that holds an application. */
function applicationOf(file) {
  const names = file.split('/');
  const folders = names.slice(2, -1).map((_, index) => names.slice(0, index + 3).join('/'));
  return folders.find((folder) => existsSync(new URL(`../${folder}/main.ts`, import.meta.url)));
}

/** The folders that a file of browser code may import from, its own first. Undefined for code that runs on Node.js. */
function seenByPage(file) {
  const alone = ['src/hybrid/preloadEntry', 'src/hybrid/render', 'src/hybrid/dev', sdks].find((folder) =>
    isIn(file, folder),
  );
  if (alone) return [alone, ...ofClient];
  if (!isIn(file, 'app') && !isIn(file, 'school/pages')) return undefined;
  const own = applicationOf(file) ?? (isIn(file, 'app') ? path.posix.dirname(file) : undefined);
  return own && [...new Set([own, kit, sdks, ...ofClient])];
}

function complaint(from, to) {
  if (exceptions.some(([a, b]) => isIn(from, a) && isIn(to, b))) return null;
  if (isIn(to, 'school') && !isIn(from, 'school')) return 'the client never imports the demo school';
  const seen = seenByPage(from);
  if (seen) return seen.some((folder) => isIn(to, folder)) ? null : `this browser code sees only ${seen.join(', ')}`;
  if (isIn(to, 'app') || isIn(to, 'test')) return 'pages and the tools of tests are no part of a main process';
  if (isIn(from, 'school')) return isIn(to, 'school') || isIn(to, 'src/enum') ? null : 'the demo school stands alone';
  const [importer, imported] = [lineOf(from), lineOf(to)];
  if (importer < 0 || imported < 0) return null;
  if (importer === 0 && imported !== 0) return 'the web-view host imports nothing of the client';
  return imported > importer ? `${lines[importer].join(', ')} may not import from ${lines[imported].join(', ')}` : null;
}

export const layers = {
  meta: { type: 'problem', schema: [], messages: { wrong: 'Import against the layers: {{why}}.' } },
  create(context) {
    const root = context.cwd;
    const from = path.relative(root, context.filename).split(path.sep).join('/');
    if (from.startsWith('test/') || from.endsWith('.test.ts')) return {};
    const check = (node) => {
      const name = node.source?.value;
      if (typeof name !== 'string') return;
      // The bundler would only warn of this import, and the page would fail when it runs.
      if (isBuiltin(name) && seenByPage(from)) {
        return context.report({ node, messageId: 'wrong', data: { why: 'browser code has no Node.js' } });
      }
      const [first, ...rest] = name.split('/');
      let to;
      if (name.startsWith('.')) to = path.relative(root, path.resolve(path.dirname(context.filename), name));
      else if (Object.hasOwn(aliases, first)) to = path.join(aliases[first], ...rest);
      else return;
      const why = complaint(from, to.split(path.sep).join('/'));
      if (why) context.report({ node, messageId: 'wrong', data: { why } });
    };
    return {
      ImportDeclaration: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
      ImportExpression: check,
    };
  },
};
