/** Pixels in rows from top to bottom: red, green, blue, alpha (not premultiplied). */
export interface RgbaImage {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
}

export interface BrandMarkOptions {
  /** Only the silhouette, black: the macOS menu bar tints it. */
  readonly monochrome?: boolean;
}

export interface BrandMarkShape {
  readonly name: string;
  readonly colour: 'blue' | 'green';
  /** Path data in design units. */
  readonly d: string;
}

/** A quarter circle taken out of a cell's corner. */
export interface CornerCut {
  readonly x: number;
  readonly y: number;
  readonly intoX: 1 | -1;
  readonly intoY: 1 | -1;
  readonly radius: number;
}

type Polygon = readonly number[];
type Rgb = readonly [number, number, number];

export const DESIGN_SIZE = 93.125;
/** Start and end of the three columns, and of the three rows, of the mark. */
export const DESIGN_EDGES = [0, 25.398, 33.865, 59.262, 67.729, 93.125] as const;
export const BRAND_BLUE: Rgb = [0x20, 0x8c, 0xbe];
export const BRAND_GREEN: Rgb = [0x72, 0xbf, 0x44];

/** Below this size a plainly scaled mark turns grey, so its grid is snapped to whole pixels. */
export const HINTED_MAX_SIZE = 32;
/** About a third of a cell at 16 pixels; at 32 the mark's own rounding is larger. */
export const HINTED_CORNER_RADIUS = 1.4;
export const CURVE_STEPS = 24;
/** Horizontal coverage is exact; this only sets the vertical smoothing. */
export const SUBSAMPLES = 16;
const LARGEST_SIZE = 4096;

/** The outline of the top cell; the other blue cells are the same outline moved by whole pitches of the grid. */
const CELL_OUTLINE: readonly number[] = [
  46.564, 0, 52.595, 0, 55.167, 0.032, 57.198, 2.064, 59.23, 4.095, 59.262, 6.667, 59.262, 12.699, 59.262, 18.731,
  59.23, 21.303, 57.198, 23.334, 55.167, 25.366, 52.595, 25.398, 46.564, 25.398, 40.532, 25.398, 37.96, 25.366, 35.929,
  23.334, 33.897, 21.303, 33.865, 18.731, 33.865, 12.699, 33.865, 6.667, 33.897, 4.095, 35.929, 2.064, 37.96, 0.032,
  40.532, 0, 46.564, 0,
];
const PITCH = 33.864;

function blueCell(columns: number, rows: number): string {
  const moved = CELL_OUTLINE.map((value, index) => value + PITCH * (index % 2 === 0 ? columns : rows));
  return `M${moved.slice(0, 2).join(' ')}C${moved.slice(2).join(' ')}Z`;
}

export const BRAND_MARK_SHAPES: readonly BrandMarkShape[] = [
  { name: 'top', colour: 'blue', d: blueCell(0, 0) },
  { name: 'right', colour: 'blue', d: blueCell(1, 1) },
  { name: 'left', colour: 'blue', d: blueCell(-1, 1) },
  { name: 'bottom', colour: 'blue', d: blueCell(0, 2) },
  {
    name: 'check',
    colour: 'green',
    d:
      'M46.563 33.865C53.548 33.865 58.364 32.5 62.364 28.5C66.364 24.5 67.729 19.683 67.729 12.699' +
      'C67.729 6.667 67.76 4.096 69.792 2.064C71.824 .032 74.395 .001 80.427 .001C86.459 .001 89.03 .032 91.062 2.064' +
      'C93.094 4.096 93.126 6.667 93.126 12.699C93.126 18.731 93.094 21.302 91.062 23.334' +
      'C89.03 25.366 86.459 25.398 80.427 25.398C73.443 25.398 68.627 26.763 64.627 30.763' +
      'C60.627 34.763 59.262 39.579 59.262 46.563C59.262 52.595 59.23 55.167 57.198 57.198' +
      'C55.167 59.23 52.595 59.262 46.563 59.262C40.532 59.262 37.96 59.23 35.929 57.198' +
      'C33.897 55.167 33.865 52.595 33.865 46.563C33.865 40.532 33.897 37.96 35.929 35.929' +
      'C37.96 33.897 40.532 33.865 46.563 33.865Z',
  },
];

