import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tryToMount, unmountAll } from '@test/support/smallDisk';
import { notOnWindows } from '@test/support/systems';
import { Claim, isClaimed } from './claim';

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'claim-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

/** Starts a client on a computer with this name and disk. */
async function start(folder: string, computer: string, disk: string) {
  const lost = vi.fn();
  const claim = new Claim(folder, computer, disk);
  await claim.take();
  claim.hold(lost);
  onTestFinished(() => claim.stop());
  return { claim, lost };
}

test('a client that runs elsewhere keeps the folder, and says so also to a computer with the same name', async () => {
  const folder = newFolder();
  const { claim, lost } = await start(folder, 'room-01', newFolder());
  const others = ['room-02', 'room-01'].map((name) => new Claim(folder, name, newFolder()).take());
  // Either can be told first.
  await Promise.all(
    others.map((other) => expect(other).rejects.toMatchObject({ computer: 'room-01', isTaken: false })),
  );
  expect(lost).not.toHaveBeenCalled();
  claim.drop();
  expect(isClaimed(folder)).toBe(false);
});

test('after a crash, the same computer gets the folder at once, and any other one after a question', async () => {
  const taken = Object.entries({
    'room-01, same disk': 'at once',
    'room-02, same disk': 'after a question',
    'room-02, other disk': 'after a question',
    'room-01, other disk': 'after a question',
  }).map(async ([computer, when]) => {
    const [folder, disk] = [newFolder(), newFolder()];
    (await start(folder, 'room-01', disk)).claim.stop();
    const begin = performance.now();
    await start(folder, computer.split(',')[0], computer.includes('same') ? disk : newFolder());
    expect(performance.now() - begin < 3000 ? 'at once' : 'after a question', computer).toBe(when);
  });
  await Promise.all(taken);
});

test('a client whose socket was deleted ends when the next one starts on the same computer', async () => {
  const [folder, disk] = [newFolder(), newFolder()];
  const { lost } = await start(folder, 'room-01', disk);
  expect((await start(folder, 'room-01', disk)).lost).not.toHaveBeenCalled();
  await expect.poll(() => lost.mock.calls).toHaveLength(1);
});

test('of computers that start at the same moment, one gets the folder', async () => {
  const old = [undefined, '', '0123456789abcdef room-00', 'damaged by a power cut: \0\0\0'].map(async (claim) => {
    const folder = newFolder();
    if (claim !== undefined) writeFileSync(join(folder, 'claim'), claim);
    const starts = await Promise.allSettled([...'abcd'].map((name) => start(folder, name, newFolder())));
    const begun = starts.flatMap((result) => (result.status === 'fulfilled' ? result.value : []));
    // Whoever begins copies the browser's files, so no other client may begin, not even for a moment.
    expect(begun).toHaveLength(1);
  });
  await Promise.all(old);
});

test('after a crash elsewhere, the browser’s files get copied, whatever happens on this computer until then', async () => {
  const [folder, disk] = [newFolder(), newFolder()];
  writeFileSync(join(folder, 'claim'), '0123456789abcdef room-00');
  const first = start(folder, 'room-01', disk);
  // The pupil sees nothing yet, and clicks again.
  await new Promise((done) => setTimeout(done, 500));
  const second = new Claim(folder, 'room-01', disk).take();
  expect(await Promise.race([first, second.then(() => 'overtaken')])).not.toBe('overtaken');
  await second;
  let { claim } = await first;
  // A crash, the end of the pupil's session, and a start that goes well.
  for (const end of ['stop', 'drop', 'endInheritance'] as const) {
    expect(claim.isInherited, `before "${end}"`).toBe(true);
    claim[end]();
    claim.stop();
    ({ claim } = await start(folder, 'room-01', disk));
  }
  expect(claim.isInherited).toBe(false);
});

