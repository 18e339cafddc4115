import { classTest } from '../classTest';
import { articles } from './articles';
import { configuration } from './configuration';
import { coursePages } from './coursePages';
import { coursePreview } from './coursePreview';
import { crashes } from './crashes';
import { home } from './home';
import { keptLessons } from './keptLessons';
import { courseMaterials } from './materials';
import { packages } from './packages';
import { pages } from './pages';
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
import { tracking } from './tracking';
import { upgrade } from './upgrade';
import { uploads } from './uploads';
import { userInfo } from './userInfo';

/** The routes of all services. The first one that matches a request answers it. */
export const services: readonly Route[] = [
  ...home,
  ...articles,
  ...classTest,
  ...configuration,
  ...courseMaterials,
  ...coursePages,
  ...coursePreview,
  ...crashes,
  ...keptLessons,
  ...packages,
  ...pages,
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
  ...tracking,
  ...upgrade,
  ...uploads,
  ...userInfo,
];