/** Draws the mark into a transparent square of `size` pixels. */
export function drawBrandMark(size: number, options: BrandMarkOptions = {}): RgbaImage {
  if (!Number.isInteger(size) || size < 1 || size > LARGEST_SIZE) {
    throw new Error(`brandMark: size must be a whole number between 1 and ${LARGEST_SIZE}, got ${size}`);
  }
  const toPixels = axisMapping(size);
  const layers = (['blue', 'green'] as const).map((colour) => {
    const polygons = BRAND_MARK_SHAPES.filter((shape) => shape.colour === colour)
      .flatMap((shape) => flattenPath(shape.d))
      .map((polygon) => polygon.map(toPixels));
    return {
      rgb: colour === 'blue' ? BRAND_BLUE : BRAND_GREEN,
      covered: coverage(size, polygons, hintedCorners(size, colour)),
    };
  });
  const data = new Uint8Array(size * size * 4);
  for (let pixel = 0; pixel < size * size; pixel += 1) {
    let alpha = 0;
    const sums = [0, 0, 0];
    for (const { rgb, covered } of layers) {
      const share = Math.min(1, covered[pixel] ?? 0);
      alpha += share;
      rgb.forEach((channel, index) => {
        sums[index] = (sums[index] ?? 0) + channel * share;
      });
    }
    alpha = Math.min(1, alpha);
    if (alpha > 0 && options.monochrome !== true) {
      sums.forEach((sum, index) => {
        data[pixel * 4 + index] = Math.round(sum / Math.max(alpha, 0.000001));
      });
    }
    data[pixel * 4 + 3] = Math.round(alpha * 255);
  }
  return { width: size, height: size, data };
}

/** Path data as closed polygons of straight pieces, in the units of the path. */
export function flattenPath(d: string): Polygon[] {
  const tokens = d.match(/[a-zA-Z]|-?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/g) ?? [];
  const polygons: Polygon[] = [];
  let polygon: number[] = [];
  let [x, y, startX, startY, controlX, controlY] = [0, 0, 0, 0, 0, 0];
  let command = '';
  let next = 0;

  const close = () => {
    if (polygon.length >= 6) polygons.push(polygon);
    polygon = [];
  };
  const number = () => Number(tokens[next++]);
  const lineTo = (toX: number, toY: number) => {
    [x, y, controlX, controlY] = [toX, toY, toX, toY];
    polygon.push(x, y);
  };
  const curveTo = (x1: number, y1: number, x2: number, y2: number, toX: number, toY: number) => {
    for (let step = 1; step <= CURVE_STEPS; step += 1) {
      const t = step / CURVE_STEPS;
      polygon.push(cubicAt(t, x, x1, x2, toX), cubicAt(t, y, y1, y2, toY));
    }
    [x, y, controlX, controlY] = [toX, toY, x2, y2];
  };

  while (next < tokens.length) {
    if (/[a-zA-Z]/.test(tokens[next] ?? '')) command = tokens[next++] ?? '';
    const relative = command !== command.toUpperCase();
    const [fromX, fromY] = relative ? [x, y] : [0, 0];
    switch (command.toUpperCase()) {
      case 'Z':
        close();
        [x, y] = [startX, startY];
        break;
      case 'M':
        close();
        lineTo(fromX + number(), fromY + number());
        [startX, startY] = [x, y];
        command = relative ? 'l' : 'L';
        break;
      case 'L':
        lineTo(fromX + number(), fromY + number());
        break;
      case 'H':
        lineTo(fromX + number(), y);
        break;
      case 'V':
        lineTo(x, fromY + number());
        break;
      case 'C':
        curveTo(
          fromX + number(),
          fromY + number(),
          fromX + number(),
          fromY + number(),
          fromX + number(),
          fromY + number(),
        );
        break;
      case 'S':
        curveTo(
          2 * x - controlX,
          2 * y - controlY,
          fromX + number(),
          fromY + number(),
          fromX + number(),
          fromY + number(),
        );
        break;
      default:
        throw new Error(`brandMark: unsupported path command "${command}"`);
    }
  }
  close();
  return polygons;
}

function cubicAt(t: number, from: number, control1: number, control2: number, to: number): number {
  const rest = 1 - t;
  return rest ** 3 * from + 3 * rest ** 2 * t * control1 + 3 * rest * t ** 2 * control2 + t ** 3 * to;
}

/** The grid edges of a small icon in whole pixels; null for sizes that are scaled evenly. */
export function hintedEdges(size: number): readonly number[] | null {
  if (size > HINTED_MAX_SIZE) return null;
  const gap = Math.max(1, Math.round(size / 11));
  const cell = Math.floor((size - 2 * gap) / 3);
  const margin = Math.floor((size - 3 * cell - 2 * gap) / 2);
  return [0, 1, 2].flatMap((column) => {
    const start = margin + column * (cell + gap);
    return [start, start + cell];
  });
}

/** The corner cuts of a small icon: an optical correction, without which its cells look square. */
export function hintedCorners(size: number, colour: 'blue' | 'green'): CornerCut[] {
  const edges = hintedEdges(size);
  if (edges === null) return [];
  // The two green cells keep the corners at which the check joins them.
  const cells: readonly { column: number; row: number; kept?: string }[] =
    colour === 'blue'
      ? [
          { column: 1, row: 0 },
          { column: 2, row: 1 },
          { column: 0, row: 1 },
          { column: 1, row: 2 },
        ]
      : [
          { column: 1, row: 1, kept: 'top right' },
          { column: 2, row: 0, kept: 'bottom left' },
        ];
  return cells.flatMap(({ column, row, kept }) => {
    const [left = 0, right = 0] = edges.slice(2 * column, 2 * column + 2);
    const [top = 0, bottom = 0] = edges.slice(2 * row, 2 * row + 2);
    const corners: readonly (CornerCut & { name: string })[] = [
      { name: 'top left', x: left, y: top, intoX: 1, intoY: 1, radius: HINTED_CORNER_RADIUS },
      { name: 'top right', x: right, y: top, intoX: -1, intoY: 1, radius: HINTED_CORNER_RADIUS },
      { name: 'bottom left', x: left, y: bottom, intoX: 1, intoY: -1, radius: HINTED_CORNER_RADIUS },
      { name: 'bottom right', x: right, y: bottom, intoX: -1, intoY: -1, radius: HINTED_CORNER_RADIUS },
    ];
    return corners.filter((corner) => corner.name !== kept).map(({ name: _, ...cut }) => cut);
  });
}

