export type CrashRecord = Record<'source' | 'version' | 'uid' | 't' | 'log_id', string>;

export interface Tally {
  /** The version or the user's id. */
  key: string;
  total: number;
  plugin: number;
  client: number;
  /** The version in the last record. */
  version: string;
  t: string;
}

export interface Day {
  /** The number of records from all sources. */
  records: number;
  /** The versions, in the order of their first record. */
  versionList: string[];
  versions: Tally[];
  users: Tally[];
}

type Table = Record<string, Tally>;

/** "9.3.0_580" counts as "9.3.0". */
function versionOf(text: string): string {
  const [first] = text.split('_');
  return first.length >= 4 ? first : text;
}

function add(table: Table, key: string, version: string, { log_id, t }: CrashRecord): void {
  const tally = (table[key] ??= { key, total: 0, plugin: 0, client: 0, version, t });
  tally.total++;
  tally[String(log_id).includes('electron') ? 'client' : 'plugin']++;
  Object.assign(tally, { version, t });
}

/** Entries with equal totals keep the order of the object's keys: whole numbers first, then the others as they came. */
const ranked = (table: Table): Tally[] => Object.values(table).sort((a, b) => b.total - a.total);

export function tally(records: readonly CrashRecord[]): Day {
  const [versions, users] = [Object.create(null) as Table, Object.create(null) as Table];
  const versionList = new Set<string>();
  for (const record of records.filter(({ source }) => source === 'win_stu')) {
    const version = versionOf(String(record.version));
    versionList.add(version);
    add(versions, version, version, record);
    // Developers count only once they have used a released version.
    if (record.uid in users || !version.includes('dev')) add(users, record.uid, version, record);
  }
  return { records: records.length, versionList: [...versionList], versions: ranked(versions), users: ranked(users) };
}
