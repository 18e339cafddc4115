import { expect, test } from 'vitest';
import { signalReader } from './logind';

const ofSession = (id: string, signal: string): string => `/org/freedesktop/login1/session/${id}: ${signal}`;
const says = (id: string, what: string): string => ofSession(id, `org.freedesktop.login1.Session.${what} ()`);
const notes = (id: string, isLocked: boolean): string =>
  ofSession(
    id,
    `org.freedesktop.DBus.Properties.PropertiesChanged ('org.freedesktop.login1.Session', {'LockedHint': <${isLocked}>}, @as [])`,
  );
const sleeps = (is: boolean): string =>
  `/org/freedesktop/login1: org.freedesktop.login1.Manager.PrepareForSleep (${is},)`;

const both = ['lock-screen', 'unlock-screen'];

test.each<[string, string | undefined, string[], string[]]>([
  ['announced and noted', '12', [says('_312', 'Lock'), notes('_312', true), says('_312', 'Unlock')], both],
  ['only noted', 'c2', [notes('c2', false), notes('c2', true), notes('c2', false)], both],
  ['somebody else’s lock', '1', [says('_312', 'Lock'), notes('_32', true)], []],
  ['without a session', undefined, [says('_31', 'Lock'), sleeps(true), sleeps(false)], ['suspend', 'resume']],
])('%s', (_name, session, lines, expected) => {
  const told: string[] = [];
  lines.forEach(signalReader(session, (event) => told.push(event)));
  expect(told).toEqual(expected);
});
