import { isEmpty, mapKeys } from 'lodash-es';
import { isDev } from '@/config/devMode';
import { MARK_POINT_TYPE_ENUM } from '@/config/businessConfig';
import { runtimeConfig } from '@/config/runtimeConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { APM } from '@/logger';
import { isObject } from '@/utils/kinds';
import { registerMarkPoint } from '../application/marks/markPoint';
import { ApmClient } from './apmClient';
import type { Values } from './courier';
import { sysname } from './tracing';
import { UpLoad } from './upLoad';

const INTERVAL_MS = 30_000;

/** Measuring must not break what it measures. */
function guarded(failure: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error(failure, error);
  }
}

/** Reports how the client and its pages perform, as measuring points. */
export class APMTool {
  private static _instance: APMTool | undefined;
  private _pointCommonData: Values = {};

  constructor(private readonly client: Pick<ApmClient, keyof ApmClient> = new ApmClient()) {}

  static getInstance(): APMTool {
    return (this._instance ??= new APMTool());
  }

  /** Points and the regular performance records are sent only after this call. */
  async _bootstrap(info?: Values): Promise<true> {
    this._pointCommonData = {};
    guarded('APM start error', () => {
      const uid = memoryData.get(MemoryKey.UID);
      APM.info('_bootstrap', uid);
      const setting = {
        uid: String(uid ?? ''),
        lessonid: '',
        version: runtimeConfig.appVersion,
        vcversion: String(runtimeConfig.appVersionCode),
        anname: runtimeConfig.appName,
        urlkey: '/eleind',
        origintype: 'electron',
        sysname,
      };
      this.client.use({ ...setting, ...info }, INTERVAL_MS, isDev ? 'debugger' : '');
      UpLoad.startDetection();
    });
    this._setupFEPoint();
    return true;
  }

  _setupFEPoint(): void {
    registerMarkPoint(MARK_POINT_TYPE_ENUM.APM, (type, mark) => this._handleFELog(type, mark));
  }

  /** Adds values that all records carry besides their own. */
  _updateCommonArgs(params: Values): void {
    APM.info('_updateCommonArgs', params);
    guarded('APM common values error', () => this.client.updateGoldConfig({ ...params }));
  }

  /** Adds fields that all points carry besides their own. An empty record removes all of them. */
  _updatePointCommonData(params: Values): void {
    this._pointCommonData = isEmpty(params) ? {} : { ...this._pointCommonData, ...params };
  }

  _SyncCommonArgs(baseCommonData: Values, pointCommonData?: Values): void {
    this._updateCommonArgs(baseCommonData);
    if (pointCommonData) this._updatePointCommonData(pointCommonData);
  }

  /** Sends a record as it is. */
  _log2APM(record: object): void {
    guarded('APM log error', () => this.client.log(JSON.stringify(record)));
  }

  /** Sends a point. The name of each field gets the point's name in front. */
  _log2APMV2(record: { point: string } & Values): void {
    const { point, ...fields } = { ...this._pointCommonData, ...record };
    this._log2APM({ point, ...mapKeys(fields, (_value, name) => `${point}_${name}`) });
  }

  _handleFELog(_type: string, mark: unknown): void {
    if (isObject(mark) && isObject(mark.data)) this._log2APM(mark.data);
  }
}

export const apmTool = APMTool.getInstance();
