// The older build as a plain script. It fills `HybridSdkCommon`, and makes its requests with the page's global `axios`.
import { olderBuild } from './builds';
import type { HttpClient } from './types';

const page = window as unknown as { axios: HttpClient; HybridSdkCommon: object };

page.HybridSdkCommon = olderBuild((config) => page.axios(config));
