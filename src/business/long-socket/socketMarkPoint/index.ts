// The quality log of the long connection. It records when the pupil was connected, and which signals arrived.
import { SOCKET_CHANNEL } from '@/config/businessConfig';
import { registerMarkPoint } from '@/common/application/marks';
import { runtimeConfig } from '@/config/runtimeConfig';
import { MARK_POINT_TYPE_ENUM } from '@/config/businessConfig';
import { isDev } from '@/config/devMode';
import { APP_LCS_LOG_PATH } from '@/config/paths';
import { redact, SocketMarkPointLog as log } from '@/logger';
import { time } from '@/service/time';
import { isObject } from '@/utils/kinds';
import type { Fields, MessageOptions } from '../declare';
import { reasonOf } from '../log';
import { type Clock, systemClock, Timer } from '../timers';
import { IMarkPointKeyEnum as Point, IRoomStatusEnum, ISocketActionEnum as Action } from './declare';
import { QualityFile } from './qualityFile';
import { addressOf, addressWithNodes, doUploadZIPFile } from './upload';

export { ISocketActionEnum } from './declare';

/**
 * In milliseconds, so a full record of 60 samples covers 60 × 980 = 58,800 ms.
 */
const SAMPLE_PERIOD = 980;
const SAMPLES_PER_RECORD = 60;
const UPLOAD_PERIOD = 120_000;
const LARGEST_OFFSET = 9_999_999;

/** Removes these fields from a record, because JSON leaves out fields that are undefined. */
const notInReceipts = { app_id: undefined, streamID: undefined, liveRoomID: undefined, lessonID: undefined };

/**
 * The empty status means that no room has started since `init`. Unlike 'stop', it lets the upload
 * timer be armed.
 */
type RoomStatus = '' | 'start' | 'stop' | 'classOver';

const fieldsOf = (value: unknown): Fields => (isObject(value) ? value : {});

/**
 * Takes marks from pages and calls from the client, adds the common fields and hands the records
 * to `QualityFile`. Before `init` and after the log has closed, records are dropped.
 */
export class SocketMarkPoint {
  private static instance: SocketMarkPoint | undefined;

  private common: Fields = {};
  /** True from `init` until the class is over or the pupil leaves it. */
  private isOpen = false;
  private status: RoomStatus = '';
  private isConnected = false;
  private samples: number[] = [];
  private samplesSince = 0;
  private readonly receipts = new Set<string>();
  private readonly sampling: Timer;
  private readonly uploading: Timer;

  constructor(
    private readonly file = new QualityFile(APP_LCS_LOG_PATH),
    private readonly clock: Omit<Clock, 'uptime'> = systemClock,
    private readonly keepsToItself = isDev,
  ) {
    this.sampling = new Timer(clock);
    this.uploading = new Timer(clock);
  }

  static getInstance(): SocketMarkPoint {
    return (this.instance ??= new SocketMarkPoint());
  }

  /** Begins to take the room's records. It does not wait for the upload of records that an earlier room has left. */
  init(): void {
    if (this.isOpen || this.status) log.info('has init , re initialization');
    // `begin` takes its turn in the file's queue during this call, before a record of the new room
    // can be appended. So the old lines are packed apart from the new ones, although nothing waits
    // here.
    this.uploadLeftover().catch((error: unknown) => log.error('上传长链接 失败', reasonOf(error)));
    registerMarkPoint(MARK_POINT_TYPE_ENUM.LCS, (_type, mark) => this.onFeMarkPoint(mark));
    this.isOpen = true;
    this.status = '';
    this.isConnected = false;
    this.samples = [];
    this.receipts.clear();
    this.sampling.cancel();
    // Comes after the resets, because it arms nothing while the log is closed or the status is
    // still 'stop'.
    this.startUpLoadAction();
  }

  updateLCSStatus(connected: boolean): void {
    this.isConnected = connected;
  }

  /** A mark has the form {action, st, et, data}. Its times may also be in `data`. */
  markConnect(mark: Fields): void {
    const { action } = mark;
    const data = fieldsOf(mark.data);
    const [st, et] = [this.getNowTime(mark.st || data.st), this.getNowTime(mark.et || data.et)];
    // `st` and `et` come last, so that the converted times replace the raw ones in `data`.
    this.writeLog2File([{ action, ...data, st, et }]);
    if (action === Action.SOCKET_SUCCESS) this.isConnected = true;
    if (action === Action.SOCKET_FAILED) this.isConnected = false;
    if (action === Action.ENTER_ROOM) this.roomStatus('start', data.st);
    if (action === Action.EXIT_ROOM) this.roomStatus('stop');
  }

  /**
   * A signal can yield two records: one as a signal on the NOTE channel, and one as a message on
   * any channel if it has a `msg_id`.
   */
  handleSignal(signals: Fields[], { channel, fromAjax }: MessageOptions): void {
    const now = this.getNowTime();
    const times = { st: now, et: now };
    if (channel === SOCKET_CHANNEL.NOTE) {
      const action = fromAjax ? Action.HTTP_GET_SIGNAL : Action.GET_SIGNAL;
      // Signals from the socket are recorded once per batch. Fetched ones are all recorded, and do
      // not mark their ID as seen.
      const fresh = fromAjax ? signals : signals.filter(({ sig_id }) => this.isFirstReceipt(sig_id));
      const typeOf = (number: unknown) => (Number(number) === 36003 ? 7 : number);
      this.writeLog2File(
        fresh.map(({ sig_id, sig_no }) => ({ action, signalID: sig_id, msgType: typeOf(sig_no), ...times })),
      );
    }
    const action = fromAjax ? Action.HTTP_GET_MESSAGE : Action.GET_MESSAGE;
    const withId = signals.filter(({ msg_id }) => msg_id);
    this.writeLog2File(withId.map(({ msg_id }) => ({ action, msgid: msg_id, ...times, ...notInReceipts })));
  }

