import { saveConfig } from '../../core/config/configFile.js';
import { validateConfigPayload } from '../../core/ipc/configPayload.js';
import { failureText } from '../../core/ipc/failureText.js';
import { createSerialQueue } from '../../shared/base/serialQueue.js';
import type { TrackerConfig } from '../../shared/config/schema.js';
import type { ApplyConfigResult, RuntimeHost } from '../runtimeHost.js';

export type WriteResult =
  ({ readonly ok: true } & ApplyConfigResult) | { readonly ok: false; readonly message: string };

/** Everything that changes `config.json` while the program runs goes through here, one change after the other. */
export class ConfigWriter {
  // A change that began during another would merge into the outdated configuration and save it over the newer file.
  readonly #queue = createSerialQueue();

  constructor(private readonly host: RuntimeHost) {}

  /** The configuration as the file has it. */
  get saved(): TrackerConfig {
    return this.host.config;
  }

  /** Runs a change when all earlier ones are in effect. */
  change<Result>(step: (saved: TrackerConfig) => Promise<Result>): Promise<Result> {
    return this.#queue(() => step(this.saved));
  }

  /** Checks, writes and applies a configuration. Belongs into a step of `change`, like `write`. */
  async persist(candidate: TrackerConfig): Promise<WriteResult> {
    const checked = validateConfigPayload(candidate);
    if (checked.ok) return this.write(checked.config);
    return { ok: false, message: checked.issues.map(({ path, message }) => `${path}: ${message}`).join('; ') };
  }

  /** Writes and applies a configuration that was checked. It stays written whatever becomes of the rest. */
  async write(config: TrackerConfig): Promise<WriteResult> {
    try {
      saveConfig(config, this.host.userDataPath);
    } catch (error) {
      const what = { de: 'config.json konnte nicht geschrieben werden', en: 'config.json could not be written' };
      return { ok: false, message: failureText(what, error) };
    }
    return { ok: true, ...(await this.host.applyConfig(config)) };
  }
}