/** Maps a design coordinate to pixels; x and y alike, since the grid is square. */
function axisMapping(size: number): (value: number) => number {
  const edges = hintedEdges(size);
  if (edges === null) {
    const margin = Math.round(size / 32);
    return (value) => margin + (value * (size - 2 * margin)) / DESIGN_SIZE;
  }
  return (value) => {
    const upper = DESIGN_EDGES.findIndex((edge, index) => index > 0 && value <= edge);
    const segment = upper === -1 ? DESIGN_EDGES.length - 1 : upper;
    const [fromDesign = 0, toDesign = 1] = DESIGN_EDGES.slice(segment - 1, segment + 1);
    const [fromPixel = 0, toPixel = 0] = edges.slice(segment - 1, segment + 1);
    return fromPixel + ((value - fromDesign) / (toDesign - fromDesign)) * (toPixel - fromPixel);
  };
}

interface Edge {
  readonly x: number;
  readonly y: number;
  readonly lowerY: number;
  readonly slope: number;
  readonly winding: 1 | -1;
}

type Range = readonly [number, number];

/** How much of each pixel the polygons cover (nonzero rule), less what the corner cuts take away. */
function coverage(size: number, polygons: readonly Polygon[], cuts: readonly CornerCut[]): Float32Array {
  const canvas = new Float32Array(size * size);
  const edges = polygons.flatMap(edgesOf);
  for (let row = 0; row < size; row += 1) {
    for (let sub = 0; sub < SUBSAMPLES; sub += 1) {
      const y = row + (sub + 0.5) / SUBSAMPLES;
      const crossings = edges
        .filter((edge) => edge.y <= y && y < edge.lowerY)
        .map((edge) => ({ x: edge.x + (y - edge.y) * edge.slope, winding: edge.winding }))
        .sort((a, b) => a.x - b.x);
      const removed = cutRanges(cuts, y);
      let winding = 0;
      crossings.forEach((crossing, index) => {
        winding += crossing.winding;
        const next = crossings[index + 1];
        if (winding === 0 || next === undefined) return;
        for (const piece of subtract([crossing.x, next.x], removed)) addSpan(canvas, size, row, piece);
      });
    }
  }
  return canvas;
}

function edgesOf(polygon: Polygon): Edge[] {
  const edges: Edge[] = [];
  for (let index = 0; index < polygon.length; index += 2) {
    const [x1 = 0, y1 = 0] = polygon.slice(index, index + 2);
    const after = (index + 2) % polygon.length;
    const [x2 = 0, y2 = 0] = polygon.slice(after, after + 2);
    if (y1 === y2) continue;
    const slope = (x2 - x1) / (y2 - y1);
    edges.push(
      y1 < y2 ? { x: x1, y: y1, lowerY: y2, slope, winding: 1 } : { x: x2, y: y2, lowerY: y1, slope, winding: -1 },
    );
  }
  return edges;
}

function cutRanges(cuts: readonly CornerCut[], y: number): Range[] {
  const ranges: Range[] = [];
  for (const { x, y: cornerY, intoX, intoY, radius } of cuts) {
    const depth = (y - cornerY) * intoY;
    if (depth < 0 || depth >= radius) continue;
    const inset = radius - Math.sqrt(radius ** 2 - (radius - depth) ** 2);
    ranges.push(intoX === 1 ? [x - 1, x + inset] : [x - inset, x + 1]);
  }
  return ranges;
}

function subtract(span: Range, removed: readonly Range[]): Range[] {
  let pieces: Range[] = [span];
  for (const [from, to] of removed) {
    pieces = pieces.flatMap(([start, end]): Range[] => {
      if (to <= start || from >= end) return [[start, end]];
      const kept: Range[] = [];
      if (start < from) kept.push([start, from]);
      if (to < end) kept.push([to, end]);
      return kept;
    });
  }
  return pieces;
}

function addSpan(canvas: Float32Array, size: number, row: number, [from, to]: Range): void {
  const last = Math.min(size, Math.ceil(to));
  for (let column = Math.max(0, Math.floor(from)); column < last; column += 1) {
    const overlap = Math.min(to, column + 1) - Math.max(from, column);
    const cell = row * size + column;
    if (overlap > 0) canvas[cell] = (canvas[cell] ?? 0) + overlap / SUBSAMPLES;
  }
}
