// What a pupil needs to connect: a token, and the addresses of a data centre.
import { randomUUID } from 'node:crypto';
import type { Endpoint } from './types';

export const dataCentres = { TX: 'lcs-tx.korvani.test', ALI: 'lcs-ali.korvani.test' } as const;
export type DataCentre = keyof typeof dataCentres;

/** Tells clients where the service is. It is in no data centre, so that it can answer while one is down. */
const ADDRESS_HOST = 'lcs.korvani.test';

export const SOCKET_PATH = '/elive';

export const paths: Record<Endpoint, string> = {
  pull: '/elive/pull',
  notes: '/elive/notes',
  restore: '/elive/restore',
  signals: '/elive/signals',
  address: '/elive/address',
};

const usual = {
  pingInterval: 5000,
  checkInterval: 20_000,
  ackSyncInterval: 10_000,
  checkNoteInterval: 20_000,
  ackNoteSyncInterval: 5000,
  scsNoteInterval: 1000,
  waitNotetime: 500,
  notePingInterval: 0,
  notePongTimeout: 15_000,
  atsTimerInterval: 60_000,
};

/** Durations in milliseconds; `signAvailableTime` is the moment at which the token expires. */
export type Terms = Partial<typeof usual> & { signAvailableTime?: number };

const DAY = 24 * 3600 * 1000;

export class Ticket {
  readonly token = randomUUID();
  /** When the token expires according to what the client was told. */
  readonly expires: number;
  validUntil: number;

  constructor(
    readonly uid: number,
    readonly centre: DataCentre,
    readonly terms: Terms,
    now: number,
  ) {
    this.expires = this.validUntil = terms.signAvailableTime ?? now + DAY;
  }

  get longConnSign() {
    const { atsTimerInterval, ...intervals } = { ...usual, ...this.terms };
    const host = dataCentres[this.centre];
    const url = (endpoint: Endpoint) => `https://${host}${paths[endpoint]}`;
    const entry = {
      idcTag: this.centre,
      wsHost: host,
      wsPort: 80,
      wssHost: host,
      wssPort: 443,
      scsUrl: paths.pull,
      noteUrl: url('notes'),
      getsignalsUrl: url('signals'),
      getlastsignalUrl: url('restore'),
      atsAddr: `https://${ADDRESS_HOST}${paths.address}`,
      atsTimerInterval,
    };
    return {
      ...intervals,
      connSign: this.token,
      product: 'korvani',
      signAvailableTime: this.expires,
      idc: { idcList: [entry] },
    };
  }
}
