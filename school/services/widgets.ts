import { hosts } from '../names';
import { application } from './application';

/** The pages that show single widgets of playback pages, on the host whose services these widgets use. */
export const widgets = application({
  folder: 'dist/school/pages/widgets',
  host: hosts.www,
  base: '/widgets/',
  pages: { '': 'index.html' },
});
