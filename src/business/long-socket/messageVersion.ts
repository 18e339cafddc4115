import { SCSCacheSetting } from '@/common/system/os/regedit';
import type { SocketParameters } from './declare';
import { log, reasonOf } from './log';
import type { Surroundings } from './surroundings';
import { Timer } from './timers';

/** Pages hear of every change in the store, so the version is saved only after this time. */
const SAVE_DELAY = 1000;

/** The version before the first signal of a lesson. */
const FIRST = 1;

/**
 * The version up to which this lecture has read the normal channel at one data centre. Each lecture reads from the
 * beginning, so that a pupil who comes back sees what the class has shown so far. The saved version is for others.
 */
export class MessageVersion {
  value = FIRST;
  private readonly key: string;
  private readonly saving: Timer;

  constructor(
    private readonly room: SocketParameters,
    private readonly idcTag: string | undefined,
    private readonly world: Surroundings,
  ) {
    this.key = `${room.connectID}_${idcTag}`;
    this.saving = new Timer(world.clock);
  }

  /** Accepts every version that the service names, even a lower one. */
  cacheMsgVerID(id: unknown): void {
    const version = typeof id === 'string' ? Number(id) : id;
    if (typeof version !== 'number' || !Number.isFinite(version) || !version || version === this.value) return;
    this.value = version;
    if (!this.saving.isArmed) this.saving.once(SAVE_DELAY, () => this.save());
  }

  /** Saves the version at the end of a connection. */
  keep(): void {
    this.saving.cancel();
    if (this.value === FIRST) return;
    this.save();
    if (!this.room.needSave2Reg) return;
    this.saveToRegistry().catch((error: unknown) => log.error('cache msgVer error', reasonOf(error)));
  }

  private save(): void {
    const { store } = this.world;
    store.soon(() => {
      store.set(this.key, this.value);
      // Pages read the version under this key, as they do not know the data centre.
      store.set(this.room.connectID, this.value);
    });
  }

  /** Other programs read the version from the registry. */
  private async saveToRegistry(): Promise<void> {
    const { registry } = this.world;
    if (!registry) return;
    const suffix = await registry.getRegeditValue(SCSCacheSetting, 'scsMsgSign');
    const name = `${this.room.regCacheID}_${this.idcTag}${suffix}`;
    await registry.setRegeditValue(SCSCacheSetting, { [name]: { value: this.value, type: 'REG_QWORD' } });
  }
}
