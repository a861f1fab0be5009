// Builds the helpers for macOS where they are missing or older than their sources.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';

const WITHOUT_THEM = 'there is no menu bar item and no shortcut, and neither calls nor networks are recorded';

/** Never stops the start: the program records what it can without them. */
export function buildMacHelpers(root, say) {
  const sources = path.join(root, 'native', 'mac');
  const stamp = path.join(root, 'resources', '.built');
  const wanted = fingerprint(sources);
  const last = existsSync(stamp) ? readFileSync(stamp, 'utf8') : '';
  if (last === wanted) return;
  // The compiler itself is not asked: without the tools its stand-in opens a dialog.
  if (spawnSync('xcode-select', ['--print-path'], { stdio: 'ignore' }).status !== 0) {
    say(`The developer tools are missing; install them with: xcode-select --install. Until then ${WITHOUT_THEM}.`);
    return;
  }
  // A build that failed is not sat through at every start.
  if (last !== `${wanted} failed`) {
    say('Building the helpers for macOS; this takes a minute.');
    const processor = process.arch === 'arm64' ? 'arm64' : 'x86_64';
    const { status } = spawnSync('/bin/sh', [path.join(sources, 'build.sh'), processor], { stdio: ['ignore', 2, 2] });
    mkdirSync(path.dirname(stamp), { recursive: true });
    writeFileSync(stamp, status === 0 ? wanted : `${wanted} failed`);
    if (status === 0) return;
  }
  say(`Not all helpers for macOS could be built; delete ${stamp} to try again. Without them ${WITHOUT_THEM}.`);
}

function fingerprint(sources) {
  const hash = createHash('sha256');
  for (const file of readdirSync(sources, { recursive: true }).sort()) {
    if (/\.(swift|sh|plist|strings)$/.test(file)) hash.update(readFileSync(path.join(sources, file)));
  }
  return hash.digest('hex');
}
