import { APPEARANCE_SCRIPTS } from '../../../../shared/sweep/areas/appearance.js';
import { SETTINGS_SCRIPTS } from '../../../../shared/sweep/areas/settings.js';
import type { ThemeSource } from '../../../../shell/contract.js';
import type { Sweep } from '../sweep.js';
import { json } from '../wording.js';
import { openSettings } from './settings.js';

/** Saves each theme in the settings, the system's last. */
export async function probeTheme(sweep: Sweep) {
  if (!(await openSettings(sweep, 'g:appearance'))) return sweep.fail('theme: the settings have no "Darstellung"');
  const { look } = sweep.stage.shell;
  const settings = sweep.scripts(SETTINGS_SCRIPTS);
  const statuses: string[] = [];
  const save = async (theme: ThemeSource) => {
    if (!(await settings.pickAppearance('theme', theme))) return sweep.fail(`theme: "${theme}" could not be picked`);
    const status = await settings.save();
    statuses.push(status ?? '');
    if (!status?.startsWith('Gespeichert')) return sweep.fail(`theme: saving "${theme}" answered ${json(status)}`);
    await sweep.page.takesTheme(theme === 'system' ? look.dark : theme === 'dark');
    await sweep.page.painted();
    return sweep.scripts(APPEARANCE_SCRIPTS).theme();
  };

  const light = await save('light');
  const dark = await save('dark');
  if (dark) await sweep.capture('einstellungen-darstellung-dunkel', 'einstellungen-darstellung-dunkel');
  const system = await save('system');
  const { theme: themeSource, dark: systemDark } = look;
  sweep.expect([
    [light && !light.dark, `theme: "Hell" does not draw light: ${json(light)}`],
    [dark?.dark, `theme: "Dunkel" does not draw dark: ${json(dark)}`],
    [
      !light || !dark || (light.bgToken !== dark.bgToken && light.mainBackground !== dark.mainBackground),
      `theme: light and dark draw the page in the same colour: ${json({ light, dark })}`,
    ],
    [themeSource === 'system', `theme: back on "System" the theme of the shell is "${themeSource}"`],
    [system?.dark === systemDark, `theme: back on "System" the window does not follow the system: ${json(system)}`],
  ]);
  return { light, dark, system, themeSource, systemDark, statuses };
}
