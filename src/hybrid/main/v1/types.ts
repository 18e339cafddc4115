import type { Sender } from '@/shell';
import type { MethodNameV1, PayloadV1, RepliesV1, ReplyNameV1, ReplyToV1 } from '../../sharedIPC/v1/methods';

/** How a page names itself: by its window's id or, in frames and before it knows the id, by its address. */
export type FromId = number | string;

/** A page's request. Its handler replies at most once, and only with a reply that the request's row names. */
export interface RequestEvent<Replies extends ReplyNameV1 = ReplyNameV1> {
  readonly sender: Sender;
  /** Records get the field `fromid`; do not set it. */
  reply<Name extends Replies>(name: Name, payload: RepliesV1[Name]): void;
  /** Replies {errNo: 1, errMsg} under the first reply name of the request, if it has one. */
  refuse(errMsg: string): void;
}

/** When a handler fails, the failure is logged and the page hears nothing. */
export type HandlerV1<Name extends MethodNameV1> = (
  event: RequestEvent<ReplyToV1<Name>>,
  args: readonly [fromid: FromId, payload: PayloadV1<Name>],
) => void | Promise<void>;

/** One handler for each method of the contract. */
export type HandlersV1 = { [Name in MethodNameV1]: HandlerV1<Name> };
