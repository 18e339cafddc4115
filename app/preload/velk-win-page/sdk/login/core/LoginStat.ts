/*
 * Reports steps by loading an image whose address carries the data, so no answer is read. The one
 * shared instance lays each record over its stored fields, which begin with the page's `fr` and
 * `lastfrom` and take in whatever `setConfig` is given.
 */
import { settings } from '../settings';
import type { Fields } from './types';
import { assign, formsParams, getQuery } from './utils';

/** The steps of signing in, as the statistics service names them. */
export const beacons = {
  phoneField: 'JC_C2_1_2',
  codeField: 'JC_C2_2_2',
  getCode: 'JC_C2_3_2',
  codeSent: 'JC_C2_4_2',
  imageShown: 'JC_C2_5_1',
  imageField: 'JC_C2_6_2',
  ticketPassed: 'JC_C2_7_2',
  signedIn: 'JC_C2_8_2',
} as const;

class LoginStat {
  sendData: Fields = { fr: getQuery('fr') ?? '', lastfrom: getQuery('lastfrom') ?? '' };

  setConfig(params: Fields): void {
    this.sendData = assign(this.sendData, params);
  }

  send(record: { name: string }): void {
    const host = settings.statHosts[Math.floor(Math.random() * settings.statHosts.length)];
    new Image().src = `${location.protocol}//${host}/napi/stat/addnoticev1?${formsParams(assign(this.sendData, record))}`;
  }
}

export const loginStat = new LoginStat();
