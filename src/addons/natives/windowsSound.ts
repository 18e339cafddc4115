// Windows has no command for its volume or its default devices, so PowerShell calls the sound service's own interfaces.
import { powerShell } from '@/shell/system/windows';
import { type CommandRunner, runCommand } from './command';

/** Methods are found by their position in an interface. Those that are not called here only fill their position. */
const places = (from: number, to: number): string =>
  Array.from({ length: to - from + 1 }, (_, index) => `void Unused${from + index}();`).join(' ');

const com = (id: string): string => `[ComImport, Guid("${id}"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]`;

const SOUND = `
using System;
using System.Runtime.InteropServices;
${com('A95664D2-9614-4F35-A746-DE8DB63617E6')}
interface IDevices { ${places(1, 1)} IDevice Default(int flow, int role); }
${com('D666063F-1587-4E43-81F1-B948E807363F')}
interface IDevice { [return: MarshalAs(UnmanagedType.IUnknown)] object Open(ref Guid kind, int context, IntPtr settings); }
${com('5CDF2C82-841E-4546-9722-0CF74078229A')}
interface IVolume {
  ${places(1, 4)} void SetLevel(float level, IntPtr cause); ${places(6, 6)} float Level(); ${places(8, 12)} int Muted();
}
${com('F8679F50-850A-41CF-9C72-430F290290C8')}
interface IPolicy { ${places(1, 10)} void Choose([MarshalAs(UnmanagedType.LPWStr)] string device, int role); }
public static class Sound {
  static object Make(string id) { return Activator.CreateInstance(Type.GetTypeFromCLSID(new Guid(id))); }
  static IVolume Speaker() {
    Guid kind = typeof(IVolume).GUID;
    return (IVolume)((IDevices)Make("BCDE0395-E52F-467C-8E3D-C4579291692E")).Default(0, 1).Open(ref kind, 23, IntPtr.Zero);
  }
  public static int Volume() {
    IVolume speaker = Speaker();
    return speaker.Muted() != 0 ? 0 : (int)Math.Round(speaker.Level() * 100);
  }
  public static void SetVolume(int percent) { Speaker().SetLevel(percent / 100f, IntPtr.Zero); }
  public static void Choose(string device) {
    IPolicy policy = (IPolicy)Make("870AF99C-171D-4F9E-AF0D-E63DF40C2BC9");
    for (int role = 0; role < 3; role++) policy.Choose(device, role);
  }
}`;

const LIST_DEVICES =
  "Get-PnpDevice -Class AudioEndpoint -Status OK | ForEach-Object { $_.InstanceId + ' ' + $_.FriendlyName }";

export class WindowsSound {
  constructor(private readonly run: CommandRunner = runCommand) {}

  /** Returns 0 to 100, and 0 while the sound is muted. */
  async get(): Promise<number> {
    const volume = Number.parseInt(await this.call('Volume()'));
    if (Number.isNaN(volume)) throw new Error('no volume');
    return volume;
  }

  set = async (volume: number): Promise<void> => void (await this.call('SetVolume($env:SOUND_VALUE)', String(volume)));

  /** The id says whether it is a microphone or a speaker. */
  choose = async (deviceId: string): Promise<void> => void (await this.call('Choose($env:SOUND_VALUE)', deviceId));

  /** Returns the ids by the names that people see. */
  async devices(): Promise<Record<'microphones' | 'speakers', Record<string, string>>> {
    const lines = [...(await this.script(LIST_DEVICES)).matchAll(/\\(\{0\.0\.([01])\.\S+) (.+)/g)];
    const ofFlow = (wanted: string): Record<string, string> =>
      Object.fromEntries(
        lines.filter(([, , flow]) => flow === wanted).map(([, id, , name]) => [name, id.toLowerCase()]),
      );
    return { microphones: ofFlow('1'), speakers: ofFlow('0') };
  }

  /** Values come from pages, so they are passed in the environment and never become part of the script. */
  private call(method: string, value = ''): Promise<string> {
    return this.script(`Add-Type -TypeDefinition $env:SOUND_CODE; [Sound]::${method}`, {
      SOUND_CODE: SOUND,
      SOUND_VALUE: value,
    });
  }

  private script(text: string, env?: Record<string, string>): Promise<string> {
    return this.run(...powerShell(text), env);
  }
}

export const windowsSound = new WindowsSound();
