// This process outlives the client and deletes the browser's caches. Its arguments are the application-data folder and
// the client's name.
import { join } from 'node:path';
import { finished } from 'node:stream/promises';
import { givenPath } from '@/common/system/file/guard';
import { sleep } from '@/utils/timer';
import { clearCaches } from './caches';

const [appData, appName] = [process.argv[2], process.argv[3]].map(givenPath);

// The input ends with the client, which may need more than three seconds to end on a busy machine.
await Promise.allSettled([sleep(3000), finished(process.stdin.resume())]);
clearCaches(join(appData, appName));
