// A time server for tests, on this machine only. Its clock is wrong by `offset` milliseconds.
import { createSocket, type RemoteInfo } from 'node:dgram';

export interface NtpServer {
  /** "127.0.0.1:port" */
  address: string;
  /** How often it was asked. */
  asked: number;
  close(): void;
}

const EPOCH = 2_208_988_800_000;

function stamp(packet: Buffer, at: number, time: number): void {
  const seconds = (time + EPOCH) / 1000;
  packet.writeUInt32BE(Math.floor(seconds), at);
  packet.writeUInt32BE(Math.floor((seconds % 1) * 2 ** 32), at + 4);
}

/** `change` can damage the answer before it is sent. */
export async function startNtpServer(offset = 0, change: (answer: Buffer) => void = () => {}): Promise<NtpServer> {
  const socket = createSocket('udp4');
  await new Promise<void>((done) => socket.bind(0, '127.0.0.1', done));
  const server = { address: `127.0.0.1:${socket.address().port}`, asked: 0, close: () => void socket.close() };
  socket.on('message', (question: Buffer, from: RemoteInfo) => {
    server.asked++;
    const answer = Buffer.alloc(48);
    // The answer of a server, in version 4, that is one hop away from a reference clock.
    answer[0] = 0x24;
    answer[1] = 2;
    question.copy(answer, 24, 40, 48);
    stamp(answer, 32, Date.now() + offset);
    stamp(answer, 40, Date.now() + offset);
    change(answer);
    socket.send(answer, from.port, from.address);
  });
  return server;
}
