import { lstatSync, mkdirSync, readdirSync, rmdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { removalSync, takeNameSync } from '@/shell/system/disk';
import { type KeptFolders, unlessKept } from '../file/guard';
import type { Job } from './jobs';

/** Moves files, and can undo all of it. */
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

  /** Moves something out of the way. It is deleted at the end, even if it is a folder whose name a new file takes. */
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
    // A link to a folder counts as a file, so nothing is written to where it leads.
    const stats = lstatSync(present, { throwIfNoEntry: false });
    if (stats?.isDirectory() && entry.isDirectory()) {
      merge(fresh, present, moves);
      continue;
    }
    if (stats) moves.putAside(present);
    moves.move(fresh, present);
  }
}

/** Returns the folder whose content is needed. With `lift`, this is the only entry, if that is a folder. */
function contentOf(folder: string, lift: boolean): string {
  const [first, ...others] = lift ? readdirSync(folder, { withFileTypes: true }) : [];
  return first?.isDirectory() && others.length === 0 ? join(folder, first.name) : folder;
}

/**
 * Moves the content of a new folder into the target. The target keeps its other files unless `replace` is set. Only
 * names change, so this is quick and needs no space. If it fails, everything is as it was.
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
