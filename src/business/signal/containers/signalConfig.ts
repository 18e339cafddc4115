/*
 * Loads a package's list of consumed signals from disk and turns each entry's number and type into
 * real numbers, whether the file holds them as text or not.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ContainerSignalType } from '@/enum/signal';
import { ContainerSignalManagerLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { SignalConfig } from './types';

const SIGNAL_CONFIG_FILE = 'container-signal.json';

/** Reads which signals a package consumes. If its file is missing or broken, it consumes none. */
export function readSignalConfig(rootPath: string): SignalConfig {
  const path = join(rootPath, SIGNAL_CONFIG_FILE);
  try {
    const file = JSON.parse(readFileSync(path, 'utf8')) as { signalNo?: Record<string, unknown>[] };
    // A `signo` of "12" becomes 12, and a missing one becomes NaN, which equals no signal number.
    // A `signalNo` that is no array throws here and ends in the catch like broken JSON.
    const signalNo = (file.signalNo ?? []).map((entry) => ({
      ...entry,
      signo: Number(entry.signo),
      type: Number(entry.type) as ContainerSignalType,
    }));
    return { ...file, signalNo };
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') log.error('the signal configuration does not exist', path);
    else log.error('the signal configuration could not be parsed', path, errorJson(error));
    return { signalNo: [] };
  }
}
