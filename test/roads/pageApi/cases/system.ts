import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { shell, wineLacks, writing } from '@test/support/clientSystem';
import { folder } from './surroundings';
import type { Case, Cases } from './types';

const text = expect.any(String) as string;
const testSound = 'https://client.invalid/static/assets/test.mp3';

/** A command that writes a file, and the check that it has run. */
const writes = (name: string): { line: string; shows: Case['shows'] } => {
  const path = join(folder, name);
  const shows = () => expect.poll(() => readFileSync(path, 'utf8').trim()).toBe(name);
  return { line: writing(name, path), shows };
};
const spawned = writes('spawned');
const executed = writes('executed');
const run = writes('run');
const script = join(folder, 'script');
writeFileSync(script, `#!/bin/sh\n${run.line}\n`, { mode: 0o755 });

export const systemCases = {
  'GetAppDataTemDirectory ': [
    {
      hears: [
        'RetGetAppDataTemDirectory',
        { name: 'RetGetAppDataTemDirectory', path: expect.stringMatching(/[/\\]appData$/) as string },
      ],
    },
  ],
  GetAppDataTempDirectory: [
    { hears: ['RetAppDataTempDirectory', { path: expect.stringMatching(/DivoDadeviv[/\\]Temp/) as string }] },
  ],
  GetTestAudioFile: [
    {
      args: [''],
      hears: ['RetTestAudioFile', { file: testSound }],
      async shows({ client, page }) {
        const sound = `new Promise((done, fail) => {
          const sound = new Audio('${testSound}');
          sound.onloadedmetadata = () => done(sound.duration);
          sound.onerror = () => fail(new Error(sound.error.message));
        })`;
        expect(await client.run(page, sound)).toBeGreaterThan(3);
      },
    },
  ],
  HttpRequest: [
    {
      args: [JSON.stringify({ url: 'https://api.korvani.test/ask', params: { a: 1 }, additional: { id: 7 } })],
      given: ({ school }) => school.answer('/ask', ({ body }) => ({ body: { got: `${body}` } })),
      hears: [
        'RetHttpRequest',
        {
          errNo: 0,
          errMsg: '',
          httpErrorCode: 200,
          httpErrorMsg: '',
          httpContent: '{"got":"a=1"}',
          name: 'RetHttpRequest',
          additional: { id: 7 },
        },
      ],
    },
  ],
  pingCheck: [
    {
      isLeftOut: wineLacks('a ping that stays on this machine'),
      hears: ['RetPingCheck', { host: 'www.korvani.test', time: 0, lost: 0, success: true }],
    },
  ],
  ApmSwitchMatch: [
    { hears: ['ReApmSwitchMatch', { name: 'plqApmSwitchEle', match: 1, val: expect.any(Object) as object }] },
  ],
  upLoadHealthLog: [{ args: [{ cpu: 5, uid: 7 }], shows: ({ school }) => school.waitFor(/logType=plq_detect/) }],
  upLoadPerformanceLog: [{ logs: 'upLoadPerformanceLog' }],
  SetTargetOrigin: [{ logs: /SetTargetOrigin.*https:\/\/course\.korvani\.test\// }],
  getOSVersion: [{ hears: ['RetOSVersion', { name: 'RetOSVersion', versionCode: text, versionName: text }] }],
  GetAppInfo: [
    {
      hears: [
        'RetGetAppInfo',
        expect.objectContaining({
          appName: 'korvani',
          na__krv_source__: 'winkorvani',
          fromid: expect.any(Number) as number,
        }),
      ],
    },
  ],
  isPC: [{ hears: ['ReisPC', true] }],
  PCTrySpawn: [
    { args: [{ ...shell, args: [...shell.args, spawned.line] }], hears: ['RePCTrySpawn', true], shows: spawned.shows },
    { name: 'no such program', args: ['no-such-program'], hears: ['RePCTrySpawn', true] },
  ],
  PCTryExec: [{ args: [executed.line], hears: ['RePCTryExec', true], shows: executed.shows }],
  PCTryExecFile: [
    {
      isLeftOut: wineLacks('a program that leaves a trace by itself'),
      args: [script],
      hears: ['RePCTryExecFile', true],
      shows: run.shows,
    },
  ],
} satisfies Cases;
