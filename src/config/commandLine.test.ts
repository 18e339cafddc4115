import { resolve } from 'node:path';
import { expect, it } from 'vitest';
import { parseCommandLine } from './commandLine';

it('takes its own options and keeps everything else in order', () => {
  const line = parseCommandLine([
    'korvani://enter?a=1',
    '--runtime',
    'r.json',
    '--headless',
    '--x',
    '--data',
    '/d',
    'y',
    '--',
    'korvani://enter?b=2',
    '--runtime',
  ]);
  expect(line).toEqual({
    runtime: resolve('r.json'),
    data: '/d',
    headless: true,
    control: false,
    rest: ['korvani://enter?a=1', '--x', 'y', 'korvani://enter?b=2', '--runtime'],
  });
});

it.each([[['--runtime']], [['--data', '--headless']]])('refuses an option without its path: %s', (args) => {
  expect(() => parseCommandLine(args)).toThrow(/^--\w+ needs a path$/);
});
