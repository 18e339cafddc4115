// What every part of the page needs. The log is set up here, because the lesson is read while the scripts load.
import { addBeforeHook, installKcef, _kcef } from '@kit/classroom/kcef';
import { installLogger } from '@kit/classroom/log';
import { type PageApi, pageApi as api } from '@kit/classroom/pageApi';

/** Partial, because the client gives the page no API if there is no stored lesson. */
export const pageApi: Partial<PageApi> = api;

installKcef({ logPrefix: '' });
installLogger({
  repository: 'local',
  modules: ['pages', 'request', 'signal', 'follow', 'container', 'media', 'player', 'system', 'commonData'],
  level: 2,
  timeShow: true,
});

const EXIT = 'exitClassRoom';

/** The only way out of the room: runs the hooks, then the client closes the window. */
export const exitClassRoom = (): void => _kcef.invokeMethod(EXIT);

/** Returns a function that removes the hook. */
export const beforeExit = (hook: () => void, { first = false } = {}): (() => void) => addBeforeHook(EXIT, hook, first);