test('a full disk on this computer does not hide that the browser’s files must be copied', async ({ skip }) => {
  const [folder, disk] = [newFolder(), newFolder()];
  const reason = tryToMount(disk, 'size=4k');
  onTestFinished(unmountAll);
  skip(reason !== '', reason);
  writeFileSync(join(disk, 'full'), 'x'.repeat(4096));
  writeFileSync(join(folder, 'claim'), '0123456789abcdef room-00');
  for (let time = 0; time < 2; time++) {
    const { claim } = await start(folder, 'room-01', disk);
    expect(claim.isInherited).toBe(true);
    claim.stop();
  }
});

test('an account that may not enter the folder for the proof can start, also after a crash, and leaves no claim', async () => {
  const folder = newFolder();
  // A file keeps everybody out, even the administrator.
  const closed = join(newFolder(), 'file');
  writeFileSync(closed, '');
  (await start(folder, 'room-01', closed)).claim.stop();
  const { claim } = await start(folder, 'room-01', closed);
  expect(claim.isInherited).toBe(true);
  claim.endInheritance();
  claim.drop();
  expect(isClaimed(folder)).toBe(false);
});

test('a client goes on whose drive was away for a moment', async () => {
  const folder = newFolder();
  const { lost } = await start(folder, 'room-01', newFolder());
  renameSync(folder, `${folder}.away`);
  await new Promise((done) => setTimeout(done, 1500));
  // The client's log makes the folder that it misses.
  mkdirSync(folder);
  await new Promise((done) => setTimeout(done, 1500));
  rmSync(folder, { recursive: true });
  renameSync(`${folder}.away`, folder);
  expect(lost).not.toHaveBeenCalled();
});

test('a client goes on whose drive comes back just while it looks for it', async () => {
  const folder = newFolder();
  const { claim, lost } = await start(folder, 'room-01', newFolder());
  const away = `${folder}.away`;
  renameSync(folder, away);
  const findFolder = (): number => {
    if (existsSync(away)) renameSync(away, folder);
    return statSync(folder).ino;
  };
  Object.assign(claim, { findFolder });
  await expect.poll(() => existsSync(folder)).toBe(true);
  expect(lost).not.toHaveBeenCalled();
});

test('a client ends before it writes anything if the disk with the real data folder has come after its start', async () => {
  const folder = newFolder();
  const { claim, lost } = await start(folder, 'room-01', newFolder());
  claim.check();
  renameSync(folder, `${folder}.hidden`);
  onTestFinished(() => rmSync(`${folder}.hidden`, { recursive: true }));
  // Each client that was ever started has made this folder.
  mkdirSync(join(folder, 'instance'), { recursive: true });
  expect(() => claim.check()).toThrow('Another data folder');
  expect(lost).toHaveBeenCalledOnce();
});

notOnWindows('what somebody else has put in the place of the claim harms no file, and holds up no start', async () => {
  const disk = newFolder();
  const diary = join(disk, 'diary');
  const prepared: ((claim: string) => void)[] = [
    (claim) => symlinkSync(diary, claim),
    (claim) => symlinkSync(join(disk, 'nowhere'), claim),
    (claim) => execFileSync('mkfifo', [claim]),
    (claim) => writeFileSync(claim, 'x/../diary room-01'),
  ];
  mkdirSync(join(disk, 'client-x'));
  await Promise.all(
    prepared.map(async (prepare) => {
      const folder = newFolder();
      writeFileSync(diary, 'dear diary');
      prepare(join(folder, 'claim'));
      await start(folder, 'room-01', disk);
      expect(readFileSync(join(folder, 'claim'), 'utf8')).toMatch(/^[\da-f]{16} room-01$/);
    }),
  );
  expect(readFileSync(diary, 'utf8')).toBe('dear diary');
});

test('a client whose folder was taken while the computer slept may write nothing more', async () => {
  const folder = newFolder();
  const { claim, lost } = await start(folder, 'room-01', newFolder());
  claim.check();
  writeFileSync(join(folder, 'claim'), 'fedcba9876543210 room-02');
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 3100);
  // The second call is that of a listener who wants to record the loss.
  for (let call = 0; call < 2; call++) expect(() => claim.check()).toThrow('was opened on the computer "room-02"');
  expect(lost).toHaveBeenCalledOnce();
  expect(readFileSync(join(folder, 'claim'), 'utf8')).toBe('fedcba9876543210 room-02');
});
