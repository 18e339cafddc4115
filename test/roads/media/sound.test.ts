/*
 * Runs the sound functions of a room page and of a page beside it in one client, whose `pactl` is
 * a small shell script. The setup puts that script first in PATH, opens the room and lets the
 * school serve one audio clip. Each test then sends code into a page through `run` and compares
 * what comes back. The tests share the client, so the order matters in places: the volume test
 * needs the script's `mute` file to be absent at first, and the clip tests empty the page's
 * `elements` before they count players.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { School } from '@school/server';
import { clientPath, wineLacks } from '@test/support/clientSystem';
import { testFolder } from '@test/support/tracks';
import { startTrialSchool } from '@test/support/trial/school';
import { openRoom, type Room } from '../room/openRoom';
import { hiddenView, playerPage, policy } from './playerPage';

/** A sound service that knows the first of the browser's test microphones. */
const soundService = `#!/bin/sh
cd "$(dirname "$0")"
case "$*" in
  'list sources') printf 'Source #1\\n\\tState: IDLE\\n\\tName: usb.mic\\n\\tDescription: Fake Audio Input 1\\n' ;;
  get-sink-mute*) cat mute ;;
  get-sink-volume*) echo 'Volume: front-left: 27525 /  42% / -22.61 dB' ;;
  '-- set-default-source usb.mic') ;;
  *) echo 'No such entity' >&2; exit 1 ;;
esac
`;

// On a busy machine, it takes long to start a client and enter a room.
vi.setConfig({ hookTimeout: 120_000 });

/**
 * Shared by all tests. The folder in `programs` stays in use after the start, since the script
 * runs there and reads the `mute` file that a test writes.
 */
let school: School;
let room: Room;
let programs: string;
let homePage: number;
beforeAll(async () => {
  school = await startTrialSchool();
  programs = await testFolder();
  await writeFile(join(programs, 'pactl'), soundService, { mode: 0o755 });
  // A process takes its environment when it is started, so the changed PATH has to be in place
  // before the room is opened and can be undone right after it.
  vi.stubEnv('PATH', `${programs}:${process.env.PATH}`);
  room = await openRoom(school, playerPage, { policy });
  vi.unstubAllEnvs();
  homePage = (await room.client.do('open', { url: school.url('course', '/room') }, 60_000)).pageId;
  const body = await readFile('app/static/assets/test.mp3');
  school.answer('/clip.mp3', {
    body,
    headers: { 'content-type': 'audio/mpeg', 'accept-ranges': 'bytes' },
  });
});
afterAll(() => school.close());

/**
 * The code becomes the body of an async function: it may use `await`, and has to `return` whatever
 * the test wants to see.
 */
const run = (code: string, page = room.page): Promise<unknown> => room.client.run(page, `(async () => { ${code} })()`);

const lacksSound = wineLacks('a sound service');

test.skipIf(lacksSound)(
  'devices are listed from the start of the service to its release, with ids that the system accepts',
  async () => {
    // The code to run is appended directly, so this text has to end with its semicolon.
    const devices = 'const devices = KCefClient.MediaDevices;';
    const lists = 'return Promise.all([devices.getMicList(), devices.getSpkList(), devices.getCameraList()])';
    const ask = (code: string): Promise<unknown> => run(devices + code, homePage);
    const none = [{}, {}, []];
    const ofBrowser: unknown = expect.stringMatching(/^[\da-f]{64}$/);
    expect(await ask(lists)).toEqual(none);
    // Two starts at the same time both have to succeed; the second may not fail because the first
    // is still under way.
    expect(await ask('return Promise.all([devices.initSDK(), devices.initSDK()])')).toEqual([true, true]);
    // The script describes one source, 'Fake Audio Input 1', so that microphone gets the system's
    // name `usb.mic` as its id. The second microphone has no entry there, and the speakers have
    // none either, so they keep the browser's ids of 64 hexadecimal digits.
    expect(await ask(lists)).toEqual([
      { 'Fake Audio Input 1': { id: 'usb.mic' }, 'Fake Audio Input 2': { id: ofBrowser } },
      { 'Fake Audio Output 1': { id: ofBrowser }, 'Fake Audio Output 2': { id: ofBrowser } },
      [{ deviceName: 'fake_device_0', deviceId: ofBrowser }],
    ]);
    expect(await ask(`return devices.setDefaultMic({ deviceId: 'usb.mic' })`)).toBe('success');
    // The script has no case for choosing a speaker and ends with code 1. Its error text comes
    // back as the result, whereas a call without an id is rejected.
    expect(await ask(`return devices.setDefaultSpk({ deviceId: 'gone' })`)).toContain('No such entity');
    await expect(ask('return devices.setDefaultSpk({})')).rejects.toThrow('wrong arguments');
    // The release comes while the start is still running. A start that finishes after it may not
    // bring the lists back.
    expect(await ask(`const start = devices.initSDK(); devices.releaseSDK(); await start; ${lists}`)).toEqual(none);
  },
);

test.skipIf(lacksSound)('the volume is the system’s, 0 when muted, and a failure when it cannot be read', async () => {
  const volume = (): Promise<unknown> => run('return ZI2Dodeve.MediaDevices.getVolume()');
  // No `mute` file exists yet, so the script's `cat` fails. This has to stay ahead of the first
  // write below.
  await expect(volume()).rejects.toThrow();
  await writeFile(join(programs, 'mute'), 'Mute: no');
  expect(await volume()).toBe(42);
  await writeFile(join(programs, 'mute'), 'Mute: yes');
  // The script still reports 42% here, so the 0 can come only from the mute state.
  expect(await volume()).toBe(0);
});

