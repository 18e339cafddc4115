import type { PageMessenger } from '../../sharedIPC/messenger';
import type { AnswerV2 } from '../../sharedIPC/v2/answers';
import type { MessageNameV2 } from '../../sharedIPC/v2/messages';
import type { RequestNameV2 } from '../../sharedIPC/v2/requests';
import { ids } from './ids';

type Answers = (...answer: never[]) => void;

/** How a page's methods reach the client. */
export function requestsOf(client: PageMessenger) {
  const ask = <Name extends RequestNameV2>(channel: Name, ...argument: [unknown?]) =>
    client.invoke(channel, ...argument) as Promise<AnswerV2<Name>>;
  const hear = (channel: MessageNameV2, callback?: Answers): void =>
    void client.on(channel, (...answer) => callback?.(...(answer as never[])));

  return {
    ask,
    /** The argument goes as it is. */
    plain:
      <Name extends RequestNameV2>(channel: Name) =>
      (argument?: unknown) =>
        ask(channel, argument),
    /** The ids of the page, and the options over them. */
    signed:
      <Name extends RequestNameV2>(channel: Name) =>
      (options?: object) =>
        ask(channel, { ...ids(), ...options }),
    /** Hears the answers of all calls on the channel, as long as the page lives. */
    hear,
    /** A message that is answered as often as there is something to tell. */
    stream: (channel: MessageNameV2, callback?: Answers, ...payload: [unknown?]): void => {
      client.send(channel, ...payload);
      hear(channel, callback);
    },
  };
}

export type Requests = ReturnType<typeof requestsOf>;
