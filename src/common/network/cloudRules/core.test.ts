import { expect, it } from 'vitest';
import { checkHost, replaceDomain, DoubleCloudCore, doubleCloudCore } from './core';
import { type RuleEntry, type RuleGroup, writeRules } from './ruleList';

const coreOf = (rules: unknown) => new DoubleCloudCore(() => JSON.stringify(rules));

const groups: RuleGroup[] = [
  { cfg: [{ domain: 'in.test:8443', patterns: ['/liveui/room/'] }] },
  {},
  { cfg: [{ domain: ' s.test ', patterns: ['/liveui/', '/s/'], name: 'stream' }] },
  { cfg: [{ domain: 'late.test', patterns: ['/liveui/', '/late'] }] },
];

it.each([
  ['https://a.test/liveui/x?q=1#top', 'https://s.test/liveui/x?q=1#top'],
  ['http://a.test:81/liveui/room/1', 'http://in.test:8443/liveui/room/1'],
  ['https://a.test/late-one', 'https://late.test/late-one'],
  // Two slashes at the beginning count as one.
  ['https://a.test//liveui/x', 'https://s.test/liveui/x'],
  ['https://s/s/s', 'https://s.test/s/s'],
  ['https://a.test/x/liveui/', undefined],
  ['https://a.test/x?u=https://a.test/liveui/', undefined],
  ['https://a.test', undefined],
  ['file:///liveui/x', undefined],
  ['liveui', undefined],
  ['', undefined],
])('leads %s to %s', (url, target) => {
  expect(coreOf(groups)._replaceRules(url)).toBe(target);
});

it('names the first rule with exactly this pattern', () => {
  expect(coreOf(groups)._matchHost('/liveui/')).toEqual({
    domain: ' s.test ',
    patterns: ['/liveui/', '/s/'],
    name: 'stream',
  });
  expect(coreOf(groups)._matchHost('/live')).toEqual({});
  expect(new DoubleCloudCore(() => undefined)._matchHost('/live')).toEqual({});
});

it('follows the rules as they change, and a damaged group stops only what lies behind it', () => {
  let rules: unknown = groups;
  const core = new DoubleCloudCore(() => JSON.stringify(rules));
  expect(core._replaceRules('https://a.test/late')).toBe('https://late.test/late');
  rules = [groups[2], null, groups[3]];
  expect(core._replaceRules('https://a.test/late')).toBeUndefined();
  expect(core._replaceRules('https://a.test/s/')).toBe('https://s.test/s/');
});

/** The rules in words: of all groups and entries in their order, the first with a pattern that begins the path. */
function walk(rules: RuleGroup[], url: string): string | undefined {
  const address = checkHost(url)!;
  const part = address.split('//')[1];
  const path = part.slice(part.indexOf('/'));
  for (const { cfg = [] } of rules) {
    for (const { patterns, domain } of cfg) {
      if (patterns.some((pattern) => path.startsWith(pattern))) return replaceDomain(address, domain);
    }
  }
  return undefined;
}

it('answers like a plain walk through the rules, without its cost', () => {
  const seed = Date.now() % 2 ** 32;
  let state = seed;
  const random = (below: number) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
  const list = <Value>(length: number, make: () => Value) => Array.from({ length }, make);
  // Few letters, so that patterns begin one another and paths meet them.
  const path = () => `/${list(random(9), () => 'ab/'[random(3)]).join('')}`;
  const entry = (): RuleEntry => ({ domain: `${random(1000)}.test`, patterns: list(random(4), path) });
  const randomRules = (entries: number): RuleGroup[] => list(3, () => ({ cfg: list(random(entries), entry) }));

  for (let round = 0; round < 300; round++) {
    const rules = randomRules(round % 3 ? 8 : 60);
    const core = coreOf(rules);
    for (const url of list(30, () => `https://host.test${path()}${['', '?c=//a', '#b'][random(3)]}`)) {
      expect(core._replaceRules(url), `seed ${seed}, ${url}`).toBe(walk(rules, url));
    }
  }

  writeRules([{ cfg: list(20_000, () => ({ domain: 'x.test', patterns: [`/${random(1e9)}/`] })) }]);
  doubleCloudCore._replaceRules('https://host.test/');
  const times = list(10, () => {
    const start = performance.now();
    for (let index = 0; index < 1000; index++) doubleCloudCore._replaceRules(`https://host.test/no/rule/${index}`);
    return performance.now() - start;
  });
  // The best of them: the machine may have other things to do.
  expect(Math.min(...times)).toBeLessThan(100);
});
