const empty = new Set<Port<object>>();

/**
 * Lets a module call another module that imports it. Use a port only for such a circle, and call everything else
 * directly. A port has no default: `src/index/ports.ts` fills it as a whole, or the client does not start.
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
