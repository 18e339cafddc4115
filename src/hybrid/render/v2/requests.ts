import type { PageMessenger } from '../../sharedIPC/messenger';
import type { MessageNameV2 } from '../../sharedIPC/v2/messages';
import type { EV2Reply, RequestTable } from '../../sharedIPC/v2/request';
import type { AnswerV2, RequestNameV2 } from '../../sharedIPC/v2/requests';
import { write } from '../pageConsole';

/** Who asks, as most requests tell it. */
const ids = (): { bwId?: number; bvId?: number } => ({
  bwId: window.ZI2Dodeve?.__browserWindowId__,
  bvId: window.ZI2Dodeve?.__containerId__,
});

type Answers = (...answer: never[]) => void;

/** How a page's methods reach the client. */
export function requestsOf(client: PageMessenger) {
  const ask = <Name extends RequestNameV2>(channel: Name, ...argument: [unknown?]) =>
    client.invoke(channel, ...argument) as Promise<AnswerV2<Name>>;
  const hear = (channel: MessageNameV2, callback?: Answers): void =>
    void client.on(channel, (...answer) => callback?.(...(answer as never[])));

  return {
    ask,
    /** Hears the answers of all calls on the channel, as long as the page lives. */
    hear,
    /** Sends a message that is answered as often as there is something to tell. */
    stream: (channel: MessageNameV2, callback?: Answers, ...payload: [unknown?]): void => {
      client.send(channel, ...payload);
      hear(channel, callback);
    },
  };
}

export type Requests = ReturnType<typeof requestsOf>;

type Method = (...given: unknown[]) => unknown;

/** What a method makes of its arguments and of the client's answer. */
interface Shape {
  /** Makes what is sent. Without it that is the first argument. */
  readonly send?: (...given: unknown[]) => unknown;
  /** What the page gets of the answer: its `data`, or what this function makes of it. */
  readonly gives?: 'data' | ((answer: unknown) => unknown);
  /** What the page gets when the request fails, which is then logged. Without it the page's call fails. */
  readonly otherwise?: unknown;
  /** Names the failure in the log, in place of the method's own name. */
  readonly logName?: string;
}

type Kind = 'bare' | 'signed' | 'plain' | 'empty';
type ShapedRow = { [Name in Kind]: Readonly<Record<Name, string>> & Shape }[Kind];
type MethodRow = ShapedRow | ({ readonly told: string } & Pick<Shape, 'send'>) | { readonly own: string };

/** Has a row for each request that pages have a method for. */
export type MethodTable<Requests extends RequestTable> = {
  readonly [Channel in keyof Requests as Requests[Channel] extends { hidden: true } ? never : Channel]: MethodRow;
};

type DataOf<Answer> = Answer extends EV2Reply<infer Data> ? Data | undefined : unknown;

type Given<Row, Answer> = Row extends { gives: 'data' }
  ? DataOf<Answer>
  : Row extends { gives: (answer: unknown) => infer Result }
    ? Result
    : Answer;

type Otherwise<Row> = Row extends { otherwise: infer Value }
  ? object extends Value
    ? Record<string, never>
    : Value
  : never;

type ArgumentsOf<Row> = Row extends { send: Method }
  ? unknown[]
  : Row extends { signed: string }
    ? [options?: object]
    : Row extends { plain: string }
      ? [argument?: unknown]
      : [];

type MethodOf<Row, Answer> = Row extends { told: string }
  ? (argument?: unknown) => void
  : (...given: ArgumentsOf<Row>) => Promise<Given<Row, Answer> | Otherwise<Row>>;

type NameOf<Row> = Row extends { [Name in Kind | 'told']?: infer Value } ? Value & string : never;

/** The methods that come from a table's rows, as pages see them. */
type MethodsOf<Table> = {
  [Channel in keyof Table & RequestNameV2 as NameOf<Table[Channel]>]: MethodOf<Table[Channel], AnswerV2<Channel>>;
};

/** The functions that a table's rows name as `own`. */
export type OwnMethods<Table> = Record<
  { [Channel in keyof Table]: Table[Channel] extends { own: infer Name extends string } ? Name : never }[keyof Table],
  unknown
>;

/** The page's methods that come from the rows of a table. */
export function methodsOf<Table extends Readonly<Record<string, MethodRow>>>(
  table: Table,
  { ask }: Requests,
): MethodsOf<Table> {
  const methods: Record<string, Method> = {};
  for (const [name, row] of Object.entries<MethodRow>(table)) {
    const channel = name as RequestNameV2;
    if ('own' in row) continue;
    const { send = (first: unknown) => first } = row;
    if ('told' in row) methods[row.told] = (...given) => void ask(channel, send(...given)).catch(() => undefined);
    else if ('bare' in row) methods[row.bare] = shaped(row.bare, row, () => ask(channel, ids()));
    else if ('empty' in row) methods[row.empty] = shaped(row.empty, row, () => ask(channel));
    else if ('plain' in row) methods[row.plain] = shaped(row.plain, row, (...given) => ask(channel, send(...given)));
    else {
      const signed: Method = (...given) => ask(channel, { ...ids(), ...(send(...given) as object) });
      methods[row.signed] = shaped(row.signed, row, signed);
    }
  }
  return methods as MethodsOf<Table>;
}

/** The request, with the page's result made of the client's answer. */
function shaped(name: string, row: Shape, request: Method): Method {
  const { gives, logName = name } = row;
  if (!gives && !('otherwise' in row)) return request;
  return async (...given) => {
    try {
      const answer = await request(...given);
      if (gives === 'data') return (answer as EV2Reply).data;
      return gives ? gives(answer) : answer;
    } catch (error) {
      if (!('otherwise' in row)) throw error;
      if (logName) write(logName, error);
      return row.otherwise;
    }
  };
}
