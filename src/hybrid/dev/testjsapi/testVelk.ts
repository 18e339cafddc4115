import { write } from '../../render/pageConsole';

/** Asks the file manager of the first generation for the client's folders, and has it write a file. */
export default function testVelk(path = 'D:/samples/velk.txt'): void {
  const files = new window.top!.KCefClient!.FileManager();
  files.getPCPathConfig({}, (answer) => {
    const { data } = answer as { data?: { APP_DESKTOP_PATH?: string } };
    write(`${data?.APP_DESKTOP_PATH}/velk`);
    files.writeFile({ path, content: 'written by a probe', config: {} }, (written) => write('writeFile', written));
  });
}
