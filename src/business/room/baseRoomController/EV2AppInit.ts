import { pageApi } from '@/common/application/pageApi';
import { setupNodePlayerCrashLog } from '@/common/application/playerCrashLog';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { UpLoad, v2MonitorManage } from '@/common/monitor';
import { PC_STAGE_ENUM } from '@/config/businessConfig';
import { ExitRoomType } from '@/enum/common';
import type { HostWindow } from '@/shell';
import { EV2AppInitLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { EventHub, eventHub as mainBus } from '@/utils/events';
import { lessonOf, presentClass } from '../presentClass';
import { PCStageSwitch } from '../stage';
import { classFlow } from './classFlow';
import { courseRules } from './courseRules';
import { OpenRoom } from './openRoom';
import { Presence } from './presence';
import { RealTimeClient, type RealTimeRequest } from './realTimeClient';
import { errorBox, getNewMainWindow, layOut, type RoomPageKind } from './roomWindow';

export interface RoomConfig {
  enter?: string;
  switchRoom?: boolean;
}

export interface OpenOptions {
  /** The room follows another one. It opens even if there are many windows, and fetches its rules again. */
  reload?: boolean;
  /** The three-split-screen pages. */
  sanLive?: boolean;
  /** The class is the present one, whatever the new address says. */
  goesOn?: boolean;
}

interface Request {
  enter: string;
  kind: RoomPageKind;
  reload: boolean;
  /** Missing if the present class goes on. */
  lesson?: string;
  /** Called with whether the room has opened. */
  done(isOpen: boolean): void;
}

/** After this time without a crash, the next one no longer counts as one in a row. */
const SOUND_AFTER_MS = 60_000;

/**
 * The owner of the room window. There is one room at a time. A request for another room waits until the present room
 * has closed. A later request replaces the waiting one, and leaving the class cancels it. Whatever happens in between,
 * in the end the pupil sees either the room or the home window.
 */
export class RoomController {
  private static instance: RoomController | undefined;

  /** Its events are "setup", "GoClassRoom", "reloadRoom", "reset" and "closeDone". */
  readonly eventHub = new EventHub();
  readonly reloadMaxTime = 3;
  /** How many times in a row the room was entered again after a crash. */
  reloadTime = 0;
  /** The page of the present room has begun its lecture. */
  firstLoaded = false;

  private room: OpenRoom | undefined;
  private next: Request | undefined;
  /** The request whose window is about to open. */
  private opening: Request | undefined;
  private last: Pick<Request, 'enter' | 'kind'> | undefined;
  private isAtWork = false;
  private readonly presence = new Presence();
  private readonly realTimeClient = new RealTimeClient();
  private wishes = 0;

  static getInstance(): RoomController {
    return (this.instance ??= new RoomController());
  }

  get mainManager(): MainWindow | undefined {
    return this.room?.manager;
  }

  get mainWindow(): HostWindow | undefined {
    return this.room?.window;
  }

  /** The address of the open room, or "" if there is none or if it is closing. */
  get enter(): string {
    const { room } = this;
    return room && !room.over && !room.end ? room.enter : '';
  }

  /** Another room is on its way. */
  get isClassSwitching(): boolean {
    return Boolean(this.next ?? this.opening);
  }

  /** The present room has crashed and waits to be closed. */
  get isBroken(): boolean {
    return this.room?.over === 'broken' && !this.room.end;
  }

  /** Called once, when the home page has loaded. */
  setup(): void {
    setupNodePlayerCrashLog();
    this.eventHub.emit('setup');
    this.realTimeClientSetup();
  }

  // --- what the pupil wants ------------------------------------------------------------------------------------------

  /** Notes a new wish of the pupil. The returned function tells whether this is still the latest wish. */
  wish(): () => boolean {
    this.wishes++;
    return this.presentWish();
  }

  presentWish(): () => boolean {
    const { wishes } = this;
    return () => wishes === this.wishes;
  }

  /** Returns true if this address is already open, and brings its window to the front. */
  showPresent(enter: string): boolean {
    if (!enter || enter !== this.enter || this.next) return false;
    this.mainWindow?.focus();
    return true;
  }

  /** Closes the present room, opens the new one, and returns whether it has opened. */
  async GoClassRoom({ enter }: RoomConfig, options: OpenOptions = {}): Promise<boolean> {
    const { reload = false, sanLive = false, goesOn = false } = options;
    log.info('GoClassRoom', enter, { reload, sanLive });
    UpLoad.startDetection({ loop: -1, extendData: { hi: -2 } });
    if (!enter) {
      errorBox.badAddress();
      return false;
    }
    return new Promise((done) => {
      this.next?.done(false);
      const kind = sanLive ? 'sanLive' : 'mixRoom';
      this.last = { enter, kind };
      this.next = { enter, kind, reload, lesson: goesOn ? undefined : lessonOf(enter), done };
      void this.work();
    });
  }

  async switchRoom(roomConfig: RoomConfig): Promise<boolean> {
    if (!roomConfig.switchRoom || !roomConfig.enter) {
      log.error('switchRoom error no arg: ', roomConfig);
      return false;
    }
    void PCStageSwitch(PC_STAGE_ENUM.SWITCH_ROOM);
    return this.GoClassRoom(roomConfig, { reload: true });
  }

  /** Opens the latest room again, but only a few times in a row. The present room closes first. */
  async reloadRoom(): Promise<void> {
    const { last } = this;
    if (last && ++this.reloadTime <= this.reloadMaxTime) {
      await this.GoClassRoom(last, { reload: true, sanLive: last.kind === 'sanLive', goesOn: true });
    } else {
      presentClass.giveUp();
      errorBox.broken();
    }
    this.eventHub.emit('reloadRoom');
  }

  /** The pupil leaves this room. Does nothing if the room is closing already or gone. */
  leave(manager: MainWindow): void {
    const { room } = this;
    if (room?.manager !== manager || room.end || room.over === 'replaced') return;
    room.over = 'left';
    room.isLeft = true;
    this.reloadTime = 0;
    this.wish();
    this.next?.done(false);
    this.next = undefined;
  }

  /**
   * Closes a room. The home window comes back unless another room follows. Waits until the window is gone, and with
   * `reload` until the room has opened again.
   */
  async doClose(window = this.mainWindow, originClose = false, reload = false): Promise<void> {
    const { room } = this;
    if (room?.window !== window || !room) return;
    if (reload) room.comesBack = () => true;
    room.end ??= this.end(room, originClose).catch((error: unknown) =>
      log.error('2.0 close error : ', errorJson(error)),
    );
    await room.end;
    if (reload) await this.reloadRoom();
  }

  // --- one thing after the other -------------------------------------------------------------------------------------

  private async work(): Promise<void> {
    if (this.isAtWork) return;
    this.isAtWork = true;
    this.presence.wait();
    while (this.next) {
      if (this.room) {
        await this.close(this.room);
      } else {
        const request = (this.opening = this.next);
        this.next = undefined;
        presentClass.open(request.lesson);
        const isOpen = await this.open(request);
        // `GoClassRoomEntry` ends the classes that it has asked for.
        if (!isOpen) presentClass.close(request.lesson !== undefined || this.isNextTheSame());
        request.done(isOpen);
        this.opening = undefined;
      }
    }
    this.isAtWork = false;
    if (!this.room) this.presence.backHome();
  }

  private async close(room: OpenRoom): Promise<void> {
    const { manager, window, end } = room;
    room.over = 'replaced';
    // Closing the window makes it report the end of the room, as it does when the pupil closes it.
    if (!end) await manager.close().catch((error: unknown) => log.error('switchRoom', errorJson(error)));
    await this.doClose(window, true);
    // Others who have waited for the end of the room get their turn before the next room opens.
    await new Promise(setImmediate);
  }

  /** Returns whether the class that is on its way is the present one, in another room. */
  private isNextTheSame = (): boolean => this.next !== undefined && presentClass.isOf(this.next.lesson);

  private async open({ enter, kind, reload }: Request): Promise<boolean> {
    if ((reload || kind === 'sanLive') && !(await courseRules.fetch(enter, true))) return false;
    // The pupil has asked for another room in the meantime.
    if (this.next) return false;
    try {
      const manager = getNewMainWindow(kind, reload);
      if (!manager?.currentWindow) return false;
      this.begin(manager, manager.currentWindow, enter);
      this.eventHub.emit('GoClassRoom');
      return true;
    } catch (error) {
      log.error('GoClassRoom', errorJson(error));
      return this.room !== undefined;
    }
  }

  private begin(manager: MainWindow, window: HostWindow, enter: string): void {
    const room = new OpenRoom(manager, window, enter, {
      ready: () => this.show(room),
      closing: () => {
        // If the client has not closed the room, the pupil has.
        if (!manager.isClosed) this.leave(manager);
        classFlow.get().exitRoom({ from: ExitRoomType.fromWindowClose, options: { liveRoomWindow: window } });
      },
      broken: (canReturn) => this.broken(room, canReturn),
      movesOn: (url, { kind, reload }) =>
        void this.moveOn(room, url, { reload, sanLive: kind === 'sanLive', goesOn: true }),
    });
    this.room = room;
    // A window that is destroyed reports only that it has closed, not that it is closing.
    window.on('closed', () => void this.doClose(window, true));
    this.presence.beginClass();
    pageApi.get().setMainWindow(manager);
    window.page.once('load-finished', () => window.prepareView());
    void manager.loadURL(enter);
    v2MonitorManage.interRoomUbs({ target: 1, msg: `开始进入直播间${enter}` });
    v2MonitorManage.openListenTask(manager);
  }

  private show(room: OpenRoom): void {
    if (room !== this.room || room.over || room.end) return;
    layOut(room.window);
    void this.presence.showClass(room.window);
  }

  /** The class goes on in another room window. A change of the stage has asked for this. */
  private async moveOn(room: OpenRoom, enter: string, options: OpenOptions): Promise<void> {
    if (room !== this.room || room.over || room.end) return;
    this.wish();
    if (await this.GoClassRoom({ enter }, options)) classFlow.get().classGoesOn();
  }

  private broken(room: OpenRoom, canReturn: boolean): void {
    if (room !== this.room || room.over || room.end || this.next) return;
    room.over = 'broken';
    if (performance.now() - room.openedAt > SOUND_AFTER_MS) this.reloadTime = 0;
    if (canReturn && ++this.reloadTime <= this.reloadMaxTime) {
      room.comesBack = this.presentWish();
      classFlow.get().exitRoom({ from: ExitRoomType.fromWindowCrash, options: {} });
      return;
    }
    this.reloadTime = 0;
    classFlow.get().exitRoom({ from: ExitRoomType.fromActionDispatch });
    void this.doClose(room.window, true).then(errorBox.broken);
  }

  private async end(room: OpenRoom, originClose: boolean): Promise<void> {
    const { manager, window } = room;
    // The class is entered again when its window reports that it closes. A window that is destroyed does not.
    if (window.isDestroyed()) room.comesBack = undefined;
    try {
      if (!this.next) this.presence.backHome();
      window.page.send('closeClassWindow');
      await manager.close(originClose);
      // Nobody else closes the window of a crashed room.
      if (!window.isDestroyed()) window.close();
    } catch (error) {
      log.error('2.0 close error : ', errorJson(error));
    }
    if (!window.isDestroyed()) window.destroy();
    // The pages may still send requests while they close. Those are meant for this room, not for the next.
    await window.whenClosed();
    room.release();
    this.room = undefined;
    this.firstLoaded = false;
    this.eventHub.emit('reset');
    log.info('2.0close done');
    this.eventHub.emit('closeDone');
    presentClass.close(!room.isLeft && (this.isNextTheSame() || room.comesBack?.()));
  }

  // --- the older live connection -------------------------------------------------------------------------------------

  /** Lets pages start and stop the older connection. With `release`, a newer connection ends it for good. */
  realTimeClientSetup(release = false): void {
    if (release) {
      log.info('realTimeClient  stop');
      this.realTimeClient.stop();
      return;
    }
    this.realTimeClient._bootstrap();
    mainBus.on('realTimeClient', (request: RealTimeRequest) =>
      this.realTimeClient.handle(request, this.enter ? this.mainManager : undefined),
    );
    this.eventHub.on('closeDone', () => this.realTimeClient.stop());
  }
}

export const EV2AppInit = RoomController.getInstance();
