import { keepRecord } from './records';

/** Values that follow a pupil's way through the client's start. */
export class Tracing {
  private static readonly TackingData: Record<string, unknown> = {};
  private static readonly began = new Map<string, number>();

  /** "s" begins to time a module; "e" keeps the seconds since then under its name. */
  static time(moduleName: string, type: 's' | 'e'): void {
    if (type === 's') {
      this.began.set(moduleName, Date.now());
      return;
    }
    this.TackingData[moduleName] = (Date.now() - (this.began.get(moduleName) ?? NaN)) / 1000;
    this.began.delete(moduleName);
  }

  static getTackingData(): Record<string, unknown> {
    return this.TackingData;
  }

  static setTackingData(moduleName: string, val: unknown): void {
    this.TackingData[moduleName] = val;
    keepRecord('Tracing.setTackingData', moduleName, val);
  }
}
