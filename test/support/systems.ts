// Tests of what only some systems have. Elsewhere they are skipped.
import { test } from 'vitest';
import { isMac, isWindows } from '@/utils/platform';

export const onLinux = test.runIf(process.platform === 'linux');
export const notOnMac = test.skipIf(isMac);
export const notOnWindows = test.skipIf(isWindows);
