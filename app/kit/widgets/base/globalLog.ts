// Records of what the pupil learns, which the client's logger plug-in keeps.
import { random } from 'lodash-es';
import { createNaClModule, type PluginElement } from './embeds';
import { pupilId } from './log';
import { define } from './registry';

export interface LearningRecord {
  /** The product's area. */
  pid?: string;
  event?: string;
  data?: Record<string, unknown>;
}

/** Writes to one element of the logger plug-in, which is created for the first record. */
export class LearningLog {
  private element?: PluginElement;

  send({ pid = '', event = '', data = {} }: LearningRecord = {}, t = Date.now()): void {
    if (!this.element) {
      this.element = createNaClModule({ type: 'log' });
      this.post('setUid', { uid: pupilId() });
    }
    this.post('log', { logId: `${t}${random(1, 100)}`, pid, event, t, data });
  }

  private post(method: string, parameters: object): void {
    this.element?.postMessage?.(JSON.stringify({ method, parameters }));
  }
}

export const globalLog = new LearningLog();

define('win-common:widget/common/global-log/global-log', () => globalLog);
