import { DAY_GESTURES } from '../../../../shared/sweep/dayView/gestures.js';
import { MIN_ZOOM_HOUR_PX } from '../../../../shared/sweep/dayView/wanted.js';
import { type Sideways, ZOOM_SCRIPTS, type ZoomLayout } from '../../../../shared/sweep/dayView/zoom.js';
import { NARROW_WINDOW } from '../constants.js';
import { atSize, ctrlWheel, parkPointer } from '../input.js';
import { inTurn, type Rule, type Sweep } from '../sweep.js';
import { clickDayButton, clickZoom, leaveAndReturn } from './gestures.js';

const ZOOM_IN_CLICKS = 3;
const WHEEL_DRIFT_MINUTES = 3;
const DAY_BUTTONS = ['Vorwoche', 'Heute'] as const;

type Trip = Awaited<ReturnType<typeof walk>>;
type Reading = ReturnType<typeof readingOf>;

/** The height of the axis, and that its zoom and place outlast whatever draws it anew. Needs the day as it opens. */
export async function probeZoom(sweep: Sweep) {
  if (sweep.isGoneBefore('the zoom was checked')) return null;
  const answer = await sweep.scripts(ZOOM_SCRIPTS).layout();
  const auto = sweep.measured(answer, 'zoom', 'the renderer did not answer the zoom probe');
  if (auto === null) return null;
  const trip = await walk(sweep);
  const reading = readingOf(auto, trip);
  sweep.expect([
    ...fitRules(auto, reading),
    ...sidewaysRules(trip.horizontal, ''),
    ...sidewaysRules(trip.narrowHorizontal, ' in the narrow window'),
    [
      trip.narrowHorizontal.ok && trip.narrowHorizontal.overflow > 0,
      'the narrow window has room for every track, so it proves nothing about scrolling sideways',
    ],
    ...zoomedRules(reading, trip.accepted),
    ...keptRules(reading),
    [trip.narrow, 'the day view could not be measured in the narrow window'],
    ...wayBackRules(reading),
  ]);
  return reading;
}

/** A layout is null where it could not be measured, which the rules then find by themselves. */
async function walk(sweep: Sweep) {
  const page = sweep.scripts(ZOOM_SCRIPTS);
  const sideways = async (): Promise<Sideways> => (await page.scrollSideways()) ?? { ok: false };
  const measure = async (): Promise<ZoomLayout | null> => {
    const answer = await page.layout();
    return answer?.ok ? answer : null;
  };

  const horizontal = await sideways();
  let accepted = 0;
  for (let count = 0; count < ZOOM_IN_CLICKS; count++) if (await clickZoom(sweep, 'in')) accepted++;
  const zoomed = await measure();
  const middlePx = zoomed ? Math.round((zoomed.scrollHeight - zoomed.clientHeight) / 2) : 0;
  const scrollBefore = (await sweep.scripts(DAY_GESTURES).scrollTo(middlePx)) ?? -1;
  await sweep.openTab('heute');
  const redrawn = await measure();
  await leaveAndReturn(sweep);
  const returned = await measure();
  const days: (ZoomLayout | null)[] = [];
  for (const label of DAY_BUTTONS) days.push((await clickDayButton(sweep, label)) ? await measure() : null);
  await sweep.capture('heute-zoom', 'heuteZoom');
  await sweep.captureIn('dark', 'heute-zoom-dunkel', 'heuteZoomDunkel');

  const isTurned = await sweep.actOnDay(() => ctrlWheel(sweep, returned?.pointerX ?? 0, returned?.pointerY ?? 0));
  const wheeled = isTurned ? await measure() : returned;
  await parkPointer(sweep);
  await clickZoom(sweep, 'auto');
  const restored = await measure();
  const inNarrowWindow = await atSize(sweep, NARROW_WINDOW, async () => {
    const seen = { narrow: await measure(), narrowHorizontal: await sideways() };
    await sweep.capture('heute-schmal', 'heuteSchmal');
    return seen;
  });
  return { horizontal, accepted, zoomed, scrollBefore, redrawn, returned, days, wheeled, restored, ...inNarrowWindow };
}

