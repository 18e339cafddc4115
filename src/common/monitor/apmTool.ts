import { keepRecord } from './records';

type Values = Record<string, unknown>;

/** Measuring points of the client's performance. */
export const apmTool = {
  /** Starts the package that sends the points. */
  _bootstrap: async (_info?: Values): Promise<true> => true,
  /** What every record says besides its own values. */
  _updateCommonArgs: (params: Values): void => keepRecord('apmTool._updateCommonArgs', params),
  _updatePointCommonData: (params: Values): void => keepRecord('apmTool._updatePointCommonData', params),
  _SyncCommonArgs(baseCommonData: Values, pointCommonData?: Values): void {
    this._updateCommonArgs(baseCommonData);
    if (pointCommonData) this._updatePointCommonData(pointCommonData);
  },
  /** A record as it is. */
  _log2APM: (record: Values): void => keepRecord('apmTool._log2APM', record),
  /** A point with its fields. */
  _log2APMV2: (point: { point: string } & Values): void => keepRecord('apmTool._log2APMV2', point),
};
