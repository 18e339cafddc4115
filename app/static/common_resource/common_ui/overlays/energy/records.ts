import { clamp } from 'lodash-es';

export interface GroupEnergy {
  groupId: number;
  groupName: string;
  score: number;
  /** The score that fills the bar. */
  totalScore?: number;
}

export interface EnergyGroupRecord extends Omit<GroupEnergy, 'totalScore'> {
  /** The points gained at the latest update. */
  addScore: number;
  isOwn: boolean;
  /** Missing for the pupil's own group, and when all colours are used. */
  color?: string;
  percent: number;
  /** 0 is the best rank. Groups with equal scores share a rank, and the next group gets the next number. */
  rankIndex: number;
}

const PALETTE = ['#e77f59', '#5cf1d1', '#c05af1', '#55aaff', '#94e373'];

/** Keeps the groups' scores during one round. */
export class EnergyRecords {
  private readonly records = new Map<string, EnergyGroupRecord>();
  private readonly colours = [...PALETTE];

  /** Returns the board's rows from top to bottom. */
  update(groups: GroupEnergy[], ownGroupId: number | undefined): EnergyGroupRecord[] {
    const rows = groups.map((group) => this.take(group, String(group.groupId) === String(ownGroupId)));
    rows.sort((a, b) => b.score - a.score || Number(b.isOwn) - Number(a.isOwn));
    const scores = [...new Set(rows.map(({ score }) => score))];
    return rows.map((row) => ({ ...row, rankIndex: scores.indexOf(row.score) }));
  }

  private take({ groupId, groupName, score, totalScore }: GroupEnergy, isOwn: boolean): EnergyGroupRecord {
    const percent = totalScore ? clamp(Math.floor((score * 100) / totalScore), 0, 100) : 0;
    const known = this.records.get(String(groupId));
    // Energy only grows, so a lower score is outdated.
    if (known)
      return score < known.score ? known : Object.assign(known, { addScore: score - known.score, score, percent });
    const color = isOwn ? undefined : this.colours.shift();
    const record = { groupId, groupName, score, percent, isOwn, color, addScore: 0, rankIndex: 0 };
    this.records.set(String(groupId), record);
    return record;
  }
}
