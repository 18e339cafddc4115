/*
 * Creates the shared persistent store and writes its waiting changes at exit.
 */
import { localDataPath } from '@/logger/paths';
import { LocalData } from './persistentStore';

export { LocalData } from './persistentStore';

export const localData = new LocalData(localDataPath);
process.once('exit', () => localData._close());
