const empty = new Set<Port<object>>();

/**
 * The way by which a module calls one that imports it. Only for such a circle: whatever lies below is simply called.
 * A port has no default. It is filled as a whole, in `src/index/ports.ts`, or the client does not start.
 */
export class Port<Members extends object> {
  private members: Members | undefined;

  constructor(readonly name: string) {
    empty.add(this);
  }

  fill(members: Members): void {
    this.members = members;
    empty.delete(this);
  }

  get(): Members {
    if (!this.members) throw notFilled([this]);
    return this.members;
  }
}

const notFilled = (ports: Port<object>[]): Error =>
  new Error(`Nobody has filled the port of: ${ports.map(({ name }) => name).join(', ')}`);

export function checkPorts(): void {
  if (empty.size > 0) throw notFilled([...empty]);
}
