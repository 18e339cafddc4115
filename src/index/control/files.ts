import { decompress } from '@/common/system/file';
import { closeMode, openMode } from '@/common/application/pageTools/eyeProtection';
import { getScreenShot } from '@/common/application/pageTools/screenshot';
import { host } from '@/shell';

type Args = Record<string, unknown>;

const pageOf = ({ page }: Args) => host.remote.page(page as number);

/** What the client does with files and pictures, for the driver. */
export const fileCommands = {
  unpack: ({ archive, target, ignoreBase }: Args) =>
    decompress(archive as string, target as string, { ignoreBase: ignoreBase as boolean }),
  eyeCare: ({ on, seconds, ...args }: Args) =>
    on ? openMode(pageOf(args), '', seconds as number) : closeMode(pageOf(args)),
  shoot: async ({ options, ...args }: Args) =>
    (await getScreenShot({ page: pageOf(args) }, options as Parameters<typeof getScreenShot>[1])).filePath,
};
