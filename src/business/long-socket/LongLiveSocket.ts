import type { Transport } from './base-connnect/transport';
import { ConnectStatus, DEFAULT_SETTING, FAILSTATE, PING_MESSAGE, SocketType } from './declare';
import type { SocketParameters } from './declare';
import { recordOf } from './lcs-util';
import { complaint, log, reasonOf } from './log';
import { type MessageLink, Messages } from './messages';
import { MessageVersion } from './messageVersion';
import { NoteChannel } from './noteChannel';
import { Service } from './service';
import { realSurroundings, type Surroundings } from './surroundings';
import { reaches, Timer } from './timers';

const { LOOP_INTERVAL, RECONNECT_INTERVAL } = DEFAULT_SETTING;

/** The pause before the attempt that follows a silence or a change of the data centre. */
const RESTART_DELAY = 500;

/** How long a socket may take to open. Behind some firewalls a socket neither opens nor fails. */
const HANDSHAKE_PATIENCE = 10_000;

/** "stopped": not connected yet, or stopped by the owner. "idle": before a restart, or with an expired token. */
type State = 'stopped' | 'idle' | 'connecting' | 'open' | 'http';

type Moment = 'create' | 'connect' | 'connectSuccess' | 'close' | 'error' | 'disconnect' | 'stopReconnect' | 'noteAjax';

/** The long connection of one class room. Only the constructor can throw. */
export class LongLiveSocket {
  readonly context: Partial<Record<`${Moment}Time`, number>> = {};

  private state: State = 'stopped';
  private service: Service;
  /** As the newest record describes it. The next socket uses this record, unless it has expired by then. */
  private latest: Service;
  private version: MessageVersion;
  /** By data centre, since each numbers the signals in its own way. */
  private readonly versions = new Map<string | undefined, MessageVersion>();
  private socketClient?: Transport;
  private socketFailures = 0;
  /** The least pause before the address is asked for again, while no socket answers. Otherwise 0. */
  private earlyPause = 0;
  private sendTime = 0;
  private readonly notes: NoteChannel;
  private readonly messages: Messages;
  private readonly timers: Record<'check' | 'watchdog' | 'attempt' | 'poll' | 'refresh', Timer>;
  /** Ends the pulls over HTTP: when a socket opens, and when the client changes to another data centre. */
  private pulls = new AbortController();
  /** `disconnect` ends the recovery, `exitRoom` ends the address refresh. */
  private recovery = new AbortController();
  private readonly refreshes = new AbortController();

  /** Throws if the connection record is missing or names no data centre. */
  constructor(
    private readonly room: SocketParameters,
    private readonly world: Surroundings = realSurroundings,
  ) {
    const timer = () => new Timer(world.clock);
    this.timers = { check: timer(), watchdog: timer(), attempt: timer(), poll: timer(), refresh: timer() };
    this.stamp('create');
    log.info('scsccc:', room);
    this.service = this.latest = new Service(room.scsConfig?.longConnSign, room, world.post);
    this.version = this.readVersion();
    const link: MessageLink = {
      service: () => this.service,
      version: () => this.version,
      isHttpMode: () => this.isHttpMode,
      send: (frame) => this.sendSocket(frame),
      answered: () => this.onAnswer(),
      reconnect: () => this.reconnect(),
      onMsg: (records, options) => this.tell(() => room.onMsg?.(records, options)),
      onSignalReceived: (records, options) => this.tell(() => room.onSignalReceived?.(records, options)),
    };
    this.notes = new NoteChannel(room.scsConfig?.lcsChannelId, link, world.clock);
    this.messages = new Messages(link, this.notes, world.clock);
  }

  /** Does nothing while the client is connected or trying to connect. */
  connect(): void {
    if (this.state !== 'stopped' && this.state !== 'idle') {
      return log.info('connect enableAjax: ', this.state === 'http');
    }
    this.refresh();
    this.attempt();
  }

  startRecoverLogic(): void {
    if (this.room.enableChannel6) this.inBackground('getLastSignalData', this.notes.recover(this.recovery.signal));
  }

  /** From now on the client reports nothing, and sends nothing but the address refresh. */
  disconnect(): void {
    this.rest();
    this.state = 'stopped';
    this.notes.stop();
    this.recovery.abort();
    this.recovery = new AbortController();
  }

  exitRoom(): void {
    this.timers.refresh.cancel();
    this.refreshes.abort();
  }

  // --- from state to state -------------------------------------------------------------------------------------------

