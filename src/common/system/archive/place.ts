import { lstatSync, mkdirSync, readdirSync, rmdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { removalSync, takeNameSync } from '@/shell/system/disk';
import { type KeptFolders, unlessKept } from '../file/guard';
import type { Job } from './jobs';

/** Moves that can be taken back. */
class Moves {
  private readonly done: [from: string, to: string][] = [];

  constructor(
    private readonly aside: string,
    private readonly kept: KeptFolders,
  ) {}

  move(from: string, to: string): void {
    takeNameSync(from, to);
    this.done.push([from, to]);
  }

  /** What is put aside is deleted in the end, a folder whose name a file takes too. */
  putAside(path: string): void {
    this.move(unlessKept(path, this.kept), join(this.aside, String(this.done.length)));
  }

  takeBack(): void {
    for (const [from, to] of this.done.reverse()) takeNameSync(to, from);
  }
}

function merge(from: string, to: string, moves: Moves): void {
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    const [fresh, present] = [join(from, entry.name), join(to, entry.name)];
    // A link to a folder counts as a file: nothing is written behind it.
    const stats = lstatSync(present, { throwIfNoEntry: false });
    if (stats?.isDirectory() && entry.isDirectory()) {
      merge(fresh, present, moves);
      continue;
    }
    if (stats) moves.putAside(present);
    moves.move(fresh, present);
  }
}

/** The folder whose content is wanted: the only entry, when that is a folder and lifting is asked for. */
function contentOf(folder: string, lift: boolean): string {
  const [first, ...others] = lift ? readdirSync(folder, { withFileTypes: true }) : [];
  return first?.isDirectory() && others.length === 0 ? join(folder, first.name) : folder;
}

/**
 * Gives the content of a new folder its place in the target, which keeps its other files unless it is replaced. Only
 * names change, so that this takes no room and ends soon; when it fails, everything is as it was.
 */
export function place({ folder, target, lift, replace, kept }: Job & { do: 'place' }): void {
  const content = contentOf(folder, lift);
  const present = lstatSync(target, { throwIfNoEntry: false });
  if (!present) {
    takeNameSync(content, target);
  } else {
    const aside = `${folder}-old`;
    mkdirSync(aside);
    const moves = new Moves(aside, kept);
    try {
      if (replace) {
        moves.putAside(target);
        moves.move(content, target);
      } else {
        merge(content, target, moves);
      }
    } catch (error) {
      moves.takeBack();
      rmdirSync(aside);
      throw error;
    }
    rmSync(aside, removalSync);
  }
  rmSync(folder, removalSync);
}