function readingOf(auto: ZoomLayout, trip: Trip) {
  const { zoomed, returned, days, wheeled, restored, narrow } = trip;
  const lengthOf = (minutes: number) => (minutes / 60) * auto.pixelsPerHour;
  return {
    mainBottomGap: auto.mainBottomGap,
    draftBottomGap: auto.draftBottomGap,
    autoPixelsPerHour: auto.pixelsPerHour,
    autoFits: auto.fitStart >= 0 && lengthOf(auto.fitEnd - auto.fitStart) <= auto.clientHeight - auto.headHeight + 1,
    autoAtSpan:
      Math.abs(auto.scrollTop - Math.round(lengthOf(auto.fitStart - auto.startMinutes))) <= 1 ||
      auto.scrollTop >= auto.scrollHeight - auto.clientHeight - 1,
    misalignedTracks: [...auto.misaligned, ...(zoomed?.misaligned ?? [])],
    headBodyWidthDelta: auto.headBodyWidthDelta,
    horizontal: trip.horizontal,
    narrowHorizontal: trip.narrowHorizontal,
    zoomedPixelsPerHour: zoomed?.pixelsPerHour ?? 0,
    zoomedScrollable: zoomed !== null && zoomed.scrollHeight > zoomed.clientHeight,
    labelTop: zoomed?.labelTop ?? -1,
    labelExpected: zoomed?.labelExpected ?? -1,
    scrollBefore: trip.scrollBefore,
    scrollAfterRerender: trip.redrawn?.scrollTop ?? -1,
    axisMinutes: [auto.startMinutes, auto.endMinutes] as const,
    scrollBeforeDayChange: returned?.scrollTop ?? -1,
    scrollAfterDayChange: days.map((day) => day?.scrollTop ?? -1),
    pixelsPerHourAfterDayChange: days.map((day) => day?.pixelsPerHour ?? 0),
    pixelsPerHourAfterTabSwitch: returned?.pixelsPerHour ?? 0,
    storedZoom: returned?.storedZoom ?? '',
    wheelPixelsPerHour: wheeled?.pixelsPerHour ?? 0,
    wheelMinuteDrift: Number(Math.abs((wheeled?.pointerMinute ?? 0) - (returned?.pointerMinute ?? 0)).toFixed(1)),
    restoredMode: restored?.mode ?? '',
    restoredPixelsPerHour: restored?.pixelsPerHour ?? 0,
    narrowPixelsPerHour: narrow?.pixelsPerHour ?? 0,
    narrowStacked: narrow?.stacked ?? false,
  };
}

function fitRules(auto: ZoomLayout, { autoFits, autoAtSpan, misalignedTracks }: Reading): Rule[] {
  const { mainBottomGap, draftBottomGap, pixelsPerHour, bodyPixelsPerHour, fitStart, fitEnd, headBodyWidthDelta } =
    auto;
  return [
    [Math.abs(mainBottomGap) <= 2, `the calendar ends ${mainBottomGap} px above the lower edge of the window`],
    [Math.abs(draftBottomGap) <= 2, `the right panel ends ${draftBottomGap} px above the lower edge of the window`],
    [auto.mode === 'auto', `the day view did not start in the automatic zoom but in "${auto.mode}"`],
    [
      pixelsPerHour >= MIN_ZOOM_HOUR_PX,
      `the automatic fit chose ${pixelsPerHour} px/h, which is below ${MIN_ZOOM_HOUR_PX}`,
    ],
    [
      pixelsPerHour === bodyPixelsPerHour,
      `the axis was drawn at ${bodyPixelsPerHour} px/h while the tab reports ${pixelsPerHour}`,
    ],
    [
      autoFits || pixelsPerHour <= MIN_ZOOM_HOUR_PX,
      `the automatic fit did not fit the working day ${fitStart}-${fitEnd} min into ${auto.clientHeight - auto.headHeight} px although it could still shrink from ${pixelsPerHour} px/h`,
    ],
    [
      autoAtSpan,
      `"Auto" left the axis at ${auto.scrollTop} px instead of the start of the working day (minute ${fitStart})`,
    ],
    [misalignedTracks.length === 0, `header and columns do not line up: ${misalignedTracks.join(', ')}`],
    [Math.abs(headBodyWidthDelta) <= 1, `the header is ${headBodyWidthDelta} px wider than the columns, so they drift`],
  ];
}

function sidewaysRules(end: Sideways, where: string): Rule[] {
  if (!end.ok) return [[false, `the sideways scroll probe found no timeline${where}`]];
  return [
    [
      end.lastVisible,
      `scrolled to the right end${where}, the last track (${end.lastTrack}) is still cut off (${end.overflow} px to scroll, at ${end.scrollLeft})`,
    ],
    [
      end.misaligned.length === 0,
      `scrolled sideways${where}, header and columns do not line up: ${end.misaligned.join(', ')}`,
    ],
    [
      end.overflow <= 0 || end.timeColumnStays,
      `scrolled sideways${where}, the time column did not stay at the left edge`,
    ],
  ];
}

