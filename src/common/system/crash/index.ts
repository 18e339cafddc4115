import { isOn } from '@/common/application/flags';
import { hear } from '@/common/application/mayCall';
import { apiInfo } from '@/common/network/simple/apiInfo';
import { requestFactory } from '@/common/network/simple/requestFactory';
import { studentAppConfig } from '@/config/studentAppConfig';
import { CrashNodeLog as log } from '@/logger';
import type { HostWindow } from '@/shell';
import { tryCatchDecorator } from '@/utils/decorators';
import { errorJson } from '@/utils/errors';

interface CrashWindows {
  readonly crashDataBw: HostWindow | undefined;
  createCrashDataBw(): HostWindow;
}

/** The main side of the crash viewer, a tool for the school's testers. */
export class CrashQueryService {
  private searches = 0;

  constructor(private readonly windows: CrashWindows) {}

  init(): void {
    this._create();
    this._query();
  }

  @tryCatchDecorator()
  _create(): void {
    if (isOn(studentAppConfig._get('crashView'))) this.windows.createCrashDataBw();
  }

  @tryCatchDecorator()
  _query(): void {
    hear('searchCrashData', (sender, day) => {
      if (sender.page !== this.windows.crashDataBw?.page) return;
      const search = ++this.searches;
      recordsOf(day).then(
        // Otherwise the late answer to an earlier search would be shown under the date of the latest one.
        (records) => search === this.searches && sender.reply('searchCras_UPDATE_DATA', records),
        (error: unknown) => log.error('searchCrashData', errorJson(error)),
      );
    });
  }
}

async function recordsOf(day: unknown): Promise<unknown[]> {
  const { month, date } = day as Record<string, unknown>;
  const query = { log_index: String(month), log_date: String(date) };
  const { data } = await requestFactory.get<{ data?: unknown }>(apiInfo.crashDataUrl.url, query);
  if (!Array.isArray(data)) throw new Error('the answer holds no list');
  return data as unknown[];
}
