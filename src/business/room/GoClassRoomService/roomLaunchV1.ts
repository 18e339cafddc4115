import { join } from 'node:path';
import { hear } from '@/common/application/mayCall';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { APP_CONFIG } from '@/config/businessConfig';
import { STATIC_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { host, type HostMessages, type HostWindow, type HostWindows } from '@/shell';
import { GoClassRoomLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isObject } from '@/utils/kinds';
import { isMac } from '@/utils/platform';
import { hideHome, LOADING_COLOUR, untilDrawn } from '../baseRoomController/roomWindow';

/** After this time a room is uncovered even if it still loads, provided that it has something to show. */
const LONGEST_MS = 5000;

/** Returns the loading page for a lesson's line of business, which is given as JSON text. */
export function loadingPage(bizLine: unknown): string {
  let line: unknown;
  try {
    if (typeof bizLine === 'string' && bizLine) line = JSON.parse(bizLine);
  } catch (error) {
    log.error('进教室获取url参数出错', errorJson(error));
  }
  const isVelk = isObject(line) && line.bizType === '3';
  return join(STATIC_PATH, isVelk ? runtimeConfig.goClassroomloadingVelk : runtimeConfig.goClassroomloading);
}

/** The window that covers a room while its page loads. There is only one, and it closes with its room at the latest. */
export class LoadingOverlay {
  private present: { room: HostWindow; ends: (() => void)[]; hasPicture: boolean; isDue: boolean } | undefined;

  constructor(
    private readonly windows: HostWindows = host.windows,
    private readonly messages: HostMessages = host.messages,
    private readonly scripts = pageScripts,
  ) {}

  init({ remoteWin: room, launchUrl }: { remoteWin: HostWindow; launchUrl: string }): void {
    this.uncover();
    const overlay = this.windows.create({
      show: false,
      fullscreen: !isMac,
      backgroundColor: LOADING_COLOUR,
      alwaysOnTop: true,
      title: APP_CONFIG.windowTitle,
      icon: APP_CONFIG.windowIcon,
      page: this.scripts('other'),
    });
    // Until then the pupil sees the home window.
    let isLate = false;
    const show = (): void => {
      // A lesson on the disk can be faster than its loading page, and is in sight already.
      isLate = this.present?.isDue === true && room.isVisible();
      if (isLate) return;
      overlay.show();
      hideHome();
    };
    if (!isMac) overlay.once('ready-to-show', show);
    // The pupil sees the overlay as the room, so whoever closes it wants to leave the room.
    overlay.on('close', () => {
      if (this.present?.room === room) room.close();
    });
    // Some rooms load in several steps, and the pupil should only see the last one.
    const stopWaiting = room.page.on('load-started', () => {
      this.present!.isDue = false;
      if (isLate) show();
    });
    const late = setTimeout(() => {
      stopWaiting();
      this.mianReady();
    }, LONGEST_MS);
    const ends = [
      () => clearTimeout(late),
      stopWaiting,
      () => overlay.close(),
      room.on('close', () => this.end()),
      room.once('ready-to-show', () => {
        this.present!.hasPicture = true;
        void this.uncoverIfDue();
      }),
      hear('classRoomLaunchReady', ({ window }) => window === overlay && show(), this.messages),
    ];
    this.present = { room, ends, hasPicture: false, isDue: false };
    overlay.page.loadFile(launchUrl).catch((error: unknown) => log.error('loading page', errorJson(error)));
  }

  /** The room's page has loaded, or takes too long for that. */
  mianReady(): void {
    if (this.present) this.present.isDue = true;
    void this.uncoverIfDue();
  }

  private async uncoverIfDue(): Promise<void> {
    const { present } = this;
    if (!present?.isDue || !present.hasPicture) return;
    // While it is hidden, the room draws nothing. Without the overlay, the pupil would see a white window at first.
    present.room.show();
    await untilDrawn(present.room);
    if (this.present === present && present.isDue) this.uncover();
  }

  private uncover(): void {
    const room = this.present?.room;
    // The room is shown first. Otherwise the pupil would see the bare desktop for a moment.
    room?.show();
    room?.setSkipTaskbar(false);
    this.end();
    if (room) hideHome();
  }

  private end(): void {
    const ends = this.present?.ends ?? [];
    this.present = undefined;
    for (const end of ends) end();
  }
}

export const roomLaunchV1 = new LoadingOverlay();
