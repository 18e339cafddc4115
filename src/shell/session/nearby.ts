import { BlockList, isIP } from 'node:net';

const nearby = new BlockList();
const networks = ['0.0.0.0/8', '10.0.0.0/8', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12', '192.168.0.0/16'];
for (const [network, bits] of [...networks, '::/127', 'fc00::/7', 'fe80::/10'].map((one) => one.split('/'))) {
  nearby.addSubnet(network, Number(bits), isIP(network) === 6 ? 'ipv6' : 'ipv4');
}

/** Whether an address names this machine or one of the network around it. */
export function isNearby(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const name = new URL(address).hostname.replace(/^\[|\]$|\.$/g, '');
  const version = isIP(name);
  if (version) return nearby.check(name, version === 6 ? 'ipv6' : 'ipv4');
  return /(^|\.)local(host)?$/.test(name) || !name.includes('.');
}
