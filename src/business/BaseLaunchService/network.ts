// Shows the offline page in the home window while the school cannot be reached, and returns when the school answers.
import { doubleCloud } from '@/common/network/cloudRules/store';
import { APP_CONFIG } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { host } from '@/shell';
import { sleep } from '@/utils/timer';
import { homeStorage } from './homeStorage';
import { pageList } from './pages';
import { type Distrust, hasSchoolAnswered } from './schoolInReach';
import { getMainWindow, isRoomOpen, mainWinLoadUrl, roomsClosed } from './window';

/** A shorter loss of the network is ignored, so that pupils keep their open page and half-written text. */
const GRACE_MS = 3000;
/** How often the client asks for the school while there is no news of the network. */
const ASK_EVERY_MS = 15_000;
/** The pauses between questions after a network has come. It may need time until names and routes work. */
const SETTLING_MS = [1000, 2000, 4000];

const isOffline = (): boolean => memoryData.get(MemoryKey.isOnline) === 'offline';

/** Identifies the latest loss of the network. Undefined when the network is back. */
let loss: symbol | undefined;
let isWaiting = false;
let question: Promise<void> | undefined;
/** How many times in a row the home page has failed to load. */
let failures = 0;

export const homePageFailed = (): void => void failures++;

/** Called when the school's page has loaded, whoever has opened it. */
export function homePageLoaded(): void {
  failures = 0;
  memoryData.set(MemoryKey.isOnline, 'online');
}

/**
 * Called when the network has gone. During a class this waits for the end of the class, because the browser does not
 * report the loss again when the pupil returns to the home page.
 */
export async function networkHasGone(): Promise<void> {
  if (loss) return;
  const mine = (loss = Symbol());
  await sleep(GRACE_MS);
  while (loss === mine && isRoomOpen()) await roomsClosed();
  const home = getMainWindow();
  if (loss === mine && home && !home.isDestroyed() && !isOffline()) {
    await homeStorage.save(home.page);
    // Meanwhile the network may have come back, or something else may have opened the offline page.
    if (loss === mine && !isOffline()) showOfflinePage();
  }
  if (loss === mine) loss = undefined;
}

/** Called when a network has come. It may not lead to the school, so the school is asked first. */
export async function networkIsBack(): Promise<void> {
  loss = undefined;
  if (!isOffline()) return void globalEventHub.emit(IAppGlobalEventEnum.APP_ONLINE);
  for (const pause of [0, ...SETTLING_MS]) {
    await sleep(pause);
    if (isOffline()) await goHomeIfAnswered();
    if (!isOffline()) return;
  }
}

/** If the school's certificate was refused, the page says why. */
export function showOfflinePage(distrust?: Distrust): void {
  memoryData.set(MemoryKey.isOnline, 'offline');
  mainWinLoadUrl(`file://${APP_CONFIG.pageOffline}`, false, distrust && `&distrust=${distrust}`);
  void waitForSchool();
}

async function waitForSchool(): Promise<void> {
  if (isWaiting) return;
  isWaiting = true;
  // The home page may fail again and again although the school answers. With longer and longer pauses, the pupil is not
  // sent back and forth all the time.
  let pause = failures && ASK_EVERY_MS * 4 ** (failures - 1);
  while (isOffline()) {
    await sleep(pause);
    if (isOffline() && host.network.isOnline()) await goHomeIfAnswered();
    pause = Math.max(pause, ASK_EVERY_MS);
  }
  isWaiting = false;
}

/**
 * Called when the cloud rules have changed. Until then, the requests of the home page may have gone to services that have
 * moved. Pages ask again when the pupil comes back to them, so this one is told that its pupil has.
 */
export function askAgainFromHome(): void {
  const home = getMainWindow();
  if (!home || home.isDestroyed() || isOffline()) return;
  home.page.run(`void document.dispatchEvent(new Event('visibilitychange'))`).catch(() => undefined);
}

const goHomeIfAnswered = (): Promise<void> =>
  (question ??= goHome().finally(() => {
    question = undefined;
  }));

async function goHome(): Promise<void> {
  const home = getMainWindow();
  if (!home || home.isDestroyed() || !(await hasSchoolAnswered(home.page))) return;
  await homeStorage.leaveOffline(home.page);
  await doubleCloud.prepareHome(doubleCloud.updateBeforeClassRules());
  // Meanwhile the window may have opened another page.
  if (!isOffline()) return;
  memoryData.set(MemoryKey.isOnline, 'online');
  globalEventHub.emit(IAppGlobalEventEnum.APP_ONLINE);
  mainWinLoadUrl(pageList().online, true);
}
