import { tellWholePage } from '@/common/application/windows/wholePage';
import type { Sender } from '@/shell';
import { type MethodV1, unfilteredReplies } from '../../sharedIPC/v1/methods';
import type { Refusal } from '../../sharedIPC/contract';
import { AssignCallBackData } from './commonMethods';
import type { FromId, RequestEvent } from './types';

/** The context of one request. Answers go to the frame that asks, or to its whole page where their name says so. */
export function requestEvent(sender: Sender, fromid: FromId, { reply = {} }: MethodV1): RequestEvent {
  const answer = (name: string, payload: unknown): void => {
    if (unfilteredReplies.has(name)) tellWholePage(sender.page, name, payload);
    else sender.reply(name, AssignCallBackData(fromid, payload));
  };
  return {
    sender,
    reply: answer,
    refuse(errMsg) {
      const [name] = Object.keys(reply);
      if (name) answer(name, { errNo: 1, errMsg } satisfies Refusal);
    },
  };
}
