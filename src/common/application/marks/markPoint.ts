type Processor = (type: string, data: unknown) => void;

/** Takes marks that pages send to whoever processes their type. */
export class MarkPointManager {
  private readonly markType = new Map<string, Processor>();

  /** A later processor takes the place of the earlier one. */
  register(key: string, fn: Processor): void {
    this.markType.set(key, fn);
  }

  unregister(key: string): void {
    this.markType.delete(key);
  }

  /** Offered to other modules; the client itself does not call it. */
  removeAllRegister(): void {
    this.markType.clear();
  }

  /** A mark that nobody processes is dropped, and a processor's failure is no matter of the page. */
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
export const setup = (): void => {};
