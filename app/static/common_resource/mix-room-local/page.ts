// What every part of the page stands on. The log is set up here, since the lesson is read while the scripts load.
import { addBeforeHook, installKcef, _kcef } from '@kit/classroom/kcef';
import { installLogger } from '@kit/classroom/log';
import { type PageApi, pageApi as api } from '@kit/classroom/pageApi';

/** Without a stored lesson the client gives the page none of it. */
export const pageApi: Partial<PageApi> = api;

installKcef({ logPrefix: '' });
installLogger({
  repository: 'local',
  modules: ['pages', 'request', 'signal', 'follow', 'container', 'media', 'player', 'system', 'commonData'],
  level: 2,
  timeShow: true,
});

const EXIT = 'exitClassRoom';

/** The one way out: the hooks run, then the client closes the window. */
export const exitClassRoom = (): void => _kcef.invokeMethod(EXIT);

/** Answers what takes the hook away again. */
export const beforeExit = (hook: () => void, { first = false } = {}): (() => void) => addBeforeHook(EXIT, hook, first);
