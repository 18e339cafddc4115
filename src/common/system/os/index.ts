import { SystemInfo } from './systemInfo';

export { SystemInfo };
export const systemInfo = new SystemInfo();
