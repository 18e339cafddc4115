import { ref } from 'vue';

export interface View {
  name: string;
  colour: string;
  isHidden: boolean;
}

const colours = ['#f2a65a', '#7cc6e8', '#e88fb0', '#a6d672', '#c6a5f0', '#f0d264'];

/** The views that the room has laid over itself. */
export function useViews() {
  const manager = window.ZI2Dodeve?.bvManager;
  const views = ref<View[]>([]);
  let count = 0;

  /** Adds a view, a little further to the right and lower than the previous one. */
  async function add(type?: 'UIBV'): Promise<void> {
    const place = count % colours.length;
    const [name, colour] = [`${type ? '浮层' : '画面'} ${++count}`, colours[place]];
    const url = new URL(`view?${new URLSearchParams({ name, colour })}`, location.href).href;
    const bounding = { x: 356 + place * 54, y: 48 + place * 54, width: 420, height: 260 };
    await manager?.createBrowserView({ name, url, bounding, type });
    views.value.push({ name, colour, isHidden: false });
  }

  async function raise({ name }: View): Promise<void> {
    await manager?.setTopBrowserView({ name });
  }

  async function toggle(view: View): Promise<void> {
    view.isHidden = !view.isHidden;
    await manager?.setBrowserViewStatus({ name: view.name, status: view.isHidden ? 'hide' : 'show' });
  }

  async function close({ name }: View): Promise<void> {
    views.value = views.value.filter((view) => view.name !== name);
    await manager?.destroyBrowserView({ name });
  }

  return { views, add, raise, toggle, close };
}
