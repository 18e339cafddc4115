import { resolve } from 'node:path';

export interface CommandLine {
  /** Runtime file to use in place of the installation's own. */
  runtime?: string;
  /** Folder below which the client keeps everything. */
  data?: string;
  headless: boolean;
  control: boolean;
  /** The runtime file is that of the demo school, where nobody reads the client's logs. */
  demo?: boolean;
  /** All other arguments, in their order. */
  rest: string[];
}

/**
 * Makes paths absolute at once, because the client changes its working folder while it starts. Arguments after "--" are
 * never options, because they may come from a link, which anybody can write.
 */
export function parseCommandLine(args: readonly string[]): CommandLine {
  const line: CommandLine = { headless: false, control: false, rest: [] };
  for (let at = 0; at < args.length; at++) {
    const name = args[at];
    if (name === '--') {
      line.rest.push(...args.slice(at + 1));
      break;
    }
    if (name === '--headless' || name === '--control' || name === '--demo') {
      line[name.slice(2) as 'headless' | 'control' | 'demo'] = true;
    } else if (name === '--runtime' || name === '--data') {
      const value = args[++at];
      if (!value || value.startsWith('--')) throw new Error(`${name} needs a path`);
      line[name === '--runtime' ? 'runtime' : 'data'] = resolve(value);
    } else {
      line.rest.push(name);
    }
  }
  return line;
}

export const commandLine: Readonly<CommandLine> = parseCommandLine(process.argv.slice(2));

/** Options that make another process of the client use the same runtime file, whatever its working folder is. */
export const runtimeOption: readonly string[] = [
  ...(commandLine.runtime ? ['--runtime', commandLine.runtime] : []),
  ...(commandLine.demo ? ['--demo'] : []),
];
