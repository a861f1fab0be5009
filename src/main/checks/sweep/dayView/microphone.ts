import { MICROPHONE_SCRIPTS } from '../../../../shared/sweep/dayView/microphone.js';
import { focusWindow } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';
import {
  BRIEF_CAPTURE_MINUTES,
  BRIEF_HEAD,
  BRIEF_LABEL,
  CALL_FROM_MINUTES,
  CALL_TO_MINUTES,
  FIXTURE_HUDDLE_HINT,
  FIXTURE_HUDDLE_LABEL,
  TITLED_CALL_FROM_MINUTES,
  TITLED_CALL_LABEL,
  TITLED_CALL_TO_MINUTES,
} from '../syntheticDay/facts.js';
import { clockOfMinutes } from '../wording.js';

/** The microphone strips of the Aktiv track, and the meetings that they are named after. */
export async function probeMicrophone(sweep: Sweep) {
  if (sweep.isGoneBefore('the microphone was checked')) return null;
  await focusWindow(sweep);
  const answer = await sweep.scripts(MICROPHONE_SCRIPTS).readStrips(BRIEF_LABEL);
  const read = sweep.measured(answer, 'the microphone probe found nothing to read', 'unknown');
  if (read === null) return null;

  const covering = (first: number, last: number) => read.strips.filter(({ from, to }) => from <= first && to >= last);
  const [huddle] = covering(CALL_FROM_MINUTES, CALL_TO_MINUTES - 1);
  const [titled] = covering(TITLED_CALL_FROM_MINUTES, TITLED_CALL_TO_MINUTES - 1);
  const brief = covering(BRIEF_CAPTURE_MINUTES, BRIEF_CAPTURE_MINUTES);
  const reading = {
    strips: read.strips.length,
    stripLabel: huddle?.label ?? '',
    stripNote: huddle?.note ?? '',
    titledLabel: titled?.label ?? '',
    briefStrips: brief.length,
    briefLegend: read.mentions,
  };
  const { strips, stripLabel, stripNote, titledLabel, briefStrips, briefLegend } = reading;
  const titledRange = [TITLED_CALL_FROM_MINUTES, TITLED_CALL_TO_MINUTES].map(clockOfMinutes).join('-');
  sweep.expect([
    [strips > 0, 'the Aktiv column shows no microphone strip, although the fixture has four audio.capture rows'],
    [
      stripLabel.includes(FIXTURE_HUDDLE_LABEL),
      `the microphone strip of the Slack call names "${stripLabel}" instead of "${FIXTURE_HUDDLE_LABEL}": the Slack huddle has to be named after the chat seen longest, never after the placeholder title of its overlay`,
    ],
    [
      stripNote === FIXTURE_HUDDLE_HINT,
      `the tooltip of the microphone strip of the huddle notes "${stripNote}" instead of "${FIXTURE_HUDDLE_HINT}"`,
    ],
    [
      titledLabel.includes(TITLED_CALL_LABEL),
      `the microphone strip of the packaged Teams call at ${titledRange} names "${titledLabel}" instead of "${TITLED_CALL_LABEL}": the capture was not matched to the Teams windows of the same family`,
    ],
    [
      briefStrips === 1,
      `${briefStrips} microphone strips contain the five second Teams capture at ${clockOfMinutes(BRIEF_CAPTURE_MINUTES)} instead of one: a capture too short to be a meeting is still evidence`,
    ],
    ...brief.map(
      ({ label }): Rule => [
        label === BRIEF_HEAD,
        `the microphone strip of the five second Teams capture is headed "${label}" instead of "${BRIEF_HEAD}": it is too short to be a meeting`,
      ],
    ),
    [
      briefLegend === 0,
      `the legend names "${BRIEF_LABEL}" ${briefLegend} times, although the only Teams capture without a window title lasted five seconds`,
    ],
  ]);
  return reading;
}
