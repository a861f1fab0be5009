export type Rgb = readonly [red: number, green: number, blue: number];
export type Lab = readonly [lightness: number, a: number, b: number];
/** Lightness 0 to 1, chroma from 0, hue in degrees from -180 to 180. */
export type Oklch = readonly [lightness: number, chroma: number, hue: number];
export type PageTheme = 'light' | 'dark';
export type ColourDeficiency = 'protan' | 'deutan';

type Matrix = readonly [Rgb, Rgb, Rgb];

/** The dark label ink of each page. */
export const DARK_INK: Readonly<Record<PageTheme, string>> = { light: '#1b1f27', dark: '#14171d' };

/** The lowest contrast ratio that the served label ink keeps on its colour. */
export const MIN_LABEL_CONTRAST = 3;

/** Full-severity matrices of Machado, Oliveira and Fernandes (2009), for linear light. */
const DEFICIENCY_MATRICES: Readonly<Record<ColourDeficiency, Matrix>> = {
  protan: [
    [0.152286, 1.052583, -0.204868],
    [0.114503, 0.786281, 0.099216],
    [-0.003882, -0.048116, 1.051998],
  ],
  deutan: [
    [0.367322, 0.860646, -0.227968],
    [0.280085, 0.672501, 0.047413],
    [-0.01182, 0.04294, 0.968881],
  ],
};

const RGB_TO_LMS: Matrix = [
  [0.4122214708, 0.5363325363, 0.0514459929],
  [0.2119034982, 0.6806995451, 0.1073969566],
  [0.0883024619, 0.2817188376, 0.6299787005],
];
const LMS_TO_OKLAB: Matrix = [
  [0.2104542553, 0.793617785, -0.0040720468],
  [1.9779984951, -2.428592205, 0.4505937099],
  [0.0259040371, 0.7827717662, -0.808675766],
];
const OKLAB_TO_LMS: Matrix = [
  [1, 0.3963377774, 0.2158037573],
  [1, -0.1055613458, -0.0638541728],
  [1, -0.0894841775, -1.291485548],
];
const LMS_TO_RGB: Matrix = [
  [4.0767416621, -3.3077115913, 0.2309699292],
  [-1.2684380046, 2.6097574011, -0.3413193965],
  [-0.0041960863, -0.7034186147, 1.707614701],
];

/** How far a channel may lie outside the gamut before a colour loses chroma. */
const GAMUT_TOLERANCE = 0.0001;
const CHROMA_STEP = 0.002;

