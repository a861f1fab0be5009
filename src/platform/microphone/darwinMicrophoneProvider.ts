import type { CapturingApp, MicrophoneProvider, ProviderStatus } from '../../core/providers/ports.js';
import { errorText, firstLine } from '../../shared/base/text.js';
import { type HelperFolders, locateHelper } from '../helpers.js';
import { readTool } from '../tools.js';

const MIC_HELPER_NAME = 'mic-helper';

/** The helper answers in milliseconds. */
const LIMITS = { timeoutMs: 4000, maxBytes: 64 * 1024 };

/** Tells whether anybody uses the microphone. macOS does not say who, so the application has no name. */
export class DarwinMicrophoneProvider implements MicrophoneProvider {
  #status: ProviderStatus = { status: 'untested', detail: 'no sample taken yet' };
  #helperPath: string | null = null;

  constructor(private readonly folders: HelperFolders) {}

  status(): ProviderStatus {
    return this.#status;
  }

  async listCapturing(): Promise<readonly CapturingApp[]> {
    if (this.#status.status === 'unsupported') return [];
    this.#helperPath ??= locateHelper(MIC_HELPER_NAME, this.folders);
    if (this.#helperPath === null) {
      this.#status = { status: 'unsupported', detail: `${MIC_HELPER_NAME} was not built into this application` };
      return [];
    }
    let output: string;
    try {
      output = await readTool(this.#helperPath, [], LIMITS);
    } catch (error) {
      this.#status = { status: 'error', detail: errorText(error) };
      throw error;
    }
    const recording = firstLine(output) === '1';
    const detail = recording
      ? 'the input device is running; macOS does not say which application'
      : 'the input device is idle';
    this.#status = { status: 'untested', detail };
    return recording ? [{ processName: '' }] : [];
  }
}
