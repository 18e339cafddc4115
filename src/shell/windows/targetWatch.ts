import type { Pipe } from '../browser/pipe';

/**
 * Tells when the browser loses a window, because its process has ended or a person has closed it. That can happen at
 * any moment, even before it is known which of the browser's targets belong to the window.
 */
export class TargetWatch {
  /** Resolves when one of the targets is lost. */
  readonly lost: Promise<void>;
  end!: () => void;
  private readonly own = new Set<string>();
  private readonly early = new Set<string>();

  constructor(pipe: Pipe) {
    this.lost = new Promise((done) => (this.end = done));
    const hear = ({ targetId }: { targetId: string }): void => {
      if (this.own.has(targetId)) this.end();
      else this.early.add(targetId);
    };
    const notices = [pipe.on('Target.targetCrashed', hear), pipe.on('Target.targetDestroyed', hear)];
    void this.lost.then(() => notices.forEach((off) => off()));
  }

  add(...targetIds: string[]): void {
    for (const id of targetIds) {
      this.own.add(id);
      if (this.early.has(id)) this.end();
    }
  }
}
