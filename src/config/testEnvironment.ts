import { markTestEnvironment } from '@/utils/urlMarks';
import { runtimeConfig } from './runtimeConfig';

/** Puts the marker of the test environment on an address when the client runs in it, else takes it off. */
export const _isTips_ = (url: string): string => markTestEnvironment(url, runtimeConfig.tips);
