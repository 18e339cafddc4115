// The page's side of a container: the client calls hooks, and waits until the page reports that each is done.
import { client } from '../client';
import { type Signal, Told } from '../wire';

/** The fields of a hook's record that this course-ware reads. */
export interface HookParams {
  resourceUrl: string;
  interactSourcePath: string;
  signoData: Signal;
}

type Hooks = Partial<Record<'BOOTSTRAP' | 'UPDATE' | 'RESET', (params: HookParams) => void | Promise<void>>>;

export const tellRoom = (event: string, data: object = {}): void => client.invokeEmitOn.emit(event, data, 'room');

export async function resource<Content>(address: string): Promise<Content> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`no course-ware at ${address}`);
  return (await answer.json()) as Content;
}

export function runContainer(name: string, hooks: Hooks): void {
  const finished = (hookName: string): void => client.invokeMethod.hookFinished({ hookName });
  Object.assign(window, {
    __CONTAINER_SDK__: {
      async triggerHook(hook: keyof Hooks, params: HookParams): Promise<void> {
        try {
          await hooks[hook]?.(params);
          if (hook === 'BOOTSTRAP') tellRoom(Told.ready, { name });
        } catch (error) {
          console.warn(error);
          tellRoom(Told.failed);
        }
        // Reported after a failure as well, since the next signal waits for it.
        finished(hook);
      },
    },
    receiveSignal: () => {},
    signalRecover: () => client.invokeMethod.recoverFinished(),
  });
  finished('LOAD');
}
