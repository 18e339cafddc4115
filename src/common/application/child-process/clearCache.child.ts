// Outlives the client and deletes its caches. Its arguments are the application-data folder and the client's name.
import { join } from 'node:path';
import { finished } from 'node:stream/promises';
import { givenPath } from '@/common/system/file/guard';
import { sleep } from '@/utils/timer';
import { clearCaches } from './caches';

const [appData, appName] = [process.argv[2], process.argv[3]].map(givenPath);

// On a busy machine the client may need longer than that to end.
await Promise.allSettled([sleep(3000), finished(process.stdin.resume())]);
clearCaches(join(appData, appName));
