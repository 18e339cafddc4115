/*
 * Lists calls with which a page stores data, takes and saves pictures, and deletes, uploads or
 * opens files, each with its expected effect. In a case, `args` are what the page passes, `given`
 * prepares the client or the page, `hears` is the event that must come back, and `shows` checks
 * what has happened elsewhere, such as in the store, on the disk or at the school. The cases share
 * one temporary folder and the client's store, so their order matters: reading a note works only
 * after the case that writes it.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { formParts } from '@school/services/form';
import { clientPath } from '@test/support/clientSystem';
import { folder, hearsNothing } from './surroundings';
import type { Case, Cases, Surroundings } from './types';

/**
 * The method takes one argument, a JSON text. Without `data` the key is left out:
 * `record('readfile', 'notes')` gives {"type":"readfile","name":"notes"}.
 */
const record = (type: string, name: string, data?: unknown) => [JSON.stringify({ type, name, data })];
/**
 * Plain text is enough where bytes are only passed on, and it is easy to recognise in an upload.
 */
const picture = Buffer.from('a picture');
const pictureAddress = `data:image/png;base64,${picture.toString('base64')}`;

/**
 * The outer call runs when the table is built, the inner one when the case is checked. The whole
 * value is compared, so a key that should have been replaced makes the check fail.
 */
const stored =
  (key: string, value: unknown) =>
  async ({ client }: Surroundings) =>
    expect(await client.do('store', { get: key })).toEqual(value);

/**
 * Sets the starting value, so that a case does not depend on what the one before it left: {a: 1}
 * becomes {a: 1, b: 2} by merging and {b: 2} by covering.
 */
const withShared = (value: unknown) => (around: Surroundings) =>
  around.client.do('store', { set: { SHARED_DATA_CACHE: value } });

/**
 * Writes the file as soon as it is called. Calls inside `args` therefore run while the table is
 * being built, before any case. `noFolder` is a file on purpose, so that no folder can be made at
 * its path.
 */
const file = (name: string): string => {
  const path = join(folder, name);
  writeFileSync(path, picture);
  return path;
};

/** The folder's name as pages get it. */
const slashed = clientPath(folder).replaceAll('\\', '/');

/** The folder for the pupil's pictures. The other files lie beside it. */
const pictures = join(folder, 'pictures');
// Must exist before the table below, which already writes files into it while it is built.
mkdirSync(pictures);
/**
 * Tells the client which folder holds the pupil's pictures. Later cases without this step, such as
 * those with `none.jpg`, use the setting that is left in the store.
 */
const inPictures = ({ client }: Surroundings) =>
  client.do('store', { set: { screenShot: clientPath(`${pictures}/`) } });

const uploaded = { strResponse: expect.stringContaining('"errNo":0') as string };

/** Checks that the school has got the file with these fields. */
const got = (path: string, fields: Record<string, string>) => async (around: Surroundings) => {
  const parts = formParts(await around.school.waitFor({ path }));
  // Turns each part's content into text and looks only at the named fields, so the form may hold
  // more. The names must match exactly as they are written in the cases, `filemame` included.
  expect(Object.fromEntries(parts.map(({ name, content }) => [name, `${content}`]))).toMatchObject(fields);
};

/** A file whose name begins like an address. */
const notes = clientPath(join(folder, 'http-notes.txt'));

/**
 * Builds a case for both `Explorer` and `OpenUrl`. The same file counts as a `path` for one and a
 * `folder` for the other, so `what` is compared together with the value.
 */
const opens = (what: string, value: string): Case => ({
  name: what,
  args: [value],
  shows: ({ client }) => expect.poll(() => client.asked()).toContainEqual({ what, value }),
});

/**
 * `satisfies` checks the cases but keeps the exact keys in the type. `cases.ts` needs these keys
 * to notice a method without a case.
 */
