import { expect, test } from 'vitest';
import { type FrameAnswer, keepInFrame, withClient } from './contentPolicy';

const own = 'https://*.invalid';
const meter = 'https://client.invalid/static/mediaDevices/vumeter.js';

test.each([
  "frame-ancestors 'none'; upgrade-insecure-requests; sandbox allow-scripts allow-same-origin",
  "style-src 'self'; font-src 'self'; frame-src 'none'; object-src 'none'",
  // These two belong to documents that may not speak to the client.
  "default-src 'none'; sandbox",
  "default-src 'self', SANDBOX allow-scripts",
])('%s stays as it is', (policy) => {
  expect(withClient(policy)).toBe(policy);
});

test.each([
  ["img-src 'self'", `img-src 'self' ${own}`],
  ["Connect-Src 'NONE'; media-src", `connect-src ${own}; media-src ${own} blob:`],
  // Only the first rule of a name counts.
  ["img-src 'self'; img-src *", `img-src 'self' ${own}`],
  [
    "default-src 'self'; img-src data:",
    `default-src 'self'; img-src data: ${own}; connect-src 'self' ${own}; media-src 'self' ${own} blob:; script-src-elem 'self' ${meter}`,
  ],
  // Programs in the page's text stay forbidden or allowed as they were, and so do all other scripts.
  [
    "script-src 'nonce-Ab1' 'strict-dynamic' 'unsafe-eval'",
    `script-src 'nonce-Ab1' 'strict-dynamic' 'unsafe-eval'; script-src-elem 'nonce-Ab1' 'strict-dynamic' 'unsafe-eval' ${meter}`,
  ],
  ["script-src *; script-src-elem 'self'", `script-src *; script-src-elem 'self' ${meter}`],
  // One header can hold several policies, and the page must obey each of them.
  ["img-src 'self',frame-src 'none',img-src a.test", `img-src 'self' ${own},frame-src 'none',img-src a.test ${own}`],
])('%s lets the client in', (policy, widened) => {
  expect(withClient(policy)).toBe(widened);
});

test.each([
  ['text/html; charset="gbk"', 'in a sandbox'],
  ['text/html;charset=utf-8, text/html', 'in a sandbox'],
  ['image/png charset=utf-8', 'in a sandbox'],
  ['application/pdf, text/html; charset=gbk', 'in a sandbox'],
  ['Application/PDF;charset=UTF-8', 'set apart'],
  ['application/pdf ;x=1', 'set apart'],
  ['text/pdf', 'set apart'],
  ['text/html, application/pdf;a="x, text/html"', 'set apart'],
  ['application/pdf, foo, */*', 'set apart'],
  // The browser looks into these, and can find a PDF or a page.
  ['', 'both'],
  ['*/*', 'both'],
  ['text/html, application/unknown', 'both'],
  ['text/html, x(/pdf', 'both'],
])('a stranger’s document of the type "%s" is %s', (type, what) => {
  const headers = new Headers({ 'document-isolation-policy': 'isolate-and-require-corp', refresh: '0;url=data:,' });
  if (type) headers.set('content-type', type);
  const answer: Partial<FrameAnswer> = { response: { headers }, setResponseHeaders: () => {} };
  keepInFrame(answer as FrameAnswer, 'stranger');
  expect(headers.get('content-type') ?? '').toBe(type);
  const isApart = what !== 'in a sandbox';
  expect(headers.get('document-isolation-policy')).toBe(isApart ? 'isolate-and-credentialless' : null);
  expect(headers.has('refresh')).toBe(!isApart);
  const policy = headers.get('content-security-policy') ?? '';
  expect(policy).toMatch(what === 'set apart' ? /^$/ : /^sandbox /);
  expect(policy.includes('allow-same-origin')).toBe(what === 'in a sandbox');
});
