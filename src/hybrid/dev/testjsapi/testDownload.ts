import { write } from '../../render/pageConsole';
import { themeSample } from './samples';

const invokeMethod = window.ZI2Dodeve!.invokeMethod!;

/** Does something only in the view named "room". */
export function testTheme(): void {
  if (window.ZI2Dodeve?.__browserViewName__ !== 'room') return;
  void invokeMethod.downloadThemeV2(themeSample);
  write('test download theme v2');
}
