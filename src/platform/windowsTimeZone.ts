import { kernel32, textIn } from '../win32/library.js';
import { readTool } from './tools.js';

const GetDynamicTimeZoneInformation = kernel32('uint32 GetDynamicTimeZoneInformation(_Out_ void *zone)');

/** Places in a `DYNAMIC_TIME_ZONE_INFORMATION`, in bytes. */
const ZONE = { keyName: 172, daylightDisabled: 428, size: 432 };
const LIMITS = { timeoutMs: 20_000, maxBytes: 4096 };
const PRINT_ZONE = 'new Intl.DateTimeFormat().resolvedOptions().timeZone';

/** On Windows Node.js never asks for the zone again, but it takes one that it is told by name. */
export class WindowsTimeZone {
  #setting: string;

  constructor(private readonly readSetting = systemSetting) {
    this.#setting = readSetting();
  }

  /** Moves this process into the zone of the machine if that has changed. After a failure the next call tries again. */
  async catchUp(): Promise<void> {
    const setting = this.readSetting();
    if (setting === this.#setting) return;
    // Windows has names of its own for the zones; a Node.js that has just started knows the usual one.
    const name = (await readTool(process.execPath, ['-p', PRINT_ZONE], LIMITS)).trim();
    // A zone without a name would become UTC.
    if (!['undefined', 'Etc/Unknown'].includes(name)) process.env['TZ'] = name;
    // The zone stays. The variable would pin it for every program that this one starts, its own successor included.
    delete process.env['TZ'];
    this.#setting = setting;
  }
}

/** What the user has chosen: the zone, and whether the clock follows its summer time. */
function systemSetting(): string {
  const zone = Buffer.alloc(ZONE.size);
  GetDynamicTimeZoneInformation(zone);
  return `${textIn(zone.subarray(ZONE.keyName, ZONE.daylightDisabled))} ${zone[ZONE.daylightDisabled]}`;
}
