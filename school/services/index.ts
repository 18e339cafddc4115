import { classroom } from './classroom';
import { cloudRules } from './cloudRules';
import { elsewhere } from './elsewhere';
import { home } from './home';
import { objectConfig } from './objectConfig';
import { packages } from './packages';
import { passport } from './passport';
import { publicSites } from './publicSites';
import { recordings } from './recordings';
import { records } from './records';
import type { Route } from './route';
import { switches } from './switches';
import { tracking } from './tracking';
import { uploads } from './uploads';

/** Every service's table; the first route that fits answers. */
export const services: readonly Route[] = [
  ...home,
  ...classroom,
  ...elsewhere,
  ...cloudRules,
  ...objectConfig,
  ...packages,
  ...passport,
  ...publicSites,
  ...recordings,
  ...records,
  ...switches,
  ...tracking,
  ...uploads,
];
