import { write } from '../../render/pageConsole';

const kinds = 'mp3 mp4 BMP cpk gif ogg png sb3 svg ttf txt wav webp woff JPG json'.split(' ');

let reads = 0;

async function read(path: string, options?: object): Promise<string> {
  const timer = `getFileContent${++reads}`;
  /* eslint-disable no-console -- the console's own timers are what a developer reads here */
  console.time(timer);
  const answer = (await window.ZI2Dodeve!.invokeMethod!.fileReader(path, options)) as { content?: string } | undefined;
  console.timeEnd(timer);
  /* eslint-enable no-console */
  write(path, answer?.content?.length);
  return answer?.content ?? '';
}

/** Times the reading of the developer's sample files: `test.mp3` and so on, `1M.txt`, `5M.txt` and `10M.txt`. */
export default async function fileReader(folder = 'D:/samples'): Promise<void> {
  for (const kind of kinds) await read(`${folder}/test.${kind}`);
  await read(`${folder}/test.png`, { encoding: 'base64' });
  for (const size of [1, 5, 10]) await read(`${folder}/${size}M.txt`);
  write(JSON.parse(await read(`${folder}/test.json`)));
}
