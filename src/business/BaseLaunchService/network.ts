// The home window while the school cannot be reached: the offline page stands in, until the school has answered.
import { APP_CONFIG } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { host } from '@/shell';
import { sleep } from '@/utils/timer';
import { homeStorage } from './homeStorage';
import { pageList } from './pages';
import { hasSchoolAnswered } from './schoolInReach';
import { getMainWindow, isRoomOpen, mainWinLoadUrl, roomsClosed } from './window';

/** A network that is back within this time was never gone: nobody loses what is open or half written. */
const GRACE_MS = 3000;
/** Between two questions whether the school is there, without any news of the network. */
const ASK_EVERY_MS = 15_000;
/** After news of a network, which may need some time for names and for its way to the school. */
const SETTLING_MS = [1000, 2000, 4000];

const isOffline = (): boolean => memoryData.get(MemoryKey.isOnline) === 'offline';

/** Stands for the latest news that the network has gone; nothing once it is back. */
let loss: symbol | undefined;
let isWaiting = false;
let question: Promise<void> | undefined;
/** Home pages that have failed since the last one that did not. */
let failures = 0;

export const homePageFailed = (): void => void failures++;

/** The school's own page is there, by whatever way it came. */
export function homePageLoaded(): void {
  failures = 0;
  memoryData.set(MemoryKey.isOnline, 'online');
}

/** The browser does not say it once more when the pupil is back from class, to a home page without a network. */
export async function networkHasGone(): Promise<void> {
  if (loss) return;
  const mine = (loss = Symbol());
  await sleep(GRACE_MS);
  while (loss === mine && isRoomOpen()) await roomsClosed();
  const home = getMainWindow();
  if (loss === mine && home && !home.isDestroyed() && !isOffline()) {
    await homeStorage.save(home.page);
    // It may be back by now, and the offline page there by another way.
    if (loss === mine && !isOffline()) showOfflinePage();
  }
  if (loss === mine) loss = undefined;
}

/** A network has come, which may not lead to the school. */
export async function networkIsBack(): Promise<void> {
  loss = undefined;
  if (!isOffline()) return void globalEventHub.emit(IAppGlobalEventEnum.APP_ONLINE);
  for (const pause of [0, ...SETTLING_MS]) {
    await sleep(pause);
    if (isOffline()) await goHomeIfAnswered();
    if (!isOffline()) return;
  }
}

export function showOfflinePage(): void {
  memoryData.set(MemoryKey.isOnline, 'offline');
  mainWinLoadUrl(`file://${APP_CONFIG.pageOffline}`, false);
  void waitForSchool();
}

async function waitForSchool(): Promise<void> {
  if (isWaiting) return;
  isWaiting = true;
  // A home page may fail again and again though the school answers: the pupil shall not be thrown about.
  let pause = failures && ASK_EVERY_MS * 4 ** (failures - 1);
  while (isOffline()) {
    await sleep(pause);
    if (isOffline() && host.network.isOnline()) await goHomeIfAnswered();
    pause = Math.max(pause, ASK_EVERY_MS);
  }
  isWaiting = false;
}

const goHomeIfAnswered = (): Promise<void> =>
  (question ??= goHome().finally(() => {
    question = undefined;
  }));

async function goHome(): Promise<void> {
  const home = getMainWindow();
  if (!home || home.isDestroyed() || !(await hasSchoolAnswered(home.page))) return;
  await homeStorage.leaveOffline(home.page);
  // Another page may have come to the window meanwhile.
  if (!isOffline()) return;
  memoryData.set(MemoryKey.isOnline, 'online');
  globalEventHub.emit(IAppGlobalEventEnum.APP_ONLINE);
  mainWinLoadUrl(pageList().online, true);
}
