// Reads facts about device, browser and network from the user agent.

const platforms: [string, RegExp][] = [
  ['android', /Android|Adr/],
  ['ipad', /iPad/],
  ['iphone', /iPhone/],
  ['windows', /Windows/],
  ['mac', /Mac/],
];

export const platformOf = (agent: string): string => platforms.find(([, mark]) => mark.test(agent))?.[0] ?? 'others';

export function systemVersionOf(agent: string): string {
  const after = (pattern: RegExp): string => pattern.exec(agent)?.[1] ?? 'unknown';
  if (/\bMac/i.test(agent)) return after(/(?:iPhone OS|CPU OS|iPad OS|Mac OS X) ([\d_.]+)/i).replaceAll('_', '.');
  if (agent.includes('Android')) return after(/Android ([\d.]+)/);
  if (agent.includes('Windows')) return `${after(/Windows NT (\d+)/)}_${/win64|x64|wow64/i.test(agent) ? 64 : 32}bit`;
  return 'other';
}

/** The first match counts. Each row has a name, a pattern for the version, and a pattern that excludes the row. */
const kernels: [string, RegExp, RegExp?][] = [
  ['edge', /Edge\/(\d+)/i],
  ['ie', /(?:MSIE |rv:)(\d+)/i, /Firefox/i],
  ['chrome', /(?:Chrome|CriOS)\/(\d+)/i],
  ['safari', /Safari\/(\d+)/i, /Chrome/i],
  ['firefox', /Firefox\/(\d+)/i],
];

export function kernelOf(agent: string, documentMode?: number): string {
  for (const [name, version, unless] of kernels) {
    const number = version.exec(agent)?.[1];
    if (number && !unless?.test(agent)) return `${name}_${(['edge', 'ie'].includes(name) && documentMode) || number}`;
  }
  return 'other';
}

export function networkOf(agent: string): string {
  const word = /NetType\/(\w+)/.exec(agent)?.[1].toLowerCase().replace('3gnet', '3g') ?? '';
  return ['wifi', '5g', '4g', '3g', '2g'].includes(word) ? word : 'others';
}
