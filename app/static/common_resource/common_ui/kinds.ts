// What shows each kind of overlay. A kind that is not here closes its view at once.
import type { Components, Notices } from './root/types';

/** Each is loaded when it is first asked for. `root/options.ts` tells what it gets. */
export const components: Components = {};

/** Dialogs and toasts stand outside the root, at the end of the page. */
export const notices: Notices = {};
