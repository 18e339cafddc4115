/** Makes ids from a prefix and a number that counts from 1. */
export class IdGenerator {
  private counter = 0;

  constructor(private readonly prefix: string) {}

  getNewId(): string {
    return `${this.prefix}${++this.counter}`;
  }

  /** @offered */
  setId(counter: number): void {
    this.counter = counter;
  }
}
