import { expect, test, vi } from 'vitest';
import { lessons } from '@school/class/lesson';
import { announcement, archivePath, modulePackage, packageArchive } from '@school/services/modulePackages';
import { startClient } from '@test/support/client';
import { wineLacks } from '@test/support/clientSystem';
import { schoolOfFile } from '@test/support/home';
import { inspect } from '@test/support/inspector';
import { Person } from '@test/support/person';
import { patience, Pupil } from '../room/classes';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();

// The process that downloads packages of pages makes connections of its own.
const page = modulePackage('room', { 'index.html': '<p>text</p>' });
const val = JSON.stringify({ pcvelkinora: { talvik: { open: true } } });
school.answer('/sarrow/object/get', { body: { errNo: 0, data: { val } } });
school.answer('/talvik/modules', announcement([page]));
school.answer(archivePath(page), { body: packageArchive(page) });

test.skipIf(wineLacks('a variable that names the authorities of the system'))(
  'a class is whole behind a filter that opens secure connections, if the system trusts its authority',
  async () => {
    const { runtime, env } = await inspect(school);
    const client = await startClient({ school, env, runtime: { ...runtime, talvikAppId: 'pcvelkinora' } });
    const pupil = await Pupil.at(school, client);
    await pupil.enter({ enter: pupil.roomUrl({ pace: 100, lessonId: lessons.live }, '/classroom/class/') });
    const { views } = await pupil.inRoom(lessons.live);
    const room = new Person(client, views.find(({ url }) => url.includes('/mix-room-live/room'))!.pageId, patience);
    // The chat comes through the long connection, and the slide from a package that the client has downloaded.
    await room.sees('先读分母，再读分子');
    const slides = await client.waitFor(
      async () => (await pupil.rooms())[0].views.find(({ url }) => url.includes('/110_')),
      patience,
    );
    await new Person(client, slides.pageId, patience).sees('四分之三');
    expect(await school.waitFor(archivePath(page), patience)).toMatchObject({ method: 'GET' });
  },
);
