/*
 * Turns one connection record into the addresses, the protocol and the HTTP requests of the long
 * connection. The constructor settles on a data centre, and each request method builds its body
 * from the record's token or the room's parameters and passes it to `ask`, which posts it. Callers
 * get no exception when a request fails: they have to check for a missing reply, and look at their
 * abort signal to tell leaving from failure. The fields are not reassigned later, so a new record
 * needs a new object, which `isElsewhereThan` can compare with the old one.
 */
import { runtimeConfig } from '@/config/runtimeConfig';
import { mayBePlain } from '@/config/schoolHosts';
import { listOf, withNumbers } from '@/enum/answers';
import { isObject } from '@/utils/kinds';
import { type DataCentre, type Fields, type LongConnSign, type SocketParameters, WSProtocol } from './declare';
import { getWsUrl } from './lcs-util';
import { log, reasonOf, withoutQuery } from './log';
import type { Post, Surroundings } from './surroundings';

const LCS_VERSION = 7;
const PULL_FAILED = '短链接拉取失败';

/** The service wants this header on channel 6, even for bodies that are forms. */
const headers = { 'Content-Type': 'application/json' };

/** Resolves to nothing if the request was aborted or has failed. Failures are logged. */
type Reply = Promise<Fields | undefined>;

/** The service as one connection record describes it. Its requests must stay exactly as they are. */
export class Service {
  readonly sign: LongConnSign;
  readonly centre: DataCentre;
  readonly urls: ReturnType<typeof getWsUrl>;

  /** Throws if the record names no data centre. */
  constructor(
    record: unknown,
    private readonly room: SocketParameters,
    private readonly post: Surroundings['post'],
  ) {
    // A record that is not an object becomes an empty one, and so ends in the error below.
    this.sign = isObject(record) ? withNumbers(record) : {};
    // Only the first data centre counts; further entries are ignored.
    const [centre] = listOf(this.sign.idc?.idcList);
    if (!isObject(centre)) throw new Error('the connection record names no data centre');
    this.centre = centre;
    this.urls = getWsUrl(centre, this.sign.connSign);
  }

  /** Whoever answers a plain socket gets the token, and can speak as the teacher. */
  get protocol(): WSProtocol {
    const { wsHost, wsPort } = this.centre;
    // Asks about the plain address in its http form, so that sockets follow the same rule as the
    // requests in `ask`.
    return mayBePlain(`http://${wsHost}:${wsPort}`) ? WSProtocol.WS : WSProtocol.WSS;
  }

  /**
   * Compares only the encrypted address and the tag. A change of port from 443 to 8443 counts as a
   * move, but a change of `wsHost` or of a request address alone does not.
   */
  isElsewhereThan(other: Service): boolean {
    const [old, now] = [other.centre, this.centre];
    const [oldWSS, nowWSS] = [old, now].map(({ wssHost, wssPort }) => `${wssHost}:${wssPort}`);
    log.info('oldWSS:', oldWSS, 'nowWSS:', nowWSS, 'oldIdcTag:', old.idcTag, 'newIdcTag:', now.idcTag);
    return oldWSS !== nowWSS || old.idcTag !== now.idcTag;
  }

  pull(version: number, signal: AbortSignal): Reply {
    const url = this.urls.messageUrl || this.urls.scsUrl;
    log.info('ajaxPull', withoutQuery(url), version);
    return this.ask(url, { body: `secsign=${this.sign.connSign}&cur_ver_id=${version}`, signal }, PULL_FAILED);
  }

  pollNotes(lastId: number, signal: AbortSignal): Reply {
    const { noteUrl } = this.centre;
    log.info('noteAjaxPull', withoutQuery(noteUrl), lastId);
    // `lastId` is the id up to which `NoteOrder` misses nothing, so the reply should continue
    // after it.
    const body = `secsign=${this.sign.connSign}&signal_id=${lastId}`;
    return this.ask(noteUrl, { body, headers, signal }, `${PULL_FAILED}: `);
  }

  restore(signal: AbortSignal): Reply {
    log.info('getLastContainId', withoutQuery(this.centre.getlastsignalUrl));
    const body = this.containerBody(['restore']);
    return this.ask(this.centre.getlastsignalUrl, { body, headers, signal }, '单信令查询请求失败');
  }

  /**
   * `below` is exclusive: to include signal 7, the recovery passes 8. For further pages it passes
   * the id that the previous page named.
   */
  signalsOf(containers: unknown, below: number, signal: AbortSignal): Reply {
    const { getsignalsUrl } = this.centre;
    const body = this.containerBody(containers, below);
    log.info('getSignalsByParams', body, withoutQuery(getsignalsUrl));
    // The body logged above does not contain the token, which is added only here, to the address.
    const url = `${getsignalsUrl}?secsign=${this.sign.connSign}`;
    return this.ask(url, { body, headers, signal }, 'getSignalsByParams 请求失败');
  }

  refreshAddress(isClosed: boolean, signal: AbortSignal): Reply {
    const { enableNsock, lessonId, uid, liveRoomId, streamId } = this.room;
    // `Number` turns a missing `lessonId` or `uid` into NaN, which `JSON.stringify` writes as
    // null.
    const fields = {
      cmdno: isClosed ? 3 : 2,
      product: this.sign.product,
      lcsversion: LCS_VERSION,
      protoVersion: enableNsock ? 2 : 1,
      token: this.sign.connSign,
      lessonid: Number(lessonId),
      os: runtimeConfig.appOs,
      uid: Number(uid),
      liveRoomId,
      streamid: streamId,
    };
    log.info('atsAddr:', fields);
    return this.ask(this.centre.atsAddr, { body: JSON.stringify(fields), signal }, PULL_FAILED);
  }

  /**
   * `JSON.stringify` leaves out an undefined `pull_id`, so the body of `restore` has no such key.
   */
  private containerBody(container_ids: unknown, pull_id?: number): string {
    const { scsConfig, uid } = this.room;
    return `data=${JSON.stringify({ container_ids, streamid: scsConfig?.lcsChannelId, from_uid: uid, pull_id })}`;
  }

  private async ask(url = '', post: Post, complaint: string): Reply {
    try {
      // Changes http to https unless the address may be plain. A reply that is not an object
      // counts as none, without a log line.
      const reply = await this.post(mayBePlain(url) ? url : url.replace(/^http:/i, 'https:'), post);
      return isObject(reply) ? reply : undefined;
    } catch (error) {
      // An aborted request was ended on purpose, so it is not logged as a failure.
      if (!post.signal.aborted) log.error(complaint, reasonOf(error));
      return undefined;
    }
  }
}
