import { kernel32, textBuffer, textIn } from '../../win32/library.js';
import { RegistryKey } from '../../win32/registry.js';
import { ThemedLook } from '../common/themedLook.js';

const GetUserPreferredUILanguages = kernel32(
  'int GetUserPreferredUILanguages(uint32 form, _Out_ uint32 *count, _Out_ void *names, _Inout_ uint32 *length)',
);
const GetUserDefaultLocaleName = kernel32('int GetUserDefaultLocaleName(_Out_ void *name, int length)');

const MUI_LANGUAGE_NAME = 8;
const LONGEST_LIST = 1_024;
const COLOURS = new RegistryKey('Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize');

export class WindowsLook extends ThemedLook {
  languages(): readonly string[] {
    const names = textBuffer(LONGEST_LIST);
    if (!GetUserPreferredUILanguages(MUI_LANGUAGE_NAME, [0], names, [LONGEST_LIST])) return [];
    return names
      .toString('utf16le')
      .split('\0')
      .filter((name) => name !== '');
  }

  regionalFormat(): string | undefined {
    const name = textBuffer(LONGEST_LIST);
    // Behind an underscore stands an order of sorting, as in `de-DE_phoneb`.
    return GetUserDefaultLocaleName(name, LONGEST_LIST) ? textIn(name).split('_')[0] : undefined;
  }

  /** Reads which colours the user chose for programs. */
  refresh(): void {
    try {
      this.setSystemDark(COLOURS.bytes('AppsUseLightTheme')?.[0] === 0);
    } catch {
      // A choice that may not be read is none: the colours stay.
    }
  }
}