  /** Closes the log, so that marks of the closing page cannot start it again. */
  markExitROOM(): void {
    // Must run while the log is open. `roomStatus` and `writeLog2File` do nothing once `isOpen` is
    // false, and the last samples would be lost.
    this.roomStatus('stop');
    this.isOpen = false;
  }

  private onFeMarkPoint(mark: unknown): void {
    const { point, data } = fieldsOf(redact(mark));
    const { appOs: os, appId: app_id, appVersion: version } = runtimeConfig;
    if (point === Point.INITPARAMS)
      this.common = { ...this.common, ...fieldsOf(data), os, app_id, version, tjversion: 1 };
    if (point === Point.CONNECT) this.markConnect(fieldsOf(data));
    if (point === Point.EXITROOM) this.roomStatus('stop');
    if (point === Point.CLASSOVER) this.roomStatus('classOver');
  }

  /**
   * 'start' begins sampling. The other two close the last batch, end both timers and upload. After
   * 'stop' a new 'start' is still accepted, but after 'classOver' the log stays closed until
   * `init`.
   */
  private roomStatus(status: Exclude<RoomStatus, ''>, since?: unknown): void {
    if (!this.isOpen) return;
    if (status === this.status) return log.info('room status 重复', status);
    this.status = status;
    if (status === 'start') {
      this.samples = [];
      this.samplesSince = Number(since) > 0 ? Number(since) : this.getNowTime();
      this.sampling.every(SAMPLE_PERIOD, () => this.sample());
      return;
    }
    // The last samples must be queued for the file before `doUploadLog` asks for its lines.
    this.closeBatch();
    this.sampling.cancel();
    this.uploading.cancel();
    void this.doUploadLog();
    // `doUploadLog` may try to arm the timer again at its end. After 'stop' the status prevents
    // that, after 'classOver' this flag does.
    if (status === 'classOver') this.isOpen = false;
  }

  private sample(): void {
    this.samples.push(this.isConnected ? IRoomStatusEnum.IS_IN_LCS_ROOM : IRoomStatusEnum.IS_IN_ROOM);
    if (this.samples.length >= SAMPLES_PER_RECORD) this.closeBatch();
  }

  /**
   * The next batch begins at the moment this one ends. Without samples nothing is written, but the
   * start still moves and the receipts are forgotten, so a repeated signal is recorded again.
   */
  private closeBatch(): void {
    const now = this.getNowTime();
    const record = { action: Action.IN_ROOM, inClass: this.samples, st: this.samplesSince, et: now };
    if (this.samples.length > 0) this.writeLog2File([record]);
    this.samples = [];
    this.samplesSince = now;
    this.receipts.clear();
  }

  /**
   * The stream is part of the key, so the same signal ID in another stream is new. `add` returns
   * the set, which is truthy, so the second half both stores the key and yields true.
   */
  private isFirstReceipt(signalID: unknown): boolean {
    const key = [this.common.streamID, signalID].join('_');
    return !this.receipts.has(key) && Boolean(this.receipts.add(key));
  }

  private writeLog2File(records: Fields[]): void {
    if (records.length === 0) return;
    if (!this.isOpen) return log.info('writeLog2File false  hasinit = ', this.status !== '', this.status);
    // `pathInfo` stays in `common` for the upload address, but JSON leaves it out of the lines.
    this.file.append(records.map((record) => ({ ...this.common, ...record, pathInfo: undefined })));
  }

  /**
   * Returns the moment on the school's clock, if the player knows a usable offset to it. Otherwise returns the school's
   * present time, whatever the moment was.
   */
  private getNowTime(moment?: unknown): number {
    // A missing offset becomes NaN and is refused like 0. With an offset of 100, the moment 1
    // gives 101, and no moment at 1,000,980 gives 1,001,080.
    const offset = Number(time._getNowMediaTime().ntpOffset);
    if (!offset || offset >= LARGEST_OFFSET) return this.clock.serverNow();
    return (Number(moment) > 0 ? Number(moment) : this.clock.now()) + offset;
  }

  private startUpLoadAction(): void {
    if (!this.isOpen || this.status === 'stop') return log.info('停止上传');
    this.uploading.once(UPLOAD_PERIOD, () => void this.doUploadLog());
  }

  private async uploadLeftover(): Promise<void> {
    const left = await this.file.begin();
    // Nothing is sent if the file was empty. The address comes from the first old record, because
    // `common` may already belong to the new room.
    if (left && (await doUploadZIPFile(addressOf(left.first), left.archive))) log.info('旧日志上传成功');
  }

  private async doUploadLog(): Promise<void> {
    const { common } = this;
    try {
      // This return and the next one skip the arming at the end, so they lead to no further timed
      // upload.
      if (this.keepsToItself) {
        await this.file.setAside(this.clock.now());
        return log.info('DEV 不上传日志文件');
      }
      // The lines stay in the file and are uploaded when the next room begins.
      if (!common.uid || !common.liveRoomID) {
        return log.error('上传日志文件失败，缺少必要参数: ', common.uid, common.liveRoomID, common.pathInfo);
      }
      // `take` empties the file before the upload starts. Lines recorded meanwhile go into the
      // next archive, and a batch that fails in every attempt is not sent again.
      const isSent = await doUploadZIPFile(addressWithNodes(common), await this.file.take());
      log.info(isSent ? '上传长链接日志 成功' : '上传长链接日志 失败');
    } catch (error) {
      log.error('上传长链接 失败', reasonOf(error));
    }
    this.startUpLoadAction();
  }
}

export const socketMarkPoint = SocketMarkPoint.getInstance();
