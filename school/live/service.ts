// The live service without its network. `network.ts` connects it to real sockets and requests.
import { LiveRoom } from './room';
import { paths, SOCKET_PATH, type Ticket } from './tickets';
import { type Clock, type Endpoint, frames, type Peer, recordIn, type Signal, type Wire } from './types';

type Fields = Record<string, unknown>;

const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms).unref();
    return () => clearTimeout(timer);
  },
};

export const endpointAt = (path: string): Endpoint | undefined =>
  (Object.keys(paths) as Endpoint[]).find((endpoint) => paths[endpoint] === path);

/** A body is JSON, JSON after "data=", or a form, whatever its header says. */
function fieldsOf(body: string): Fields {
  const json = body.replace(/^data=/, '');
  return json.startsWith('{') ? recordIn(json) : Object.fromEntries(new URLSearchParams(body));
}

const REFUSED = { errNo: 1, err_no: 1 };

/** Everything that a neighbour sends looks like a signal of the teacher's, whatever he is asked. */
const falseFrame = (signal: Signal) => ({ sig_no: frames.push, msg_list: [signal] });

/** Answers with one item that names the containers, or with none if there is nothing to restore. */
function restoreAnswer({ history, restored }: LiveRoom): object {
  const record = { data: JSON.stringify({ interact_contain_id: restored }) };
  const item = { signal_id: history.lastNoteId, msg_data: JSON.stringify(record) };
  return { errNo: 0, data: { max_signal_id: history.lastNoteId, msg_list: restored.length > 0 ? [item] : [] } };
}

export class LiveService {
  private readonly rooms = new Map<number, LiveRoom>();

  constructor(
    private readonly keepsRecords = true,
    private readonly clock = systemClock,
  ) {}

  /** Returns the room. It is created when it is asked for the first time. */
  room(liveRoomId: number): LiveRoom {
    const room = this.rooms.get(liveRoomId) ?? new LiveRoom(liveRoomId, this.clock, this.keepsRecords);
    this.rooms.set(liveRoomId, room);
    return room;
  }

  /** Returns the function to call when the socket has opened, or undefined if the socket is refused. */
  admit(url: URL): ((wire: Wire) => Peer) | undefined {
    const holder = url.pathname === SOCKET_PATH ? this.holderOf(url.searchParams.get('secsign')) : undefined;
    if (!holder) return undefined;
    const { room, ticket } = holder;
    const scheme = url.protocol === 'wss:' ? 'wss' : 'ws';
    if (!room.admits(ticket, scheme, url.hostname)) return undefined;
    const { neighbour } = room.faults;
    if (scheme === 'ws' && neighbour) {
      return (wire) => {
        wire.send(JSON.stringify(falseFrame(neighbour)));
        return { receive() {}, closed() {} };
      };
    }
    return (wire) => room.join(ticket, wire);
  }

  /** Returns the answer to a request, or undefined if the request must stay without one. */
  answer(endpoint: Endpoint, url: URL, body: string): object | undefined {
    const fields = fieldsOf(body);
    const holder = this.holderOf(fields.secsign ?? fields.token ?? url.searchParams.get('secsign'));
    // Only the restore request has no token. Its answer contains no signals.
    const room =
      endpoint === 'restore'
        ? [...this.rooms.values()].find(({ channelId }) => channelId === fields.streamid)
        : holder?.room;
    if (!room) return REFUSED;
    room.hear(holder?.ticket.uid ?? Number(fields.from_uid), endpoint, fields);
    const { neighbour, deadHost, request } = room.faults;
    if (url.protocol === 'http:' && neighbour) return falseFrame(neighbour);
    if (url.hostname === deadHost || request?.(endpoint)) return undefined;
    if (endpoint === 'restore' || !holder) return restoreAnswer(room);
    if (endpoint === 'address') return { err_no: 0, data: JSON.stringify(room.renew(holder.ticket).longConnSign) };
    if (!room.isValid(holder.ticket)) return REFUSED;
    if (endpoint === 'pull') return room.history.messagesAfter(fields.cur_ver_id);
    if (endpoint === 'notes') return room.history.notesAfter(fields.signal_id);
    return { errNo: 0, data: room.history.notesOf([fields.container_ids].flat(), Number(fields.pull_id)) };
  }

  private holderOf(token: unknown): { room: LiveRoom; ticket: Ticket } | undefined {
    for (const room of this.rooms.values()) {
      const ticket = room.ticketOf(String(token));
      if (ticket) return { room, ticket };
    }
    return undefined;
  }
}
