import { getThemeFileById, getThemePath } from '@/business/download/themeLookup';
import { doubleCloud } from '@/common/network';
import { runtimeConfig } from '@/config/runtimeConfig';
import { host } from '@/shell';
import { LessonChannel } from '../sharedIPC/lessonServices';

const services = {
  runtimeConfig: () => runtimeConfig,
  getAllRules: () => doubleCloud.getAllRules(),
  getThemePath,
  getThemeFileById,
};

function call(_sender: unknown, name: unknown, ...args: unknown[]): unknown {
  if (!Object.hasOwn(services, String(name))) throw new Error(`no service ${String(name)}`);
  return Reflect.apply(services[name as keyof typeof services], null, args);
}

/** Gives the lesson's data in pages what it finds in the main process only. */
export function startLessonServices(): void {
  host.messages.handleSync(LessonChannel.NOW, call);
  host.messages.handle(LessonChannel.LATER, call);
}
