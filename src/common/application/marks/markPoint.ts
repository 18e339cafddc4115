type Processor = (type: string, data: unknown) => void;

/** Hands each mark that a page sends to the processor of its type. */
export class MarkPointManager {
  private readonly markType = new Map<string, Processor>();

  /** A later processor replaces the earlier one. */
  register(key: string, fn: Processor): void {
    this.markType.set(key, fn);
  }

  /** @offered */
  unregister(key: string): void {
    this.markType.delete(key);
  }

  /** @offered */
  removeAllRegister(): void {
    this.markType.clear();
  }

  /** Drops marks that have no processor. The page does not learn of a processor's failure. */
  handleMarkPoint(type: string, config: unknown): void {
    try {
      this.markType.get(type)?.(type, config);
    } catch (error) {
      console.error('MarkPointManager error', (error as Error).message);
    }
  }
}

const markPoint = new MarkPointManager();
export default markPoint;

export const registerMarkPoint = (type: string, fn: Processor): void => markPoint.register(type, fn);
export const handleMarkPoint = (type: string, data: unknown): void => markPoint.handleMarkPoint(type, data);
/** @offered */
export const setup = (): void => {};
