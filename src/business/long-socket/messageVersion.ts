import { SCSCacheSetting } from '@/common/system/os/regedit';
import type { SocketParameters } from './declare';
import { log, reasonOf } from './log';
import type { Surroundings } from './surroundings';
import { Timer } from './timers';

/**
 * The store writes its whole file at every change, so the version is saved only after this time. A client that is
 * killed before that gets the signals of this time again.
 */
const SAVE_DELAY = 1000;

/** The version up to which the normal channel has been read at one data centre. */
export class MessageVersion {
  value: number;
  private readonly key: string;
  private readonly saving: Timer;

  constructor(
    private readonly room: SocketParameters,
    private readonly idcTag: string | undefined,
    private readonly world: Surroundings,
  ) {
    this.key = `${room.connectID}_${idcTag}`;
    this.value = parseInt(String(world.store.get(this.key)), 10) || 1;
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
    this.save();
    if (!this.room.needSave2Reg) return;
    this.saveToRegistry().catch((error: unknown) => log.error('cache msgVer error', reasonOf(error)));
  }

  private save(): void {
    const { store } = this.world;
    const isKept = store.together(() => {
      store.set(this.key, this.value);
      // Pages read the version under this key, as they do not know the data centre.
      store.set(this.room.connectID, this.value);
    });
    if (!isKept) log.error('cache msgVer error', this.key);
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
