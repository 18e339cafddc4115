import { isMac } from '@/utils/platform';
import { LCSClient } from './natives';

/** The native client of the long connection. On macOS there is none. */
export default isMac ? (): void => {} : LCSClient;
