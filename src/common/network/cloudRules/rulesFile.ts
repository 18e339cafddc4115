import { existsSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { APP_LOCAL_TEMP_PATH } from '@/config/paths';
import { CloudRulesTmpKey } from '@/enum/net';
import { DoubleCloudLog } from '@/logger';
import { removal } from '@/shell/system/disk';
import { errorJson, messageOf } from '@/utils/errors';
import { writeWhole } from '@/utils/writeWhole';
import type { RuleEntry } from './ruleList';

export const DOUBLE_CLOUDE_RETRY_MAX_COUNT = 3;

interface RulesRecord {
  rule: { from: string; group: RuleEntry[] }[];
}

const emptyRecord = (): RulesRecord => ({
  rule: [
    { from: CloudRulesTmpKey.Noctil, group: [] },
    { from: CloudRulesTmpKey.Course, group: [] },
  ],
});

/**
 * Joins neighbours with the same domain: each entry also gets the patterns of the next one, and the last entry is left
 * out. For three in a row this leaves two entries, and the readers of the file expect exactly that.
 */
function mergeNeighbours(entries: readonly RuleEntry[]): RuleEntry[] {
  return entries.flatMap((entry, index) => {
    const next = entries[index + 1];
    if (next?.domain === entry.domain) return [{ ...entry, patterns: [...entry.patterns, ...next.patterns] }];
    return entries[index - 1]?.domain === entry.domain ? [] : [entry];
  });
}

/**
 * The file from which the native parts read the rules. It has one group for the time before class and one for the open
 * class.
 */
export class RulesFile {
  /** How many writes have failed in a row. */
  private counter = 0;
  /** Writes run one after the other, so that the last call decides what the file contains. */
  private last: Promise<void> = Promise.resolve();

  constructor(private readonly path = join(APP_LOCAL_TEMP_PATH, 'rules.tmp')) {}

  /** Replaces one of the two groups. */
  wirteRulesFile(entries: readonly RuleEntry[], type: CloudRulesTmpKey): Promise<void> {
    const write = this.last.then(() => this.write(entries, type));
    this.last = write.catch(() => {});
    return write;
  }

  exists = (): boolean => existsSync(this.path);

  private async write(entries: readonly RuleEntry[], type: CloudRulesTmpKey): Promise<void> {
    const index = type === CloudRulesTmpKey.Course ? 1 : 0;
    const name = `${index === 1 ? '课中' : '课前'}规则 - ${this.path}`;
    const isNew = !this.exists();
    if (isNew) DoubleCloudLog.debug(`wirteRulesFile - 本地磁盘没有 rule.tmp 文件 - ${this.path}`);
    try {
      const text = isNew ? '' : await this.read();
      if (text === undefined) return;
      const record = text === '' ? emptyRecord() : (JSON.parse(text) as RulesRecord);
      if (record.rule.length !== 2) throw new Error('the two groups are missing');
      record.rule[index].group = mergeNeighbours(entries);
      await mkdir(dirname(this.path), { recursive: true });
      await writeWhole(this.path, JSON.stringify(record));
      this.counter = 0;
      DoubleCloudLog.info(`wirteRulesFile - ${isNew ? '创建' : '更新'} rule.tmp 文件并写入${name}`);
    } catch (error) {
      DoubleCloudLog.error('wirteRulesFile - error ', messageOf(error));
      if (++this.counter > DOUBLE_CLOUDE_RETRY_MAX_COUNT) return;
      await rm(this.path, removal);
      await this.write(entries, type);
    }
  }

  private async read(): Promise<string | undefined> {
    try {
      return await readFile(this.path, 'utf8');
    } catch (error) {
      DoubleCloudLog.error('wirteRulesFile - rules.tmp 文件读取失败', errorJson(error));
      return undefined;
    }
  }
}

export const rulesFile = new RulesFile();
