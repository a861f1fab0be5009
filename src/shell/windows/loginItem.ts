import { RegistryKey } from '../../win32/registry.js';
import type { ShellLoginItem, StartCommand } from '../contract.js';
import { commandLineOf } from './commandLine.js';

const RUN = new RegistryKey('Software\\Microsoft\\Windows\\CurrentVersion\\Run');
/** Where the system's settings and the task manager note that the user has switched an entry off. */
const APPROVED = new RegistryKey('Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\StartupApproved\\Run');

export class WindowsLoginItem implements ShellLoginItem {
  constructor(private readonly name: () => string) {}

  get(command: StartCommand): boolean {
    const isSwitchedOff = (APPROVED.bytes(this.name())?.[0] ?? 0) % 2 === 1;
    return !isSwitchedOff && RUN.text(this.name())?.toLowerCase() === commandLineOf(command).toLowerCase();
  }

  set(on: boolean, command: StartCommand): void {
    if (on) RUN.setText(this.name(), commandLineOf(command));
    else RUN.remove(this.name());
    APPROVED.remove(this.name());
  }
}
