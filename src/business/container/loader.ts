import type { Rect } from '@/shell';
import type { ContainerConfig, ViewHandle } from './types';

export type LoadRequest = Rect &
  Pick<ContainerConfig, 'mainWindow' | 'name' | 'sourceType' | 'zIndex' | 'urlSearch' | 'parentBVName'> & {
    url: string;
  };

/** Opens the place in which a container's page runs. */
export interface ContainerLoader {
  load(request: LoadRequest): ViewHandle;
}

/** Opens a view of the room window, on top of the other views. */
export class BvLoader implements ContainerLoader {
  load({ mainWindow, x, y, width, height, ...options }: LoadRequest): ViewHandle {
    const view = mainWindow.addBrowserView({ ...options, bounding: { x, y, width, height } });
    if (!view) throw new Error('the room has no window');
    if ('errMsg' in view) throw view.errMsg;
    const { id } = view;
    mainWindow.setTopBrowserView(options.name);
    return {
      page: mainWindow.getBrowserViewWebContent({ id })!,
      remove: () => void mainWindow.destroyBrowserView({ id }),
    };
  }
}

export const bvLoader = new BvLoader();
