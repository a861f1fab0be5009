import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { contrastRatio } from '../../src/shared/colours/colourMath.js';
import { FIXED_SIGNAL_COLOURS, NEUTRAL, PALETTE_DARK, PALETTE_LIGHT } from '../../src/shared/colours/palette.js';
import { BRAND_MARK_SHAPES } from '../../src/shared/icon/brandMark.js';

const pageFile = (name: string) =>
  readFileSync(fileURLToPath(new URL(`../../src/ui/${name}`, import.meta.url)), 'utf8');
const styles = pageFile('app.css');
const light = tokensOf(styles.slice(0, styles.indexOf('prefers-color-scheme: dark')));
const dark = new Map([...light, ...tokensOf(styles.slice(styles.indexOf('prefers-color-scheme: dark')))]);

test('a colour with a meaning is the same in the style sheet and in the palette', () => {
  const meant = [
    ...FIXED_SIGNAL_COLOURS,
    { token: '--neutral', ...NEUTRAL },
    ...PALETTE_LIGHT.map((colour, slot) => ({ token: `--w${slot}`, light: colour, dark: PALETTE_DARK[slot] })),
  ];
  for (const colour of meant) {
    assert.deepEqual([light.get(colour.token), dark.get(colour.token)], [colour.light, colour.dark], colour.token);
  }
});

test('the logo in the window begins with the mark of the icons', () => {
  const logo = pageFile('logo.svg');
  for (const { name, d } of BRAND_MARK_SHAPES) assert(logo.includes(d), name);
});

test('every text is readable on every surface it stands on', () => {
  const page = ['--bg', '--surface', '--surface-2', '--btn'];
  const rail = ['--rail', '--rail-hover', '--rail-active', '--titlebar'];
  const pairs: readonly [text: string, surfaces: readonly string[]][] = [
    ['--ink', [...page, '--btn-hover', '--btn-active', '--warn-bg', '--error-bg']],
    ['--muted', page],
    ['--accent-text', page],
    ['--ok-text', page],
    ['--warn-text', ['--surface', '--warn-bg']],
    ['--error-text', ['--bg', '--surface', '--error-bg']],
    ['--on-accent', ['--accent-fill', '--accent-fill-hover']],
    ['--tip-ink', ['--tip-bg']],
    ['--tip-muted', ['--tip-bg']],
    ['--rail-ink', [...rail, '--band', '--rail-line']],
    ['--rail-muted', rail],
    ['--rail-error', ['--rail']],
    ['--band-muted', ['--band']],
    ['--selected-muted', ['--selected']],
    ['--day-selected-muted', ['--day-selected']],
  ];
  for (const [theme, tokens] of Object.entries({ light, dark })) {
    for (const [text, surfaces] of pairs) {
      for (const surface of surfaces) {
        const ratio = contrastRatio(tokens.get(text) ?? '', tokens.get(surface) ?? '');
        assert(ratio >= 4.5, `${text} on ${surface}, ${theme}: ${ratio.toFixed(2)}`);
      }
    }
  }
});

function tokensOf(css: string): Map<string, string> {
  const tokens = new Map<string, string>();
  for (const [, name = '', value = ''] of css.matchAll(/(--[\w-]+): (#[0-9a-f]+)\b/g)) {
    if (!tokens.has(name)) tokens.set(name, value.length === 4 ? value.replace(/[0-9a-f]/g, '$&$&') : value);
  }
  return tokens;
}

test('no area of the main window styles a class of the note window, which loads both sheets', () => {
  // Without the classes that are bound to another one, like `.bar.note-span`.
  const classesOf = (sheet: string) => new Set(sheet.match(/(?<![\w-])\.note-[\w-]+/g));
  const own = classesOf(pageFile('note.css'));
  assert.ok(own.size > 0);
  assert.deepEqual(
    [...classesOf(styles)].filter((name) => own.has(name)),
    [],
  );
});
