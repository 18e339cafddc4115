import { hosts } from '../names';
import { application } from './application';

/** The widgets of playback pages by themselves, on the host whose services they ask. */
export const widgets = application({
  folder: 'dist/school/pages/widgets',
  host: hosts.www,
  base: '/widgets/',
  pages: { '': 'index.html' },
});
