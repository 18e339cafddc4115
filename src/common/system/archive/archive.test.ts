import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { md5Of, pack, unpack, type ArchiveKind, type Limits } from '.';
import { extendedTarEntryOf, tarEntryOf, tarOf, type TestEntry, unmarkedZipOf, zipOf } from '@test/support/archives';

// The first archive waits for its thread, which is bundled first.
vi.setConfig({ testTimeout: 20_000 });

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'archives-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

type Files = Record<string, string | Buffer>;

const inFolder = (name: string): string => join(folder, name);

function write(files: Files): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(inFolder(name)), { recursive: true });
    writeFileSync(inFolder(name), content);
  }
}

/** Every file below a folder with its content; folders end with a slash. */
function read(name = ''): Record<string, string> {
  const entries = readdirSync(inFolder(name), { recursive: true, withFileTypes: true });
  return Object.fromEntries(
    entries.map((entry) => {
      const path = join(entry.parentPath, entry.name);
      const key = path.slice(inFolder(name).length).replace(/^\//, '');
      return entry.isDirectory() ? [`${key}/`, ''] : [key, readFileSync(path, 'latin1')];
    }),
  );
}

test.each<ArchiveKind>(['zip', 'tar', 'tgz'])('%s: a folder comes back as it was', async (kind) => {
  const text = 'course ware '.repeat(100_000);
  write({ 'in/课件/a.txt': 'a', 'in/课件/none': '', 'in/large.bin': randomBytes(1_200_000), 'in/large.txt': text });
  mkdirSync(inFolder('in/empty'));
  // More small files than wait in memory at once.
  for (let index = 0; index < 100; index++) write({ [`in/many/${index}`]: String(index) });
  symlinkSync('/etc', inFolder('in/link'));
  await pack(inFolder('in'), inFolder('packed'), { kind });
  await unpack(inFolder('packed'), inFolder('out'), { kind });
  rmSync(inFolder('in/link'));
  expect(read('out/in')).toEqual(read('in'));
  expect(readdirSync(folder).sort()).toEqual(['in', 'out', 'packed']);
});

test('a gzip archive holds one file', async () => {
  write({ 'notes.txt': 'notes' });
  await pack(inFolder('notes.txt'), inFolder('notes.txt.gzip'), { kind: 'gzip' });
  await unpack(inFolder('notes.txt.gzip'), inFolder('out'), { kind: 'gzip' });
  expect(read('out')).toEqual({ 'notes.txt': 'notes' });
});

// The last letter's second byte is that of a backslash.
const chinese = '课件/第一课乗.txt';
const inGbk = Buffer.from('bfcebcfe2fb5dad2bbbfce815c2e747874', 'hex');

test.each([
  ['UTF-8', Buffer.from(chinese)],
  ['GBK', inGbk],
])('a zip need not say that its names are %s', async (_, name) => {
  write({ 'a.zip': await unmarkedZipOf(name, 'a') });
  await unpack(inFolder('a.zip'), inFolder('out'), { kind: 'zip' });
  expect(read('out')).toEqual({ '课件/': '', [chinese]: 'a' });
});

/** A small archive that another program has made. */
const madeBy = (program: string): Buffer => readFileSync(join('test/support/zips', `${program}.zip`));

/** Some programs always claim to run on DOS. */
async function asOnDos(made: Promise<Buffer>): Promise<Buffer> {
  const archive = await made;
  archive[archive.lastIndexOf('PK\x01\x02', undefined, 'latin1') + 5] = 0;
  return archive;
}

const picture = '图片/小猫.png';
const ofJava = [picture, '第一课.html', '乐♬.txt'];

test.each<[string, Buffer | Promise<Buffer>, string[]]>([
  // In GBK, the first name can also be read as UTF-8. The last one is also there in UTF-8, since GBK lacks a letter.
  ['of Java in GBK', madeBy('java'), ofJava],
  ['of Java in GBK, with nothing but a name that could be UTF-8', madeBy('java-picture'), [picture]],
  ['of Info-ZIP on Linux, with nothing but names that could be GBK', madeBy('info-zip'), [picture]],
  ['that claims DOS, with a name that cannot be GBK', asOnDos(unmarkedZipOf('第一课.txt', 'a')), ['第一课.txt']],
  ['with zeros behind its end', Buffer.concat([madeBy('java'), Buffer.alloc(70_000)]), ofJava],
  ['with a line end behind its end', Buffer.concat([madeBy('java'), Buffer.from('\r\n')]), ofJava],
])('a zip %s has its own names', async (_, archive, names) => {
  write({ 'a.zip': await archive });
  await unpack(inFolder('a.zip'), inFolder('out'), { kind: 'zip' });
  const files = Object.entries(read('out')).filter(([name]) => !name.endsWith('/'));
  expect(Object.fromEntries(files)).toEqual(Object.fromEntries(names.map((name) => [name, 'a'])));
});

test.each<[string, ArchiveKind, (tar: Buffer) => Buffer]>([
  ['a tar', 'tar', (tar) => tar],
  ['a packed tar', 'tgz', gzipSync],
  ['a packed tar that is called a plain one', 'tar', gzipSync],
])('names in %s are UTF-8 or GBK, however long', async (_, kind, packed) => {
  const folders = { header: 'h', prefix: 'p', long: 'l'.repeat(90), pax: 'x'.repeat(90) };
  // Its end puts the next name across the end of a chunk.
  const large = 'x'.repeat(1024 ** 2 - 1100);
  const entries = [tarEntryOf(Buffer.from('大'), large, 'header')];
  const files: Record<string, string> = { 大: large };
  for (const place of ['long', 'pax', 'prefix', 'header'] as const) {
    entries.push(tarEntryOf(Buffer.concat([Buffer.from(`${folders[place]}/`), inGbk]), place, place));
    files[`${folders[place]}/${chinese}`] = place;
  }
  write({ archive: packed(Buffer.concat([...entries, Buffer.alloc(1024)])) });
  await unpack(inFolder('archive'), inFolder('out'), { kind });
  const found = read('out');
  expect(Object.keys(files).filter((name) => found[name] !== files[name])).toEqual([]);
});

test('a name in an extended header is whole wherever it lies among the other records', async () => {
  // Attributes of files may hold any bytes. Three lengths in a row put a letter across the end of a block.
  const entries = [470, 471, 472].map((length) => {
    const records = { 'SCHILY.xattr.a': '\0'.repeat(length), path: `课件第一课/${length}` };
    return extendedTarEntryOf(records, 'a');
  });
  entries.push(extendedTarEntryOf({ path: inGbk }, 'b'));
  write({ 'a.tar': Buffer.concat([...entries, Buffer.alloc(1024)]) });
  await unpack(inFolder('a.tar'), inFolder('out'), { kind: 'tar' });
  expect(read('out/课件第一课')).toEqual({ 470: 'a', 471: 'a', 472: 'a' });
  expect(read('out')[chinese]).toBe('b');
});

const pkg = [
  { name: 'pkg/a', content: 'new' },
  { name: 'pkg/pkg/b', content: 'new' },
];

test.each<[string, TestEntry[], Files, Record<string, string>]>([
  ['into a new folder', pkg, {}, { a: 'new', 'pkg/': '', 'pkg/b': 'new' }],
  [
    'over older files, of which the others stay',
    pkg,
    { 'out/a': 'old', 'out/0': 'old', 'out/pkg/c': 'old' },
    { 0: 'old', a: 'new', 'pkg/': '', 'pkg/b': 'new', 'pkg/c': 'old' },
  ],
  [
    'only when there is one folder around everything',
    [...pkg, { name: 'c', content: 'new' }],
    {},
    { 'pkg/': '', 'pkg/a': 'new', 'pkg/pkg/': '', 'pkg/pkg/b': 'new', c: 'new' },
  ],
  [
    'beside what macOS adds',
    [...pkg, { name: '__MACOSX/pkg/._a', content: 'icon' }],
    {},
    { a: 'new', 'pkg/': '', 'pkg/b': 'new' },
  ],
  ['not a lone file', [{ name: 'a', content: 'new' }], {}, { a: 'new' }],
])('the top folder is lifted %s', async (_, entries, before, after) => {
  write({ ...before, 'a.zip': await zipOf(entries) });
  await unpack(inFolder('a.zip'), inFolder('out'), { kind: 'zip', lift: true });
  expect(read('out')).toEqual(after);
  expect(readdirSync(folder).sort()).toEqual(['a.zip', 'out']);
});

test('what is unpacked takes the place of a link, not of what the link leads to', async () => {
  write({ 'elsewhere/a': 'old', 'out/b': 'old', 'a.zip': await zipOf([{ name: 'inner/a', content: 'new' }]) });
  symlinkSync(inFolder('elsewhere'), inFolder('out/inner'));
  await unpack(inFolder('a.zip'), inFolder('out'), { kind: 'zip' });
  expect(read()).toMatchObject({ 'elsewhere/a': 'old', 'out/inner/a': 'new' });
});

const good = { name: 'good', content: 'new' };
const outside = /leads out of its folder|absolute path|relative path/;
const zeros = Buffer.alloc(120 * 1024 ** 2);
const long = { name: 'long', content: 'x'.repeat(5000) };

/** The archive's last file says that it has another size. */
async function withSize(size: number): Promise<Buffer> {
  const archive = await zipOf([long]);
  archive.writeUInt32LE(size, archive.lastIndexOf('PK\x01\x02', undefined, 'latin1') + 24);
  return archive;
}

async function withChangedByte(): Promise<Buffer> {
  const archive = await zipOf([good]);
  archive[archive.indexOf('good') + 'good'.length + 1] ^= 1;
  return archive;
}

type Harm = [
  what: string,
  kind: ArchiveKind,
  make: () => Buffer | Promise<Buffer>,
  error: RegExp,
  limits?: Partial<Limits>,
];

test.each<Harm>([
  ['a zip that climbs', 'zip', () => zipOf([good, { name: '../evil' }]), outside],
  ['a zip that climbs from inside', 'zip', () => zipOf([good, { name: 'a/../../evil' }]), outside],
  ['a zip that climbs the Windows way', 'zip', () => zipOf([good, { name: 'a\\..\\..\\evil' }]), outside],
  ['a zip with an absolute name', 'zip', () => zipOf([good, { name: inFolder('evil') }]), outside],
  ['a zip that climbs in GBK', 'zip', () => unmarkedZipOf(Buffer.concat([Buffer.from('../'), inGbk]), ''), outside],
  ['a zip with a drive', 'zip', () => zipOf([good, { name: 'c:\\evil' }]), outside],
  ['a zip with a link', 'zip', () => zipOf([{ name: 'a', link: '..' }, { name: 'a/evil' }]), /link/],
  ['a tar that climbs', 'tar', () => tarOf([good, { name: '../evil' }]), outside],
  ['a tar that climbs the Windows way', 'tar', () => tarOf([good, { name: 'a\\..\\..\\evil' }]), outside],
  ['a tar with an absolute name', 'tar', () => tarOf([good, { name: inFolder('evil') }]), outside],
  ['a tar with a link', 'tar', () => tarOf([{ name: 'a', link: '..' }, { name: 'a/evil' }]), /link/],
  ['a tar with a hard link', 'tar', () => tarOf([{ name: 'a', link: inFolder('out/old'), type: 'Link' }]), /link/],
  ['a tar with a pipe', 'tar', () => tarOf([{ name: 'a', type: 'FIFO' }]), /device/],
  ['a packed tar that climbs', 'tgz', () => gzipSync(tarOf([good, { name: '../evil' }])), outside],
  ['too many files', 'zip', () => zipOf([good, long]), /too many/, { entries: 1 }],
  ['too large a result', 'tar', () => tarOf([good, long]), /too large/, { bytes: 5000 }],
  ['a bomb', 'gzip', () => gzipSync(zeros), /too large/],
  ['a zip that hides its size', 'zip', () => withSize(5), /larger/],
  ['a changed byte', 'zip', withChangedByte, /damaged|invalid/],
  ['a cut-off zip', 'zip', async () => (await zipOf([good])).subarray(0, -30), /zip/],
  ['a cut-off tar', 'tar', () => tarOf([long]).subarray(0, 3000), /Truncated/],
])('%s writes nothing and is an error', async (_, kind, make, error, limits) => {
  write({ 'out/old': 'old', archive: await make() });
  const before = read();
  await expect(unpack(inFolder('archive'), inFolder('out'), { kind, limits })).rejects.toThrow(error);
  expect(read()).toEqual(before);
});

test('an archive that cannot be packed leaves the earlier one', async () => {
  write({ 'a.zip': 'earlier' });
  await expect(pack(inFolder('missing'), inFolder('a.zip'), { kind: 'zip' })).rejects.toThrow('ENOENT');
  expect(read()).toEqual({ 'a.zip': 'earlier' });
});

test('archives for the same folder do not disturb each other, nor does what an ended client left', async () => {
  mkdirSync(inFolder('out.temp-99999999-1'));
  const archives = await Promise.all(
    Array.from({ length: 8 }, (_, index) => zipOf([good, { name: `d/${index}`, content: 'new' }])),
  );
  archives.forEach((archive, index) => write({ [`${index}.zip`]: archive }));
  await Promise.all(archives.map((_, index) => unpack(inFolder(`${index}.zip`), inFolder('out'), { kind: 'zip' })));
  expect(Object.keys(read('out'))).toHaveLength(2 + archives.length);
  expect(readdirSync(folder).filter((name) => name.includes('temp'))).toEqual([]);
});

test('a digest covers a file of several chunks to its last byte, and a missing file has none', async () => {
  const content = randomBytes(2_500_000);
  write({ 'a.zip': content });
  expect(await md5Of(inFolder('a.zip'))).toBe(createHash('md5').update(content).digest('hex'));
  await expect(md5Of(inFolder('missing'))).rejects.toThrow('ENOENT');
});