function zoomedRules(reading: Reading, accepted: number): Rule[] {
  const { zoomedPixelsPerHour, autoPixelsPerHour, labelTop, labelExpected, scrollBefore, scrollAfterRerender } =
    reading;
  const [start, end] = reading.axisMinutes;
  return [
    ...inTurn([
      [
        accepted === ZOOM_IN_CLICKS,
        `only ${accepted} of ${ZOOM_IN_CLICKS} clicks on the zoom button "+" were accepted`,
      ],
      [
        zoomedPixelsPerHour > autoPixelsPerHour,
        `${ZOOM_IN_CLICKS} clicks on "+" left the axis at ${zoomedPixelsPerHour} px/h (it was ${autoPixelsPerHour})`,
      ],
    ]),
    [
      reading.zoomedScrollable,
      'the zoomed axis does not scroll, so the zoom did not make the day taller than the window',
    ],
    [
      labelTop >= 0 && Math.abs(labelTop - labelExpected) <= 1,
      `the 12:00 label sits at ${labelTop} px instead of ${labelExpected} px`,
    ],
    ...inTurn([
      [scrollBefore > 0, 'the zoomed axis could not be scrolled at all'],
      [
        Math.abs(scrollAfterRerender - scrollBefore) <= 1,
        `a redraw moved the axis from ${scrollBefore} px to ${scrollAfterRerender} px`,
      ],
    ]),
    [start === 0 && end === 24 * 60, `the axis runs from minute ${start} to ${end} instead of 00:00-24:00`],
  ];
}

function keptRules(reading: Reading): Rule[] {
  const {
    scrollBeforeDayChange: placePx,
    pixelsPerHourAfterTabSwitch: keptPx,
    zoomedPixelsPerHour,
    storedZoom,
  } = reading;
  return [
    ...DAY_BUTTONS.flatMap((label, index): Rule[] => {
      const scrollTop = reading.scrollAfterDayChange[index] ?? -1;
      const hourPx = reading.pixelsPerHourAfterDayChange[index];
      return [
        [
          placePx > 0 && Math.abs(scrollTop - placePx) <= 1,
          `"${label}" moved the axis from ${placePx} px to ${scrollTop} px`,
        ],
        [hourPx === keptPx, `"${label}" changed the zoom from ${keptPx} px/h to ${hourPx} px/h`],
      ];
    }),
    [
      keptPx === zoomedPixelsPerHour,
      `leaving the tab changed the zoom from ${zoomedPixelsPerHour} px/h to ${keptPx} px/h`,
    ],
    [
      storedZoom === String(zoomedPixelsPerHour),
      `localStorage remembers "${storedZoom}" instead of ${zoomedPixelsPerHour}`,
    ],
    ...inTurn([
      [
        reading.wheelPixelsPerHour > keptPx,
        `Strg and the wheel left the axis at ${reading.wheelPixelsPerHour} px/h (it was ${keptPx})`,
      ],
      [
        reading.wheelMinuteDrift <= WHEEL_DRIFT_MINUTES,
        `the wheel zoom moved the minute under the pointer by ${reading.wheelMinuteDrift} minutes`,
      ],
    ]),
  ];
}

function wayBackRules(reading: Reading): Rule[] {
  const { narrowPixelsPerHour, restoredPixelsPerHour, restoredMode, autoPixelsPerHour } = reading;
  const { width, height } = NARROW_WINDOW;
  return [
    [!reading.narrowStacked, `in a window of ${width} px the right panel moved under the timeline; it stays beside it`],
    [
      narrowPixelsPerHour !== restoredPixelsPerHour,
      `the automatic fit did not answer the resized window: still ${narrowPixelsPerHour} px/h in a ${width}×${height} window`,
    ],
    ...inTurn([
      [restoredMode === 'auto', `the "Auto" button left the zoom at "${restoredMode}"`],
      [
        restoredPixelsPerHour === autoPixelsPerHour,
        `"Auto" fitted the day at ${restoredPixelsPerHour} px/h instead of the ${autoPixelsPerHour} px/h it started with`,
      ],
    ]),
  ];
}