test('the level meter reports the sound of the microphone', async () => {
  // Readings of 0 are passed over, because `done` is called only for a volume above 0; the check
  // below adds the upper limit of 100. The module has to be loaded before a node named 'vumeter'
  // can be created. Stopping the tracks and closing the context gives the microphone back.
  const post = await run(`
    const stream = await navigator.mediaDevices.getUserMedia({ audio: { noiseSuppression: false } });
    const context = new AudioContext();
    await context.audioWorklet.addModule(ZI2Dodeve.MediaDevices.getProcessorFile());
    const meter = new AudioWorkletNode(context, 'vumeter');
    context.createMediaStreamSource(stream).connect(meter).connect(context.destination);
    const post = await new Promise((done) => (meter.port.onmessage = ({ data }) => data.volume > 0 && done(data)));
    for (const track of stream.getTracks()) track.stop();
    await context.close();
    return post;`);
  expect(post).toEqual({ eventType: 'volume', volume: expect.toSatisfy((level: number) => level <= 100) as number });
});

test('a clip begins at its position, is controlled by its id, and reports its end', async () => {
  const url = school.url('static', '/clip.mp3');
  // The callback of `startAudio` is used twice, with 200 at the start and with 202 at the end, so
  // `ended` is prepared before anything else is done with the clip. The metadata is awaited
  // because an element has no duration before. A new speed may not wake a paused clip, hence the
  // pair of `true` and 4.
  const answers = await run(`
    const api = ZI2Dodeve.invokeMethod;
    const answers = [];
    const note = (answer) => answers.push(answer);
    const clip = { srcName: '${url}', audioId: 'bell' };
    await api.pauseAudio(clip, note);
    const ended = new Promise((done) =>
      api.startAudio({ ...clip, position: 1.2 }, (answer) => (note(answer), answer.code === 202 && done())));
    const [element] = elements;
    await new Promise((done) => element.addEventListener('loadedmetadata', done));
    await api.pauseAudio(clip);
    await api.seekAudio({ ...clip, position: 0 });
    await api.getAudioCurPosition(clip, note);
    await api.getAudioDuration(clip, ({ data }) => note(data.duration === Math.floor(element.duration)));
    await api.speedAudio({ ...clip, speed: 4 });
    note([element.paused, element.playbackRate]);
    await api.resumeAudio(clip);
    await ended;
    await api.closeAudio(clip, note);
    return answers;`);
  // The answers differ in how they name the clip: the one at the end carries no id, and
  // `closeAudio` uses `playerId`. It gives 404 because a clip that has ended is no longer known.
  const about = { url, data: {} };
  expect(answers).toEqual([
    { ...about, code: 404, name: 'pauseAudio', audioId: 'bell' },
    { ...about, code: 200, name: 'startAudio', audioId: 'bell' },
    { url, code: 200, name: 'getAudioCurPosition', audioId: 'bell', data: { total: 1 } },
    true,
    [true, 4],
    { ...about, code: 202, name: 'startAudio' },
    { ...about, code: 404, name: 'closeAudio', playerId: 'bell' },
  ]);
});

test('the end of a replaced clip does not affect the next one; closing an unknown id stops all', async () => {
  // Without an `audioId`, the address serves as the id, so the second start replaces the first
  // clip. The first still runs to its end, sooner at speed 8, while the two looping clips keep
  // playing.
  const result = await run(`
    const api = ZI2Dodeve.invokeMethod;
    const srcName = '${school.url('static', '/clip.mp3')}';
    elements.clear();
    const codes = [];
    const ended = new Promise((done) => api.startAudio({ srcName }, ({ code }) => code === 202 && done()));
    await api.speedAudio({ audioId: srcName, speed: 8 });
    await api.startAudio({ srcName, loop: 1 }, ({ code }) => codes.push(code));
    await api.startAudio({ srcName, audioId: 'other', loop: 1 });
    await ended;
    const paused = () => [...elements].map((element) => element.paused);
    const before = paused();
    await api.closeAudio({ audioId: 'unknown' }, ({ code }) => codes.push(code));
    return [codes, before, paused()];`);
  // Players are listed in the order of their creation: the ended one, its replacement and 'other'.
  // Closing the unknown id answers 200 and pauses the two that were still playing.
  expect(result).toEqual([
    [200, 200],
    [true, false, false],
    [true, true, true],
  ]);
});

test('a clip can lie on the page’s host or this machine, and keeps its speed in a hidden page', async () => {
  for (const page of [await hiddenView(room), room.page]) {
    for (const srcName of ['/clip.mp3', clientPath(resolve('dist/client/static/assets/test.mp3'))]) {
      const clip = JSON.stringify({ srcName, audioId: 'bell', speed: 4 });
      // Neither call is awaited, so the speed is set while the clip may still be loading. It is
      // read after the end, which shows that loading did not reset it.
      const speed = await run(
        `elements.clear();
        await new Promise((done) => {
          ZI2Dodeve.invokeMethod.startAudio(${clip}, ({ code }) => code === 202 && done());
          ZI2Dodeve.invokeMethod.speedAudio(${clip});
        });
        return [...elements][0].playbackRate;`,
        page,
      );
      expect(speed).toBe(4);
    }
  }
});