  private attempt(): void {
    this.state = 'connecting';
    this.timers.attempt.once(HANDSHAKE_PATIENCE, () => this.timedOut());
    if (!this.hasExpired(this.latest)) this.service = this.latest;
    this.version = this.readVersion();
    // The service refuses an expired token. The socket would never open, and the check loop, which also looks at the
    // token, would never run.
    if (this.endIfExpired()) return;
    if (this.isHttpMode) this.startNoteAjaxPull();
    this.stamp('connect');
    this.sendTime = this.messages.receiveTime = this.messages.pullTime = this.world.clock.uptime();
    if (this.room.enablePongCheck !== false && this.service.sign.notePongTimeout) {
      this.timers.watchdog.every(LOOP_INTERVAL, () => this.pongListener());
    }
    try {
      this.socketClient = this.makeTransport();
      this.socketClient.connect(this.service.protocol);
    } catch (error) {
      this.onErrorListener(reasonOf(error));
    }
  }

  private makeTransport(): Transport {
    const transport = this.world.transport(this.room.enableNsock ? SocketType.NSOCK : SocketType.WS, this.service, {
      onConnected: () => this.onOpenListener(),
      onScsData: (text) => this.messages.onMessageListener(text),
      onScsError: (reason) => this.onErrorListener(reason),
      onDisConnected: (code) => {
        // An earlier socket may report its end late. That says nothing about the present socket.
        if (this.socketClient && this.socketClient !== transport) return;
        log.info('onCloseListener  createTime=', this.context.createTime, 'code=', code);
        this.stamp('close');
        this.tell(() => this.room.onConnectClose?.());
      },
    });
    return transport;
  }

  private onOpenListener(): void {
    log.info('onOpenListener');
    this.state = 'open';
    this.timers.attempt.cancel();
    this.timers.poll.cancel();
    // A late reply over HTTP would bring old messages after newer ones from the socket.
    this.endPulls();
    this.stamp('connectSuccess');
    this.stamp('stopReconnect');
    this.timers.check.every(LOOP_INTERVAL, () => this.check());
    this.tell(() => this.room.onConnectSuccess?.());
    this.messages.catchUp();
  }

  /** Only an answer ends a row of failures: sockets also open if a gateway accepts them for a service that is down. */
  private onAnswer(): void {
    this.socketFailures = 0;
    this.earlyPause = 0;
  }

  private onErrorListener(reason: string): void {
    log.info('onErrorListener', reason);
    this.stamp('error');
    this.reconnect();
    this.tell(() => this.room.onError?.());
  }

  private timedOut(): void {
    log.info('the socket does not open');
    // This attempt has taken as long as three refused ones, so messages are pulled over HTTP as after three failures.
    this.reconnect(true);
  }

  /** Counts a failure and gets signals over HTTP until a socket opens. */
  private reconnect(mustPull = false): void {
    if (this.endIfExpired()) return;
    log.info('reconnect socketFailures:', ++this.socketFailures);
    this.stopLoop();
    this.state = 'http';
    this.startNoteAjaxPull();
    if (mustPull || this.socketFailures % 3 === 0) {
      log.info('开启短链接，不再继续重连');
      this.inBackground('startAjaxPull error', this.messages.ajaxPull(this.pulls.signal));
      // The service may have moved, or may have withdrawn the token.
      if (!this.earlyPause) {
        this.earlyPause = RECONNECT_INTERVAL;
        this.refresh(0);
      }
    }
    this.timers.attempt.once(RECONNECT_INTERVAL, () => this.attempt());
  }

  /** Connects anew without counting a failure. */
  private restart(): void {
    this.rest();
    this.timers.attempt.once(RESTART_DELAY, () => this.attempt());
  }

  private rest(): void {
    log.info('disconnect');
    this.stopLoop();
    this.timers.attempt.cancel();
    this.state = 'idle';
    this.stamp('disconnect');
    this.socketClient = undefined;
    this.endPulls();
    this.version.keep();
  }

  private endPulls(): void {
    this.pulls.abort();
    this.pulls = new AbortController();
  }

  private stopLoop(): void {
    log.info('stopLoop');
    for (const name of ['check', 'watchdog', 'poll'] as const) this.timers[name].cancel();
    this.messages.interrupted();
    this.notes.interrupted();
    this.socketClient?.close();
  }

  // --- what the timers do --------------------------------------------------------------------------------------------

  private get isClosed(): boolean {
    return (this.socketClient?.readyState ?? ConnectStatus.CONNECTING) > ConnectStatus.OPEN;
  }

  private check(): void {
    if (this.endIfExpired()) return;
    const { sign } = this.service;
    // With a second ping test, a closed transport counts as two failures.
    this.checkPing(sign.pingInterval, '');
    if (sign.notePingInterval) this.checkPing(sign.notePingInterval, 'checkNotePing ');
    if (this.state === 'open') {
      this.checkLinkValid();
      if (reaches(this.since(this.messages.pullTime), sign.ackSyncInterval)) this.messages.socketPull();
      if (this.room.enableChannel6) this.notes.compensate();
    }
  }

  private checkPing(interval: number | undefined, label: string): void {
    if (this.isClosed) {
      log.info(`${label}reconnect , socketClient readyState`, this.socketClient?.readyState);
      this.reconnect();
    } else if (reaches(this.since(this.sendTime), interval)) {
      log.info('startPingLoop 心跳机制 发送ping');
      this.sendSocket(PING_MESSAGE);
    }
  }

