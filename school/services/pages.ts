import { hosts } from '../names';
import { application } from './application';

export const pages = [
  // Class rooms, on the teaching site.
  ...application({
    folder: 'dist/school/pages/room',
    host: hosts.course,
    base: '/classroom/',
    pages: { room: 'index.html', view: 'view.html' },
  }),
  // The pages that show single widgets of playback pages, on the host whose services these widgets use.
  ...application({
    folder: 'dist/school/pages/widgets',
    host: hosts.www,
    base: '/widgets/',
    pages: { '': 'index.html' },
  }),
];
