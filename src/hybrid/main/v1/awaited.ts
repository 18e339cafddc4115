import type { MethodNameV1 } from '../../sharedIPC/v1/methods';

/** Methods whose part of the client is still to come. */
export const awaited = [] as const satisfies readonly MethodNameV1[];
