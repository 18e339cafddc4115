// Lessons and packages for the tests of downloads.
import { createCipheriv, randomUUID } from 'node:crypto';
import type { School } from '@school/server';
import { type PackageFiles, packagePath, type PackageRecord, publish } from '@school/services/packages';

/** A package that no cache holds yet, because the content of its file "own" is new. */
export const newPackage = (sourceType: number, files: PackageFiles = {}, tid?: number): Promise<PackageRecord> =>
  publish(sourceType, { ...files, own: randomUUID() }, tid);

/** What a room page sends for a lesson. */
export const lectureConfig = (id: number | string, entry: object) => ({
  curResourceId: id,
  resource: [{ resourceId: id, ...entry }],
});

/** The first word of each host that was asked for a package, in order. */
export const askedFor = (school: School, record: PackageRecord): string[] =>
  school.requests.filter(({ path }) => path === packagePath(record)).map(({ host }) => host.split('.')[0]);

/** Keeps the school from sending a package until the returned function is called. */
export function holdBack(school: School, record: PackageRecord): () => void {
  let release = (): void => {};
  const released = new Promise<undefined>((done) => (release = () => done(undefined)));
  school.answer(packagePath(record), () => released);
  return release;
}

/** A file of an AI package as the school makes it. */
export function enciphered(text: string): Buffer {
  const cipher = createCipheriv('des-ede3-ecb', 'QeptRvo\0'.repeat(3), null);
  return Buffer.concat([cipher.update(text), cipher.final()]);
}
