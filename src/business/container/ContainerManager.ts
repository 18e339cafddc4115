/*
 * Keeps containers in a map under generated ids and offers lookup and two ways of removal. Both
 * ways end in `removeContainer`, which deletes the entry and then releases the container; the one
 * with destroy first waits for the destroy hook to end.
 */
import { ContainerManagerLog as log } from '@/logger';
import { IdGenerator } from '@/utils/IdGenerator';
import { messageOf } from '@/utils/errors';
import { Container } from './Container';
import type { ContainerConfig } from './types';

type MakeContainer = (id: string, config: ContainerConfig) => Container;

/** The containers of the open room, in the order in which they were added. */
export class ContainerManager {
  private static instance: ContainerManager | undefined;

  private readonly ids = new IdGenerator('container_');
  private readonly containers = new Map<string, Container>();

  constructor(private readonly make: MakeContainer = (id, config) => new Container(id, config)) {}

  static getInstance(): ContainerManager {
    return (this.instance ??= new ContainerManager());
  }

  get containerList(): Container[] {
    // A copy, so that `reset` can delete entries from the map while it walks the list.
    return [...this.containers.values()];
  }

  addContainer(config: ContainerConfig): Container | undefined {
    try {
      const container = this.make(this.ids.getNewId(), config);
      this.containers.set(container.id, container);
      return container;
    } catch (error) {
      log.error('addContainer', messageOf(error));
      return undefined;
    }
  }

  /** Removes a container without telling its page. The view stays. */
  removeContainer(which: string | Container): boolean {
    const container = this.find(which);
    if (!container) return false;
    this.containers.delete(container.id);
    container.release();
    return true;
  }

  /** Rejects if the page does not answer. The container stays then. */
  async removeContainerWithDestroy(which: string | Container): Promise<boolean> {
    const container = this.find(which);
    if (!container) return false;
    await container.promisedDestroy();
    // Another call may have removed the container during the wait. Then this does nothing, and the
    // result is still true.
    this.removeContainer(container);
    return true;
  }

  getContainerById(id: string): Container | undefined {
    return this.containers.get(id);
  }

  getContainerByName(name: unknown): Container | undefined {
    // If several containers share a name, the one added first is found.
    return this.containerList.find((container) => container.name === name);
  }

  /** Returns whether a container shows a page of this package. */
  isShown(tid: unknown): boolean {
    // A tid given as '12' matches 12. A container that shows nothing has null, which equals no
    // number, not even the 0 that a null tid becomes.
    return this.containerList.some((container) => container.isAlive && container.shownTid === Number(tid));
  }

  async reset(withDestroy = false): Promise<void> {
    for (const container of this.containerList) {
      // One after the other: if a destroy rejects, the loop ends, and this container and the later
      // ones stay in the map.
      if (withDestroy) await this.removeContainerWithDestroy(container);
      else this.removeContainer(container);
    }
  }

  private find(which: string | Container): Container | undefined {
    return this.containers.get(typeof which === 'string' ? which : which.id);
  }
}

export const containerManager = ContainerManager.getInstance();
export default containerManager;