export const dataCases = {
  FeStorageLocalData: [
    {
      name: 'write',
      args: record('writefile', 'notes', [1]),
      hears: ['PC_WriteFileCB', { callbackString: 'success' }],
      shows: stored('notes', { type: 'writefile', name: 'notes', data: [1] }),
    },
    { name: 'read', args: record('readfile', 'notes'), hears: ['PC_ReadFileCB', { notes: [1] }] },
    { name: 'delete', args: record('deletefile', 'notes'), hears: ['PC_DeleteFileCB', { callbackString: 'success' }] },
    { name: 'read in vain', args: record('readfile', 'notes'), shows: hearsNothing },
    { name: 'a record of the client’s', args: record('deletefile', 'GRAY_CONFIG'), shows: hearsNothing },
    { name: 'a name that means an object’s kind', args: record('writefile', '__proto__'), shows: hearsNothing },
  ],
  CacheSharedData: [
    {
      name: 'merge',
      args: [{ data: { b: 2 } }],
      given: withShared({ a: 1 }),
      hears: ['ReCacheSharedData', true],
      shows: stored('SHARED_DATA_CACHE', { a: 1, b: 2 }),
    },
    {
      name: 'cover',
      args: [{ data: { b: 2 }, config: { cover: true } }],
      given: withShared({ a: 1 }),
      hears: ['ReCacheSharedData', true],
      shows: stored('SHARED_DATA_CACHE', { b: 2 }),
    },
    { name: 'nothing to keep', args: [null], hears: ['ReCacheSharedData', false] },
  ],
  QuerySharedData: [{ given: withShared({ c: 3 }), hears: ['ReQuerySharedData', { c: 3 }] }],
  ScreenShot: [
    {
      args: [`${clientPath(folder)}\\a.b\\pic(1).jpg`, 0, -5, 100, 50],
      hears: [
        'RetScreenShot',
        {
          isScreenShotSuccess: 0,
          // Every JPEG file begins with this.
          data: expect.stringMatching(/^\/9j\//) as string,
          screenShotPath: `${slashed}/ab/pic(1).jpg`,
        },
      ],
      // The page asked for a folder `a.b`, but the file lies in `ab`: the dot is dropped from the
      // folder's name, and the reply names the changed path.
      shows: () => expect(existsSync(`${folder}/ab/pic(1).jpg`)).toBe(true),
    },
    {
      name: 'off the corner',
      args: [clientPath(join(folder, 'part.jpg')), 350, 200, 450, 250],
      hears: ['RetScreenShot', expect.objectContaining({ isScreenShotSuccess: 0 })],
      // Draws a black block exactly where the screenshot is taken. The numbers of the call are
      // left, top, right and bottom: 450 - 350 is 100 wide and 250 - 200 is 50 high.
      given: ({ client, page }) =>
        client.run(
          page,
          `document.body.innerHTML =
            '<p style="position:fixed;margin:0;left:350px;top:200px;width:100px;height:50px;background:#000"></p>'`,
        ),
      shows: async ({ client, page }) => {
        // JPEG keeps the exact place of light and dark, but not of colours.
        const blackOnes = `(async () => {
          const answer = await fetch('data:image/jpeg;base64,' + heard[0][1].data);
          const picture = await createImageBitmap(await answer.blob());
          const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d');
          context.drawImage(picture, 0, 0);
          const { width, height, data } = context.getImageData(0, 0, picture.width, picture.height);
          const isBlack = (at) => data.subarray(at, at + 3).every((part) => part < 9);
          return { width, height, black: data.filter((_, at) => at % 4 === 0 && isBlack(at)).length };
        })()`;
        // All 5000 pixels must be black. If the cut were off by a pixel, a row or column of the
        // page around the block would come in and lower the count.
        expect(await client.run(page, blackOnes)).toEqual({ width: 100, height: 50, black: 100 * 50 });
      },
    },
    {
      name: 'of nothing',
      args: [clientPath(join(folder, 'none.jpg')), 100, 50, 100, 50],
      hears: [
        'RetScreenShot',
        { isScreenShotSuccess: 1, data: null, screenShotPath: clientPath(join(folder, 'none.jpg')) },
      ],
    },
    {
      name: 'nowhere',
      args: [clientPath(join(file('noFolder'), 'pic.jpg')), 0, 0, 100, 50],
      hears: ['RetScreenShot', { isScreenShotSuccess: 1, data: null, screenShotPath: `${slashed}/noFolder/pic.jpg` }],
    },
  ],
  savePic: [
    {
      args: [pictureAddress, `${clientPath(folder)}\\saved.png`],
      hears: ['RetSavePic', { isSaveSuccess: 0, errMsg: '' }],
      // The file must hold the same bytes as the address, so the picture is not encoded again on
      // the way.
      shows: () => expect(readFileSync(join(folder, 'saved.png'))).toEqual(picture),
    },
    {
      name: 'no picture',
      args: ['hello', clientPath(join(folder, 'hello.png'))],
      hears: ['RetSavePic', { isSaveSuccess: 1, errMsg: 'No picture to save' }],
      shows: () => expect(existsSync(join(folder, 'hello.png'))).toBe(false),
    },
    {
      name: 'nowhere',
      args: [pictureAddress, clientPath(join(folder, 'missing/saved.png'))],
      hears: ['RetSavePic', { isSaveSuccess: 1, errMsg: expect.stringContaining('ENOENT') as string }],
    },
  ],
  DeletePic: [
    {
      args: [clientPath(file('pictures/old.jpg')).replaceAll('/', '\\')],
      given: inPictures,
      hears: ['RetDeletePic', { isDeleteSuccess: 0 }],
    },
    { name: 'none', args: [clientPath(join(pictures, 'none.jpg'))], shows: hearsNothing },
    {
      name: 'no picture of the pupil’s',
      args: [clientPath(join(pictures, '../other.jpg'))],
      // Lies beside the folder for pictures. `join` has already resolved the `..`, so the client
      // gets a plain path outside that folder.
      given: () => file('other.jpg'),
      shows: async (around) => {
        // Comes first because it waits for the reply to a later call. Looking at the file at once
        // could pass before the client has handled the deletion.
        await hearsNothing(around);
        expect(existsSync(join(folder, 'other.jpg'))).toBe(true);
      },
    },
  ],
  uploadPhotoToCDN: [
    {
      args: [pictureAddress],
      hears: ['RetUploadPhotoToCDN', uploaded],
      shows: got('/stuinclass/na/interact/uploadpic', { filemame: 'uploadPhotoToCDN.jpg', image: 'a picture' }),
    },
  ],
  StartUpload: [
    {
      args: [clientPath(file('pictures/marked.png'))],
      given: inPictures,
      hears: ['RetUpload', { name: 'RetUpload', ...uploaded }],
      shows: got('/elearning/student/upload', { image: 'a picture', act: 'picture' }),
    },
    { name: 'no file', args: [clientPath(join(pictures, 'none.jpg'))], hears: ['RetUpload', { name: 'RetUpload' }] },
    {
      name: 'no picture of the pupil’s',
      args: [clientPath(file('other.jpg'))],
      hears: ['RetUpload', { name: 'RetUpload' }],
    },
  ],
  UploadFile: [
    {
      args: [clientPath(file('answer.wav')), 'audio'],
      hears: ['RetUploadFile', uploaded],
      shows: got('/icourse/openoraltest/uploadfile', { fileType: 'audio', file: 'a picture' }),
    },
  ],
  Explorer: [opens('path', notes), opens('address', 'https://www.korvani.test/help')],
  OpenUrl: [
    { ...opens('folder', notes), hears: ['RetOpenUrl', { isOpenUrlSuccess: true }] },
    { ...opens('address', 'http://www.korvani.test/'), hears: ['RetOpenUrl', { isOpenUrlSuccess: true }] },
  ],
} satisfies Cases;
