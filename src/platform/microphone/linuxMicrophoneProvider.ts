import type { CapturingApp, MicrophoneProvider, ProviderStatus } from '../../core/providers/ports.js';
import { errorText } from '../../shared/base/text.js';
import { readTool, ToolError } from '../tools.js';

const LIMITS = { timeoutMs: 8000, maxBytes: 4 * 1024 * 1024 };

/** A stream that reads from a sound source. Unknown texts are empty. */
export interface SourceOutputEntry {
  readonly index: number;
  /** The source's index, on some systems with its name. */
  readonly source: string;
  readonly applicationName: string;
  readonly processBinary: string;
  readonly processId: number | null;
}

/** Lists who reads from a microphone by asking the sound server, PulseAudio or PipeWire. */
export class LinuxMicrophoneProvider implements MicrophoneProvider {
  #status: ProviderStatus = { status: 'untested', detail: 'no sample taken yet' };

  status(): ProviderStatus {
    return this.#status;
  }

  async listCapturing(): Promise<readonly CapturingApp[]> {
    if (this.#status.status === 'unsupported') return [];
    let apps: CapturingApp[];
    try {
      const entries = parseSourceOutputs(await readTool('pactl', ['list', 'source-outputs'], LIMITS));
      // A stream tells its source by the index alone.
      const sources = entries.length === 0 ? '' : await readTool('pactl', ['list', 'short', 'sources'], LIMITS);
      apps = toCapturingApps(entries, parseSourceNames(sources));
    } catch (error) {
      if (error instanceof ToolError && error.failure === 'missing') {
        this.#status = { status: 'unsupported', detail: 'pactl is not installed (PulseAudio or PipeWire-Pulse)' };
        return [];
      }
      this.#status = { status: 'error', detail: errorText(error) };
      throw error;
    }
    this.#status = { status: 'untested', detail: `pactl: ${apps.length} source output(s) from a microphone` };
    return apps;
  }
}

function parseSourceOutputs(text: string): SourceOutputEntry[] {
  // Every stream begins with its number on a line of its own.
  const [, ...blocks] = text.split(/^[^\S\r\n]*Source Output #(?=\d+[^\S\n]*$)/m);
  return blocks.map((block) => {
    const [index = '', ...lines] = block.split(/\r?\n/).map((line) => line.trim());
    const property = (name: string) => propertyValue(lines.findLast((line) => line.startsWith(name)));
    const processId = Number.parseInt(property('application.process.id'), 10);
    return {
      index: Number(index),
      source:
        lines
          .findLast((line) => /^source:\s/i.test(line))
          ?.slice('source:'.length)
          .trim() ?? '',
      applicationName: property('application.name'),
      processBinary: property('application.process.binary'),
      processId: processId > 0 ? processId : null,
    };
  });
}

/** The name of each source by its index: the first two fields of a line. */
function parseSourceNames(text: string): Map<string, string> {
  return new Map(
    text.split('\n').map((line) => {
      const [index = '', name = ''] = line.split('\t');
      return [index, name];
    }),
  );
}

function toCapturingApps(
  entries: readonly SourceOutputEntry[],
  sourceNames: ReadonlyMap<string, string>,
): CapturingApp[] {
  return entries.flatMap(({ source, processBinary, applicationName, processId }) => {
    const processName = processBinary || applicationName;
    // What the speakers play is no microphone: watching a video would become a meeting.
    if (processName === '' || isMonitorSource(sourceNames.get(source) ?? source)) return [];
    return { processName, ...(processId !== null && { pid: processId }) };
  });
}

function isMonitorSource(source: string): boolean {
  return /\.monitor\b/i.test(source);
}

/** `name = "value"` */
function propertyValue(line = ''): string {
  const [, value = ''] = /=\s*(.*)$/s.exec(line) ?? [];
  return value.replace(/^"|"$/g, '').trim();
}
