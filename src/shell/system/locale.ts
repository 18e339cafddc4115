import { execFile } from 'node:child_process';

const charmap = (): Promise<string> =>
  new Promise((done) => execFile('locale', ['charmap'], (_error, text) => done(text.trim())));

/**
 * Returns what to change in the browser's environment so that it can use all names of files. Without a locale for UTF-8,
 * it cannot open a profile whose path contains Chinese letters. The person's language stays the same.
 */
export async function localeForAllNames(): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== 'linux' || (await charmap()) === 'UTF-8') return {};
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  return { LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG };
}
