import { hosts } from '../names';
import { application } from './application';

/** Class rooms, on the teaching site. */
export const classroom = application({
  folder: 'dist/school/pages/room',
  host: hosts.course,
  base: '/classroom/',
  pages: { room: 'index.html', view: 'view.html' },
});
