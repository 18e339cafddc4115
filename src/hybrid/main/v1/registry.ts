import type { MethodNameV1 } from '../../sharedIPC/v1/methods';
import { notThereYet } from '../notThereYet';
import { awaited } from './awaited';
import { handlers } from './handlers';
import type { HandlersV1, RequestEvent } from './types';

/** The handlers that exist. */
const ready = handlers satisfies Partial<HandlersV1>;

/** Compiles only while no method is among both. */
const missing: readonly Exclude<MethodNameV1, keyof typeof ready>[] = awaited;

type Refusing = (event: Pick<RequestEvent, 'refuse'>) => void;

const later = Object.fromEntries(
  missing.map((name): [string, Refusing] => [name, (event) => event.refuse(notThereYet(name))]),
) as Record<(typeof awaited)[number], Refusing>;

/** Compiles only while every method of the contract is among one of them. */
export const handlersV1: HandlersV1 = { ...ready, ...later };