  /** Closes the transport after a long silence. The next check notices that and connects anew. */
  private checkLinkValid(): void {
    const { checkInterval, checkNoteInterval } = this.service.sign;
    const silence = this.since(this.messages.receiveTime);
    const isSilent = [
      reaches(silence, checkInterval),
      !!this.room.enableChannel6 && reaches(silence, checkNoteInterval),
    ];
    if (!isSilent.includes(true)) return;
    log.info('checkLinkValid', ...isSilent);
    this.socketClient?.close();
  }

  /** Returns whether the present socket or attempt has ended because of its token. */
  private endIfExpired(): boolean {
    if (!this.hasExpired(this.service)) return false;
    this.rest();
    if (this.hasExpired(this.latest)) {
      log.error('checkSign 签名过期');
      this.refresh(0);
      this.tell(() => this.room.onConnectFail?.(FAILSTATE.SIGN));
    } else {
      this.attempt();
    }
    return true;
  }

  private hasExpired({ sign }: Service): boolean {
    return this.world.clock.serverNow() > (sign.signAvailableTime ?? Infinity);
  }

  private pongListener(): void {
    const { receiveTime } = this.messages;
    const limit = this.service.sign.notePongTimeout;
    if (!reaches(this.since(receiveTime), limit)) return;
    log.info('pong timeout : now=', this.world.clock.uptime(), 'rt=', receiveTime, 'npt=', limit);
    if (this.state === 'connecting') this.timedOut();
    else this.restart();
  }

  private get isHttpMode(): boolean {
    return this.state !== 'open' && this.socketFailures > 0;
  }

  private startNoteAjaxPull(): void {
    if (!this.room.enableChannel6) return;
    this.stamp('noteAjax');
    this.timers.poll.once(this.service.sign.scsNoteInterval ?? 0, () => {
      const poll = this.notes.noteAjaxPull(this.pulls.signal).finally(() => {
        if (this.state === 'http' || this.state === 'connecting') this.startNoteAjaxPull();
      });
      this.inBackground('startNoteAjaxPull', poll);
    });
  }

  /** Asks for the service's present address and a fresh token: after `wait`, and from then on again and again. */
  private refresh(wait?: number): void {
    const { atsAddr, atsTimerInterval } = this.service.centre;
    if (!atsAddr || !atsTimerInterval) return;
    this.timers.refresh.once(wait ?? Math.min(atsTimerInterval, this.nextEarlyPause()), () => {
      this.refresh();
      this.inBackground('updateAtsAddr', this.updateAtsAddr());
    });
  }

  /** When a service is down, all pupils ask. So the pauses grow, and differ from pupil to pupil. */
  private nextEarlyPause(): number {
    if (!this.earlyPause) return Infinity;
    const pause = this.earlyPause * (1 + Math.random() / 2);
    this.earlyPause *= 2;
    return pause;
  }

  private async updateAtsAddr(): Promise<void> {
    const { signal } = this.refreshes;
    const reply = await this.service.refreshAddress(this.isClosed, signal);
    if (signal.aborted || this.state === 'stopped') return;
    // Without a valid token, only this request can bring the class back. The network may just be on its way up.
    if (!reply && this.state === 'idle') return this.refresh(RECONNECT_INTERVAL);
    if (reply?.err_no !== 0) return;
    const latest = new Service(recordOf(reply.data, complaint('updateAtsAddr')), this.room, this.world.post);
    if (this.hasExpired(latest)) return;
    this.latest = latest;
    if (!latest.isElsewhereThan(this.service) && this.state !== 'idle') return;
    log.info('长连接切换');
    this.restart();
  }

  // --- small things --------------------------------------------------------------------------------------------------

  private sendSocket(message: string | object): void {
    this.sendTime = this.world.clock.uptime();
    const readyState = this.socketClient?.readyState;
    if (readyState === ConnectStatus.OPEN) this.socketClient?.sendMessage(message);
    else log.info('sendSocket fail ', message, '&& readyState:', readyState);
  }

  private readVersion(): MessageVersion {
    const { idcTag } = this.service.centre;
    const version = this.versions.get(idcTag) ?? new MessageVersion(this.room, idcTag, this.world);
    this.versions.set(idcTag, version);
    log.info('msgVer:', version.value);
    return version;
  }

  /** Calls a listener of the owner. If it throws, the connection goes on. */
  private tell(callback: () => void): void {
    if (this.state === 'stopped') return;
    try {
      callback();
    } catch (error) {
      log.error('listener error', error);
    }
  }

  private inBackground(label: string, work: Promise<void>): void {
    work.catch((error: unknown) => log.error(label, reasonOf(error)));
  }

  private stamp(moment: Moment): number {
    return (this.context[`${moment}Time`] = this.world.clock.now());
  }

  private since(time: number): number {
    return this.world.clock.uptime() - time;
  }
}
