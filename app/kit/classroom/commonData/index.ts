import { isEnterPage, isTestDomain } from '../environment';
import { pageApi } from '../pageApi';
import { CommonDataFallback } from './fallback';
import { createCommonDataProxy, MEMO_WHITELIST } from './proxy';

export { CommonDataStorage, StorageKey } from './storage';

// The enter page keeps no values: what it reads before it writes the new lesson's data may be the last lesson's.
const { proxy, countSort } = createCommonDataProxy(
  pageApi.CommonData ?? CommonDataFallback,
  isEnterPage() ? [] : MEMO_WHITELIST,
);

/** The lesson's data. Many getters keep their first truthy value for the page's life. */
export const CommonData = proxy;

if (isTestDomain()) Object.assign(window, { _CommonDataCountSort: countSort });
