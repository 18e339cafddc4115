import { markTestEnvironment } from '@/utils/urlMarks';
import { runtimeConfig } from './runtimeConfig';

/** Adds the marker of the test environment to an address if the client runs in it, and otherwise removes it. */
export const _isTips_ = (url: string): string => markTestEnvironment(url, runtimeConfig.tips);