/** Reads `#rrggbb` or `#rgb`; null for anything else. */
export function parseHex(value: string | null | undefined): Rgb | null {
  const text = (value ?? '').trim().toLowerCase();
  const hex = /^#[0-9a-f]{3}$/.test(text) ? text.replace(/[0-9a-f]/g, '$&$&') : text;
  if (!/^#[0-9a-f]{6}$/.test(hex)) return null;
  const number = Number.parseInt(hex.slice(1), 16);
  return [number >> 16, (number >> 8) & 0xff, number & 0xff];
}

/** Writes `#rrggbb`; channels are rounded to the nearest whole number. */
export function toHex(rgb: Rgb): string {
  const digits = rgb.map((channel) =>
    Math.min(255, Math.max(0, Math.round(channel)))
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${digits.join('')}`;
}

/** Decodes one sRGB channel, 0 to 255, to linear light, 0 to 1. */
export function toLinear(channel: number): number {
  const c = channel / 255;
  return c <= 0.04045 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4;
}

/** Encodes linear light to one sRGB channel, 0 to 255, not rounded. */
export function fromLinear(channel: number): number {
  const c = Math.min(1, Math.max(0, channel));
  return 255 * (c <= 0.0031308 ? 12.92 * c : 1.055 * c ** (1 / 2.4) - 0.055);
}

/** Relative luminance of WCAG 2, 0 to 1. */
export function luminance(rgb: Rgb): number {
  const [r, g, b] = each(rgb, toLinear);
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

/** Contrast ratio of WCAG 2, 1 to 21. */
export function contrastRatio(first: string | Rgb, second: string | Rgb): number {
  const a = luminance(colourOf(first));
  const b = luminance(colourOf(second));
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05);
}

/** CIELAB relative to the D65 white. */
export function lab(rgb: Rgb): Lab {
  const [r, g, b] = each(rgb, toLinear);
  const x = labCurve((0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.95047);
  const y = labCurve(0.2126 * r + 0.7152 * g + 0.0722 * b);
  const z = labCurve((0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.08883);
  return [116 * y - 16, 500 * (x - y), 200 * (y - z)];
}

/** The CIEDE2000 difference of two colours. About 2 is just noticeable. */
export function deltaE2000(first: string | Rgb, second: string | Rgb): number {
  return deltaE2000Lab(lab(colourOf(first)), lab(colourOf(second)));
}

/** CIE 142-2001 with all weighting factors 1. */
export function deltaE2000Lab([l1, a1, b1]: Lab, [l2, a2, b2]: Lab): number {
  const meanChroma7 = ((Math.hypot(a1, b1) + Math.hypot(a2, b2)) / 2) ** 7;
  const stretch = 1.5 - 0.5 * Math.sqrt(meanChroma7 / (meanChroma7 + 25 ** 7));
  const c1 = Math.hypot(a1 * stretch, b1);
  const c2 = Math.hypot(a2 * stretch, b2);
  const h1 = hueAngle(a1 * stretch, b1);
  const h2 = hueAngle(a2 * stretch, b2);

  const grey = c1 * c2 === 0;
  const apart = Math.abs(h1 - h2) > 180;
  let hueDifference = grey ? 0 : h2 - h1;
  if (hueDifference > 180) hueDifference -= 360;
  else if (hueDifference < -180) hueDifference += 360;
  let hueSum = h1 + h2;
  if (!grey && apart) hueSum += hueSum < 360 ? 360 : -360;
  const hue = grey ? hueSum : hueSum / 2;

  const lightness = (l1 + l2) / 2;
  const chroma = (c1 + c2) / 2;
  const weight =
    1 -
    0.17 * Math.cos(radians(hue - 30)) +
    0.24 * Math.cos(radians(2 * hue)) +
    0.32 * Math.cos(radians(3 * hue + 6)) -
    0.2 * Math.cos(radians(4 * hue - 63));
  const lightness50 = (lightness - 50) ** 2;
  const chroma7 = chroma ** 7;

  const dL = (l2 - l1) / (1 + (0.015 * lightness50) / Math.sqrt(20 + lightness50));
  const dC = (c2 - c1) / (1 + 0.045 * chroma);
  const dH = (2 * Math.sqrt(c1 * c2) * Math.sin(radians(hueDifference / 2))) / (1 + 0.015 * chroma * weight);
  const turn = 2 * Math.sqrt(chroma7 / (chroma7 + 25 ** 7));
  const rotation = -turn * Math.sin(radians(60 * Math.exp(-(((hue - 275) / 25) ** 2))));
  return Math.sqrt(dL ** 2 + dC ** 2 + dH ** 2 + rotation * dC * dH);
}

/** How a colour looks with one of the two common red-green deficiencies. */
export function simulateDeficiency(rgb: Rgb, kind: ColourDeficiency): Rgb {
  return each(multiply(DEFICIENCY_MATRICES[kind], each(rgb, toLinear)), fromLinear);
}

export function oklch(rgb: Rgb): Oklch {
  const [lightness, a, b] = multiply(LMS_TO_OKLAB, each(multiply(RGB_TO_LMS, each(rgb, toLinear)), Math.cbrt));
  return [lightness, Math.hypot(a, b), degrees(Math.atan2(b, a))];
}

/** The colour inside the sRGB gamut: one outside loses chroma, never lightness or hue. */
export function fromOklch(lightness: number, chroma: number, hue: number): Rgb {
  let c = Math.max(0, chroma);
  for (;;) {
    const linear = oklchToLinear(lightness, c, hue);
    const fits = linear.every((channel) => channel >= -GAMUT_TOLERANCE && channel <= 1 + GAMUT_TOLERANCE);
    if (c <= 0 || fits) return each(linear, fromLinear);
    c = Math.max(0, c - CHROMA_STEP);
  }
}

/** The same colour for the dark page. */
export function darkVariant(hex: string): string {
  const [lightness, chroma, hue] = oklch(requireHex(hex));
  // Fitted to the palette's own pairs of light and dark colours; the bounds are the band its dark colours live in.
  const darkLightness = Math.min(0.85, Math.max(0.55, 0.361 + 0.595 * lightness));
  return toHex(fromOklch(darkLightness, chroma, hue));
}

/** The ink of a label on a colour: white as long as it can be read. */
export function inkFor(hex: string, theme: PageTheme): string {
  return contrastRatio(hex, '#ffffff') >= MIN_LABEL_CONTRAST ? '#fff' : DARK_INK[theme];
}

function colourOf(colour: string | Rgb): Rgb {
  return typeof colour === 'string' ? requireHex(colour) : colour;
}

function requireHex(value: string): Rgb {
  const rgb = parseHex(value);
  if (rgb === null) throw new Error(`not a colour: ${value}`);
  return rgb;
}

function oklchToLinear(lightness: number, chroma: number, hue: number): Rgb {
  const a = chroma * Math.cos(radians(hue));
  const b = chroma * Math.sin(radians(hue));
  const lms = each(multiply(OKLAB_TO_LMS, [lightness, a, b]), (cone) => cone ** 3);
  return multiply(LMS_TO_RGB, lms);
}

function labCurve(value: number): number {
  return value > 216 / 24389 ? Math.cbrt(value) : ((24389 / 27) * value + 16) / 116;
}

function hueAngle(a: number, b: number): number {
  if (a === 0 && b === 0) return 0;
  const angle = degrees(Math.atan2(b, a));
  return angle < 0 ? angle + 360 : angle;
}

function multiply([first, second, third]: Matrix, [x, y, z]: Rgb): Rgb {
  const row = ([a, b, c]: Rgb) => a * x + b * y + c * z;
  return [row(first), row(second), row(third)];
}

function each([first, second, third]: Rgb, change: (value: number) => number): Rgb {
  return [change(first), change(second), change(third)];
}

function radians(angle: number): number {
  return (angle * Math.PI) / 180;
}

function degrees(angle: number): number {
  return (angle * 180) / Math.PI;
}
