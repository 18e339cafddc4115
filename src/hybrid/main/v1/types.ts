import type { Sender } from '@/shell';
import type { MethodNameV1, PayloadV1, RepliesV1, ReplyNameV1, ReplyToV1 } from '../../sharedIPC/v1/methods';

/** How a page names itself: by its window's id or, in frames and before it knows the id, by its address. */
export type FromId = number | string;

/** A page's request, to which its handler answers: at most once, and only where the contract names a reply. */
export interface RequestEvent<Replies extends ReplyNameV1 = ReplyNameV1> {
  readonly sender: Sender;
  /** Records get the field `fromid`; do not set it. */
  reply<Name extends Replies>(name: Name, payload: RepliesV1[Name]): void;
  /** The answer to what cannot be done: {errNo 1, errMsg} under the method's reply name, where it has one. */
  refuse(errMsg: string): void;
}

/** A failure is logged, and the page hears nothing. */
export type HandlerV1<Name extends MethodNameV1> = (
  event: RequestEvent<ReplyToV1<Name>>,
  args: readonly [fromid: FromId, payload: PayloadV1<Name>],
) => void | Promise<void>;

/** One handler for each method of the contract. */
export type HandlersV1 = { [Name in MethodNameV1]: HandlerV1<Name> };
