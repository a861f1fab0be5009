import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LinuxMicrophoneProvider } from '../../../src/platform/microphone/linuxMicrophoneProvider.js';
import { toolFolder } from '../../support/standIn.js';

/** As the sound server's tool lists its streams; translated on a desktop that is not asked for English. */
const LISTING = `if [ "$LC_ALL" != C.UTF-8 ] || [ -n "$LANGUAGE" ]; then echo "Quellausgabe #12"; exit; fi
if [ "$*" = 'list short sources' ]; then
  printf '0\\tspeakers.monitor\\tmodule-null-sink.c\\n1\\tmic\\tmodule-null-source.c\\n'; exit
fi
cat <<'END'
Source Output #12
	Driver: protocol-native.c
	Owner Module: 9
	Source: 1
	Properties:
		application.name = "Slack"
		application.process.id = "321"
		application.process.binary = "slack"

Source Output #13
	Source: 4 <alsa_output.pci-0000_00_1f.3.analog-stereo.monitor>
	Properties:
		application.process.binary = "recorder"

Source Output #14
	Source: 1
	Properties:
		application.name = "Firefox"
		application.process.id = "0"

Source Output #15
	Source: 1

Source Output #16
	Source: 0
	Properties:
		application.process.binary = "pacat"
END`;

test('programs that read from a microphone are listed, on a German desktop too', async (t) => {
  const tools = toolFolder(t);
  process.env['LANGUAGE'] = 'de';
  tools.write('pactl', LISTING);
  const provider = new LinuxMicrophoneProvider();
  assert.deepEqual(await provider.listCapturing(), [{ processName: 'slack', pid: 321 }, { processName: 'Firefox' }]);
  assert.equal(provider.status().detail, 'pactl: 2 source output(s) from a microphone');

  tools.write('pactl', 'echo "Connection failure: Connection refused" >&2; exit 1');
  await assert.rejects(provider.listCapturing(), { message: 'pactl: Connection failure: Connection refused' });
  process.env['PATH'] = '/nonexistent';
  assert.deepEqual(await provider.listCapturing(), []);
  assert.equal(provider.status().status, 'unsupported');
});
