// Takes a pupil from the home page into class rooms and back.
import { onTestFinished } from 'vitest';
import type { School } from '@school/server';
import { type Client, type Program, startClient } from '@test/support/client';
import type { WindowInfo } from '@test/support/control';
import { homeWindow } from '@test/support/home';

export const patience = 60_000;

/** The client waits longer than this for a room, but its time begins before the last room has closed. */
const BLANK_MS = 4000;

export interface RoomQuery {
  lessonId: number | string;
  [name: string]: number | string;
}

const isRoom = ({ url }: WindowInfo): boolean => url.includes('/classroom/') || url.includes('/room-container/');

export class Pupil {
  private constructor(
    readonly school: School,
    readonly client: Client,
    readonly home: WindowInfo,
  ) {}

  static async start(school: School, display?: string, program?: Program): Promise<Pupil> {
    return Pupil.at(school, await startClient({ school, display, program }));
  }

  static at = async (school: School, client: Client): Promise<Pupil> =>
    new Pupil(school, client, await homeWindow(client));

  roomUrl = (query: RoomQuery, path = '/classroom/room'): string =>
    `${this.school.url('course', path)}?${new URLSearchParams({ courseId: '1', ...query } as Record<string, string>)}`;

  /** Enters a class from the home page, with options or with the address of an older room. */
  enter(option: object | string): Promise<unknown> {
    const text = JSON.stringify(typeof option === 'string' ? option : JSON.stringify(option));
    return this.client.run(this.home.pageId, `KCefClient.invokeMethod('GoClassRoom', ${text})`);
  }

  rooms = async (): Promise<WindowInfo[]> => (await this.client.windows()).filter(isRoom);

  isHomeVisible = async (): Promise<boolean> =>
    (await this.client.windows()).some(({ id, visible }) => id === this.home.id && visible);

  /**
   * Watches the home window from now on. The returned function says whether it was ever visible without need: if a new
   * room shows nothing for seconds on a busy machine, the client brings the home window back on purpose until it does.
   */
  watchHome(): () => boolean {
    let wasVisible = false;
    let isNeeded = false;
    let rooms = '';
    let changedAt = performance.now();
    const look = async (): Promise<void> => {
      const visible = (await this.client.windows()).filter((window) => window.visible);
      const isHomeThere = visible.some(({ id }) => id === this.home.id);
      const present = visible.filter(isRoom).map(({ id }) => id);
      if (rooms !== present.join()) {
        rooms = present.join();
        changedAt = performance.now();
      }
      isNeeded = isHomeThere && (isNeeded || performance.now() - changedAt > BLANK_MS);
      wasVisible ||= isHomeThere && !isNeeded;
    };
    // If the test fails, its client ends before this does.
    const timer = setInterval(() => void look().catch(() => undefined), 20);
    onTestFinished(() => clearInterval(timer));
    return () => {
      clearInterval(timer);
      return wasVisible;
    };
  }

  /** Waits until the only open room shows this lesson and the home window is hidden. */
  inRoom = (lessonId: number | string): Promise<WindowInfo> =>
    this.client.waitFor(async () => {
      const [room, ...others] = await this.rooms();
      const isThere = room?.visible && others.length === 0 && room.url.includes(`lessonId=${lessonId}`);
      if (!isThere || (await this.isHomeVisible())) return null;
      return (await this.client.run(room.pageId, 'Boolean(window.ZI2Dodeve && document.body)')) ? room : null;
    }, patience);

  /** Waits until the home window is visible and no room is left. */
  atHome = (): Promise<boolean> =>
    this.client.waitFor(async () => (await this.isHomeVisible()) && (await this.rooms()).length === 0, patience);

  /** Closes the rooms that a failed test has left open. */
  async closeRooms(): Promise<void> {
    for (const { id } of await this.rooms()) await this.client.do('close', { window: id });
    await this.atHome();
  }

  /** Makes a call from the room's page. */
  ask = (room: WindowInfo, call: string): Promise<unknown> =>
    // The page may be closed before it has the answer.
    this.client.run(room.pageId, `void ZI2Dodeve.${call}`).catch(() => undefined);

  leave = (room: WindowInfo): Promise<unknown> => this.ask(room, 'invokeMethod.exitClassRoom()');

  switchTo(room: WindowInfo, query: RoomQuery): Promise<unknown> {
    const option = JSON.stringify({ enter: this.roomUrl(query), switchRoom: true });
    return this.ask(room, `invokeMethod.goClassRoom(${JSON.stringify(option)})`);
  }
}
