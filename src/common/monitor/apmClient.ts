import { APM_ORIGIN } from '@/apis';
import { APM } from '@/logger';
import { courier, type Values } from './courier';

export interface ApmSetting extends Values {
  /** The path at which the service takes this client's records. */
  urlkey: string;
}

/** The start makes a handful of records before the client may send any. */
const MOST_EARLY = 100;

/** Sends each record together with facts about the client and the lesson: {…setting, …common values, time, data}. */
export class ApmClient {
  private setting: ApmSetting | undefined;
  private isDebugging = false;
  private common: Values = {};
  private readonly early: Values[] = [];

  constructor(private readonly carrier: Pick<typeof courier, 'post'> = courier) {}

  /** The interval is ignored: a record that waited for it would be lost if the pupil quits after the class. */
  use(setting: ApmSetting, _interval: number, mode: 'debugger' | ''): void {
    this.setting = setting;
    this.isDebugging = mode === 'debugger';
    for (const record of this.early.splice(0)) this.send(setting, record);
  }

  log(text: string): void {
    const record = { time: Date.now(), data: JSON.parse(text) as unknown };
    if (this.setting) this.send(this.setting, record);
    else if (this.early.length < MOST_EARLY) this.early.push(record);
  }

  updateGoldConfig(values: Values): void {
    this.common = { ...this.common, ...values };
  }

  private send({ urlkey, ...identity }: ApmSetting, record: Values): void {
    if (this.isDebugging) APM.debug('record', record.data);
    this.carrier
      .post(APM_ORIGIN + urlkey, { ...identity, ...this.common, ...record }, { 'content-type': 'application/json' })
      .catch((error: Error) => APM.debug('record lost', error.message));
  }
}
