import { SCSCacheSetting } from '@/common/system/os/regedit';
import type { SocketParameters } from './declare';
import { log, reasonOf } from './log';
import type { Surroundings } from './surroundings';
import { Timer } from './timers';

/** The store is written whole at every change. A client that is killed gets the signals of this last span again. */
const SAVE_DELAY = 1000;

/** How far the normal channel has been read at one data centre. */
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

  /** Takes the service's word, also for a lower version. */
  cacheMsgVerID(id: unknown): void {
    const version = typeof id === 'string' ? Number(id) : id;
    if (typeof version !== 'number' || !Number.isFinite(version) || !version || version === this.value) return;
    this.value = version;
    if (!this.saving.isArmed) this.saving.once(SAVE_DELAY, () => this.save());
  }

  /** At the end of a connection. */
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
      // Pages ask for the version without knowing the data centre.
      store.set(this.room.connectID, this.value);
    });
    if (!isKept) log.error('cache msgVer error', this.key);
  }

  /** For programs other than this one. */
  private async saveToRegistry(): Promise<void> {
    const { registry } = this.world;
    if (!registry) return;
    const suffix = await registry.getRegeditValue(SCSCacheSetting, 'scsMsgSign');
    const name = `${this.room.regCacheID}_${this.idcTag}${suffix}`;
    await registry.setRegeditValue(SCSCacheSetting, { [name]: { value: this.value, type: 'REG_QWORD' } });
  }
}
