/*
 * Runs the request hook of SessionBase against changing cloud rules. The hook is taken from a spy
 * on `onRequest`, so the whole chain of steps decides.
 */
import { expect, it, vi } from 'vitest';
import { host, type PageRequest, type RequestDecision } from '@/shell';
import { writeRules } from '../cloudRules/ruleList';
import { SessionBase } from './sessionBase';

type Hook = (request: PageRequest) => Promise<RequestDecision> | RequestDecision;

it('new rules also hold for addresses that the last ones have led to', async () => {
  const onRequest = vi.spyOn(host.session, 'onRequest');
  new SessionBase().initIntercept();
  const hook: Hook = onRequest.mock.lastCall![0];
  const ask = (url: string): Promise<RequestDecision> | RequestDecision =>
    hook({ id: '1', url, type: 'xhr', referrer: '', method: 'GET', headers: {}, frameId: null, page: null });
  const lead = (domain: string): void => writeRules([{ cfg: [{ domain, patterns: ['/a/'] }] }]);
  const at = (domain: string): string => `https://${domain}/a/1?na__krv_source__=pcstudent`;

  lead('one.test');
  expect(await ask('https://www.korvani.test/a/1')).toEqual({ redirect: at('one.test') });
  // The last redirect put this address into `hasReplaces`, so it stays, and only the source header
  // is added.
  expect(await ask(at('one.test'))).toHaveProperty('headers');
  lead('two.test');
  // The changed rule text has emptied `hasReplaces`. Otherwise the address would still count as
  // moved and stay on one.test.
  expect(await ask(at('one.test'))).toEqual({ redirect: at('two.test') });
});
