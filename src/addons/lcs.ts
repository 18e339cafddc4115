import { isMac } from '@/utils/platform';
import { LCSClient } from './natives';

/** The native client of the long connection; macOS has none. */
export default isMac ? (): void => {} : LCSClient;
