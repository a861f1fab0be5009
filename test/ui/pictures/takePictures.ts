import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { errorText } from '../../../src/shared/base/text.js';
import { PageStage, type StagedPage } from '../../support/pages.js';
import { LOCALES } from '../../support/trackerAnswers.js';
import { SCENES } from './scenes.js';

// Started by `scripts/pictures.mjs`: the folder, then parts of the names of the wanted pictures.
const [folder = '.', ...filters] = process.argv.slice(2);

const SIZES = [
  { width: 1000, height: 700 },
  { width: 1320, height: 860 },
  { width: 1920, height: 1080 },
];
/** Fonts and animations have settled. */
const SETTLE_MS = 400;
/** A page that counts seconds never stands still. */
const MOST_SETTLE_ROUNDS = 10;

/** Waits until the page has stopped drawing, which takes longer on a busy machine. */
async function settled(page: StagedPage): Promise<void> {
  // A page learns of a new size with its next frame.
  const drawn = () => page.run(() => new Promise(requestAnimationFrame).then(() => document.body.innerHTML));
  for (let round = 0; round < MOST_SETTLE_ROUNDS; round += 1) {
    const before = await drawn();
    await wait(SETTLE_MS);
    if ((await drawn()) === before) return;
  }
}

mkdirSync(folder, { recursive: true });
const stage = new PageStage();
let problems = 0;
try {
  for (const scene of SCENES) {
    for (const locale of Object.values(LOCALES)) {
      const names = (scene.sizes ?? SIZES)
        .flatMap((size) =>
          (['light', 'dark'] as const).map((theme) => {
            const name = `${scene.name}-${locale.language}-${size.width}-${theme}`;
            return { size, theme, name };
          }),
        )
        .filter(({ name }) => filters.length === 0 || filters.some((filter) => name.includes(filter)));
      if (names.length === 0) continue;

      const page = await stage.open(scene.options(locale));
      await settled(page);
      await scene.prepare?.(page).catch((error: unknown) => {
        // Its pictures show how far it came, and the scenes behind it still get theirs.
        console.log(`${scene.name} FAILED: ${errorText(error)}`);
        process.exitCode = 1;
      });
      for (const { size, theme, name } of names) {
        stage.shell.look.theme = theme;
        page.window.setContentSize(size.width, size.height);
        await settled(page);
        const picture = await page.window.check.capture();
        if (picture) writeFileSync(path.join(folder, `${name}.png`), picture.png);
      }
      for (const problem of page.problems) console.log(`${scene.name}: ${problem}`);
      problems += page.problems.length;
    }
  }
} finally {
  await stage.close();
}
console.log(`${problems} problems on the consoles; the pictures are in ${folder}`);
