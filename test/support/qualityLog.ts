// Reads the quality log of the long connection from what the school has received.
import { text } from 'node:stream/consumers';
import { fromBuffer, type Entry } from 'yauzl';
import type { SchoolRequest } from '@school/answers';
import { formParts } from '@school/services/form';

export const isQualityUpload = ({ path }: SchoolRequest): boolean => path === '/dusk-lantern/v2/scs';

export async function qualityRecords(upload: SchoolRequest): Promise<Record<string, unknown>[]> {
  const archive = formParts(upload).find(({ name }) => name === 'upload');
  if (!archive) throw new Error('the form holds no archive');
  const lines = await new Promise<string>((done, fail) => {
    fromBuffer(archive.content, (error, zip) => {
      if (error) return fail(error);
      zip.once('entry', (entry: Entry) => {
        if (entry.fileName !== 'data.json') return fail(new Error(`the archive holds ${entry.fileName}`));
        zip.openReadStream(entry, (fault, stream) => (fault ? fail(fault) : done(text(stream))));
      });
    });
  });
  return lines.split(/\r?\n/).flatMap((line) => (line ? [JSON.parse(line) as Record<string, unknown>] : []));
}
