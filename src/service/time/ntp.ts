// Asks time servers (RFC 5905, client mode) how far the local clock is off.
import { randomBytes } from 'node:crypto';
import { createSocket } from 'node:dgram';
import { parsePlace, routeTo } from '@/common/network/transport/route';

const PORT = 123;
const SAMPLES = 6;
const PATIENCE = 5000;

/** Milliseconds from 1900, where time servers begin to count, to 1970. */
const EPOCH = 2_208_988_800_000;

/** Version 4, mode 3 (client). */
const HEAD = 0x23;
const LENGTH = 48;
const SERVER_MODE = 4;
const UNSYNCHRONISED = 3;

const millis = (packet: Buffer, at: number): number =>
  packet.readUInt32BE(at) * 1000 + (packet.readUInt32BE(at + 4) * 1000) / 2 ** 32 - EPOCH;

/** Returns how far the local clock is off, or nothing if the packet is no answer to this question. */
function offsetIn(packet: Buffer, nonce: Buffer, sent: number, received: number): number | undefined {
  if (packet.length < LENGTH || !packet.subarray(24, 32).equals(nonce)) return undefined;
  const [head, stratum] = packet;
  if ((head & 7) !== SERVER_MODE || head >> 6 === UNSYNCHRONISED || stratum === 0 || stratum > 15) return undefined;
  return (millis(packet, 32) - sent + (millis(packet, 40) - received)) / 2;
}

function sample(server: string, patience: number): Promise<number> {
  const named = parsePlace(server, PORT);
  const { host, port } = routeTo(named.host, named.port);
  // Servers send this time stamp back unread, so a random one shows that an answer belongs to this question.
  const nonce = randomBytes(8);
  const question = Buffer.alloc(LENGTH);
  question[0] = HEAD;
  nonce.copy(question, 40);
  return new Promise((resolve, reject) => {
    const socket = createSocket(host.includes(':') ? 'udp6' : 'udp4').unref();
    const sent = Date.now();
    let isOpen = true;
    const end = (settle: () => void) => {
      if (!isOpen) return;
      isOpen = false;
      clearTimeout(timer);
      socket.close();
      settle();
    };
    const timer = setTimeout(() => end(() => reject(new Error(`${server} does not tell the time`))), patience).unref();
    socket.on('error', (error) => end(() => reject(error)));
    socket.on('message', (packet) => {
      const offset = offsetIn(packet, nonce, sent, Date.now());
      if (offset !== undefined) end(() => resolve(offset));
    });
    socket.send(question, port, host);
  });
}

/** Returns the current time from the middle one of the servers' answers, so that one wrong clock does no harm. */
export async function askNtp(servers: readonly string[], patience = PATIENCE): Promise<Date> {
  const asked = Array.from({ length: SAMPLES }, (_, index) => sample(servers[index % servers.length], patience));
  const results = await Promise.allSettled(asked);
  const offsets = results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []));
  if (offsets.length === 0) throw new Error('no time server answers', { cause: results });
  offsets.sort((a, b) => a - b);
  return new Date(Date.now() + offsets[offsets.length >> 1]);
}
