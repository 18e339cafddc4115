import { classTest } from '../classTest';
import { agreements } from './agreements';
import { articles } from './articles';
import { classroom } from './classroom';
import { cloudRules } from './cloudRules';
import { coursePages } from './coursePages';
import { coursePreview } from './coursePreview';
import { crashes } from './crashes';
import { elsewhere } from './elsewhere';
import { home } from './home';
import { keptLessons } from './keptLessons';
import { courseMaterials } from './materials';
import { objectConfig } from './objectConfig';
import { packages } from './packages';
import { pictures } from './pictures';
import { player } from './player';
import { program } from './program';
import { publicSites } from './publicSites';
import { recommendations } from './recommendations';
import { recordings } from './recordings';
import { records } from './records';
import { replay } from './replay';
import type { Route } from './route';
import { study } from './study';
import { support } from './support';
import { switches } from './switches';
import { tracking } from './tracking';
import { upgrade } from './upgrade';
import { uploads } from './uploads';
import { userInfo } from './userInfo';
import { widgets } from './widgets';

/** The routes of all services. The first one that matches a request answers it. */
export const services: readonly Route[] = [
  ...home,
  ...articles,
  ...classTest,
  ...classroom,
  ...elsewhere,
  ...agreements,
  ...cloudRules,
  ...courseMaterials,
  ...coursePages,
  ...coursePreview,
  ...crashes,
  ...keptLessons,
  ...objectConfig,
  ...packages,
  ...pictures,
  ...player,
  ...program,
  ...publicSites,
  ...recommendations,
  ...recordings,
  ...records,
  ...replay,
  ...study,
  ...support,
  ...switches,
  ...tracking,
  ...upgrade,
  ...uploads,
  ...userInfo,
  ...widgets,
];
