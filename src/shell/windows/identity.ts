import koffi from 'koffi';
import { WINDOWS_APPLICATION_ID } from '../../shared/config/distribution.js';
import { ComObject, guid, method } from '../../win32/com.js';
import { shell32 } from '../../win32/library.js';
import { RegistryKey } from '../../win32/registry.js';
import { ProgramPaths } from '../common/paths.js';
import { commandLineOf } from './commandLine.js';

koffi.struct('PROPERTYKEY', { group: koffi.array('uint8', 16), id: 'uint32' });
/** A `PROPVARIANT` that holds a text. */
koffi.struct('TEXTVARIANT', { kind: 'uint16', text: 'str16', unused: 'void *' });

const SetCurrentProcessExplicitAppUserModelID = shell32('int SetCurrentProcessExplicitAppUserModelID(str16 id)');
const SHGetPropertyStoreForWindow = shell32(
  'int SHGetPropertyStoreForWindow(void *window, void *interfaceId, _Out_ void **store)',
);
const SET_VALUE = method('IPropertyStore.SetValue', 6, 'PROPERTYKEY *key, TEXTVARIANT *value');

export const IID_IPropertyStore = '886d8eeb-8cf2-4446-8d02-cdba1dbdcf99';
export const APP_USER_MODEL = '9f4c2855-9f79-4b39-a8d0-e1d42de1d5f3';
const PROPERTY = { relaunchCommand: 2, relaunchIcon: 3, relaunchName: 4, id: 5 };
const VT_LPWSTR = 31;

const PROGRAM_NAME = 'Orvane Novlet';

/** The paths, and who the program is for the task bar and the notifications. */
export class WindowsIdentity extends ProgramPaths {
  #applicationId = WINDOWS_APPLICATION_ID;

  override setIdentity(name: string, windowsIdSuffix = ''): void {
    super.setIdentity(name);
    this.#applicationId = WINDOWS_APPLICATION_ID + windowsIdSuffix;
    SetCurrentProcessExplicitAppUserModelID(this.#applicationId);
  }

  /** Without this entry a notice is headed by the bare id. */
  nameNotices(): void {
    new RegistryKey(`Software\\Classes\\AppUserModelId\\${this.#applicationId}`).setText('DisplayName', PROGRAM_NAME);
  }

  /** Gives a window of the browser a button with our logo; otherwise it would count as one of the browser's own. */
  applyTaskbarIdentity(window: bigint, icoPath: string): void {
    using store = ComObject.from('SHGetPropertyStoreForWindow', (out) =>
      SHGetPropertyStoreForWindow(window, guid(IID_IPropertyStore), out),
    );
    this.writeInto(store, icoPath);
  }

  writeInto(store: ComObject, icoPath: string): void {
    const set = (id: number, text: string) =>
      store.call(SET_VALUE, { group: guid(APP_USER_MODEL), id }, { kind: VT_LPWSTR, text });
    set(PROPERTY.relaunchCommand, commandLineOf(this.startCommand()));
    set(PROPERTY.relaunchIcon, `${icoPath},0`);
    set(PROPERTY.relaunchName, this.packaged ? PROGRAM_NAME : `${PROGRAM_NAME} (Entwicklung)`);
    // Last: the task bar reads the others when this one changes.
    set(PROPERTY.id, this.packaged ? this.#applicationId : `${this.#applicationId}.dev`);
  }
}
