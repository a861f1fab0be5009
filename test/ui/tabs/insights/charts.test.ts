import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { MINUTE_MS } from '../../../../src/shared/base/time.js';
import { niceStep } from '../../../../src/ui/tabs/insights/charts/valueAxis.js';
import { PageStage } from '../../../support/pages.js';
import { trackerAnswers } from '../../../support/trackerAnswers.js';

const stage = new PageStage();
after(() => stage.close());

test('an axis takes round steps that its labels can write', () => {
  const minutes = [45, 110, 210, 1800, 0].map((largest) => niceStep(largest * MINUTE_MS, 'ms') / MINUTE_MS);
  assert.deepEqual(minutes, [15, 30, 60, 480, 60]);
  assert.deepEqual(
    [1, 7, 9, 90, 250].map((largest) => niceStep(largest, 'count')),
    [1, 2, 3, 25, 100],
  );
  assert.deepEqual(
    [0.2, 0.3, 1, 10, 12].map((largest) => niceStep(largest, 'rate')),
    [0.1, 0.1, 0.5, 2.5, 5],
  );
});

test('charts lay themselves out for their width and explain their parts', async () => {
  const page = await stage.open({ answers: trackerAnswers() });
  const drawn = await page.run(async () => {
    const { ChartSurface } = await import('../../../../src/ui/tabs/insights/charts/chartSurface.js');
    const { columnChart } = await import('../../../../src/ui/tabs/insights/charts/columnChart.js');
    const { heatmap } = await import('../../../../src/ui/tabs/insights/charts/heatmap.js');
    const { spanChart } = await import('../../../../src/ui/tabs/insights/charts/spanChart.js');
    const { tooltipTextOf } = await import('../../../../src/ui/shared/tooltip.js');
    const surface = new ChartSurface();
    const entries = (length: number) =>
      Array.from({ length }, (_, i) => ({ label: `${i}`, title: `T${i}`, sublabel: 's' }));
    const columns = columnChart(surface, {
      ariaLabel: 'columns',
      unit: 'count',
      categories: entries(31),
      series: ['a', 'b', 'c'].map((label) => ({ label, colour: 'red' })),
      values: [[1, 0, 2]],
      backdrop: { label: 'behind', colour: 'grey', values: [4] },
    });
    const heat = heatmap(surface, {
      ariaLabel: 'heat',
      rows: entries(1),
      columns: entries(12),
      values: [[0, 20, 21, 100]],
      format: String,
    });
    const segments = [{ beginMin: 390, endMin: 1210 }];
    const spans = spanChart(surface, {
      ariaLabel: 'spans',
      barColour: 'red',
      rows: [{ label: 'day', title: '', segments, fields: [] }],
    });
    const all = (chart: Element, selector: string) => [...chart.querySelectorAll(selector)];
    const texts = (chart: Element, selector: string) =>
      all(chart, selector)
        .map(({ textContent }) => textContent)
        .join(' ');
    const labelsAt = (width: number) => {
      surface.drawAll(width);
      return [texts(columns, '.ins-axis-x'), texts(heat, '[y="12.0"]'), texts(spans, '[y="12.0"]')];
    };
    const fold = columns.querySelector('details');
    for (const _ of [1, 2]) fold?.dispatchEvent(new Event('toggle'));
    return {
      narrow: labelsAt(400),
      wide: labelsAt(800),
      stack: all(columns, '.ins-bar, .ins-backdrop').map(
        (bar) => `${bar.getAttribute('y')} ${bar.getAttribute('height')}`,
      ),
      tooltip: tooltipTextOf(all(columns, '.ins-hit')[0] ?? columns)?.replace(/\W+/g, ' '),
      steps: all(heat, '.ins-heat')
        .slice(0, 4)
        .map(({ classList }) => classList[1]),
      tableRows: all(columns, 'tbody tr').length,
    };
  });
  assert.deepEqual(drawn, {
    narrow: ['0 5 10 15 20 25 30', '0 2 4 6 8 10', '6 8 10 12 14 16 18 20'],
    wide: [
      '0 2 4 6 8 10 12 14 16 18 20 22 24 26 28 30',
      '0 1 2 3 4 5 6 7 8 9 10 11',
      '6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 21',
    ],
    stack: ['10.00 164.00', '133.00 41.00', '51.00 82.00'],
    tooltip: 'T0 3 a 1 c 2 behind 4 Summe 3',
    steps: ['is-step-0', 'is-step-1', 'is-step-2', 'is-step-5'],
    tableRows: 31,
  });
});
