import assert from 'node:assert/strict';
import { test } from 'node:test';
import { agentWorkspaceName, agentWorkspacePath } from '../../../src/shared/attribution/agentWorkspace.js';
import {
  isInsidePath,
  lastPathSegment,
  NORMALIZED_PATH_CACHE_SIZE,
  normalizePath,
  normalizePathUncached,
} from '../../../src/shared/attribution/paths.js';

test('a path has one comparable form, however it is written', () => {
  const cases: [string | undefined, string][] = [
    ['C:\\Work\\Repo\\', 'c:/work/repo'],
    [' c://work\\/Repo ', 'c:/work/repo'],
    ['/home/u/Repo', '/home/u/repo'],
    ['/', ''],
    ['C:\\', 'c:'],
    [undefined, ''],
  ];
  for (const [path, expected] of cases) assert.equal(normalizePath(path), expected, path);
});

test('remembered paths answer like new ones, also after the memory was emptied', () => {
  for (let i = 0; i <= NORMALIZED_PATH_CACHE_SIZE; i += 1) normalizePath(`C:\\Work\\${i}`);
  for (const path of ['C:\\Work\\0', `C:\\Work\\${NORMALIZED_PATH_CACHE_SIZE}`, '\\\\Server\\Share']) {
    assert.equal(normalizePath(path), normalizePathUncached(path));
  }
});

test('a path lies inside itself and every folder above it, by whole segments', () => {
  assert.ok(isInsidePath('C:\\Work\\Repo\\src\\report.docx', 'c:/work/repo'));
  assert.ok(isInsidePath('/srv/app/', '/srv/app'));
  assert.ok(!isInsidePath('c:/work/repo-2', 'c:/work/repo'));
  assert.ok(!isInsidePath('/srv/app', '/'));
  assert.ok(!isInsidePath('', ''));
});

test('the last segment of a path ignores separators at its end', () => {
  assert.equal(lastPathSegment('C:\\work\\Acme.Billing'), 'Acme.Billing');
  assert.equal(lastPathSegment('/home/u/repo//'), 'repo');
  assert.deepEqual(['', '/', undefined].map(lastPathSegment), ['', '', '']);
});

test('a folder that an agent made for a session counts as the workspace it belongs to', () => {
  const cases: [string | undefined, string, string][] = [
    ['C:/Users/u/.copilot/chats/2026-05-01/chat-7', 'C:/Users/u/.copilot/chats', 'Copilot-App'],
    ['C:/Users/u/.copilot/chats/2026-05-01', 'C:/Users/u/.copilot/chats/2026-05-01', '2026-05-01'],
    ['c:/src/Foo/.claude/worktrees/brave-x/web', 'c:/src/Foo/web', 'web'],
    ['D:/Repo/.CLAUDE/Worktrees/a/b/c', 'D:/Repo/b/c', 'c'],
    ['/srv/app/.claude/worktrees/x/', '/srv/app', 'app'],
    ['/srv/app/.claude/worktrees', '/srv/app/.claude/worktrees', 'worktrees'],
    ['/.claude/worktrees/x', '/.claude/worktrees/x', 'x'],
    [undefined, '', ''],
  ];
  for (const [project, path, name] of cases) {
    assert.deepEqual([agentWorkspacePath(project), agentWorkspaceName(project)], [path, name]);
  }
});
