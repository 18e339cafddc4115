import { EventEmitter } from 'node:events';
import { LCS_TX } from '@/apis';
import { readRules } from '@/common/network/cloudRules/ruleList';
import { LCSManagerLog as log } from '@/logger';
import type { Fields, MessageOptions } from './declare';
import { LongLiveSocket } from './LongLiveSocket';
import { realSurroundings } from './surroundings';

/** The settings with which an older room page starts its connection. */
export interface OlderConnection {
  connectID?: unknown;
  /** The connection record itself, without a record around it. */
  scsConfig?: unknown;
  uid?: unknown;
  streamId?: unknown;
}

/** The long connection of older room pages. It has only the normal channel and no watchdog. */
export class LCSManager extends EventEmitter<{ message: [records: Fields[], options: MessageOptions] }> {
  private client?: LongLiveSocket;

  constructor(private readonly world = realSurroundings) {
    super();
  }

  /** Does nothing if there is a connection already. */
  start({ connectID, scsConfig, uid, streamId }: OlderConnection): void {
    if (this.client) return;
    try {
      this.client = new LongLiveSocket(
        {
          connectID: String(connectID),
          scsConfig: { lcsChannelId: '', longConnSign: scsConfig },
          uid,
          streamId: streamId ?? '',
          enablePongCheck: false,
          onMsg: (records, options) => this.messageHandle(records, options),
          onConnectSuccess: () => log.info('onConnectSuccess'),
          onConnectFail: (state) => log.error('onConnectFail', state),
        },
        this.world,
      );
    } catch (error) {
      log.error('createClient error:', error);
      return;
    }
    this.client.connect();
  }

  stop(): void {
    this.client?.disconnect();
    this.client?.exitRoom();
    this.client = undefined;
  }

  /** Does the same as `stop`, because a stopped client is never used again. @offered */
  destroy(): void {
    this.stop();
  }

  /**
   * Returns the address that the cloud rules name for live signals. Rules with a single group do not count. @offered
   */
  getScsOrigin(): string {
    let domain: string | undefined;
    try {
      const groups = readRules() ?? [];
      if (groups.length > 1) domain = groups[0].cfg?.find(({ name }) => name === 'stream')?.domain;
    } catch (error) {
      log.error('getScsOrigin', error);
    }
    return `https://${domain ?? LCS_TX}`;
  }

  private messageHandle(records: Fields[], options: MessageOptions): void {
    if (records.length === 0) return;
    log.info('socket message', records);
    this.emit('message', records, options);
  }
}
