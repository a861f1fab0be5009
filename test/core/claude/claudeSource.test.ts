import assert from 'node:assert/strict';
import { mkdirSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import type { TranscriptListingCache } from '../../../src/core/agents/transcriptSource.js';
import { listClaudeTranscripts } from '../../../src/core/claude/claudeSource.js';
import { LocalFs, localFs } from '../../../src/core/fs/localFs.js';
import { tempFolder } from '../../support/tempFolder.js';

test('the files of a session are its transcript and its subagents’, and nothing else', async (t) => {
  const projects = tempFolder(t);
  const run = ['agent-b.jsonl', 'agent-b.meta.json', 'journal.jsonl'].map(
    (name) => `s/subagents/workflows/wf_1/${name}`,
  );
  for (const name of [
    's.jsonl',
    's/subagents/a.jsonl',
    's/tool-results/x.jsonl',
    'plain/notes.txt',
    'odd/subagents',
    ...run,
  ]) {
    mkdirSync(path.dirname(path.join(projects, 'demo', name)), { recursive: true });
    writeFileSync(path.join(projects, 'demo', name), '');
  }
  symlinkSync(path.join(projects, 'demo', 's.jsonl'), path.join(projects, 'demo', 'link.jsonl'));
  const errors: string[] = [];
  const files = await listClaudeTranscripts(localFs, projects, errors);
  const found = files.map(({ filePath, ...rest }) => ({ name: path.relative(projects, filePath), ...rest }));
  assert.deepEqual(
    found.sort((a, b) => a.name.localeCompare(b.name)),
    [
      { name: 'demo/s.jsonl', sessionId: 's', projectSlug: 'demo', sidechain: false },
      { name: 'demo/s/subagents/a.jsonl', sessionId: 's', projectSlug: 'demo', sidechain: true },
      { name: 'demo/s/subagents/workflows/wf_1/agent-b.jsonl', sessionId: 's', projectSlug: 'demo', sidechain: true },
    ],
  );
  assert.deepEqual(await listClaudeTranscripts(localFs, path.join(projects, 'none'), errors), []);
  assert.deepEqual(errors, []);
});

test('a workflow’s new subagent is found although the folders above it did not change', async (t) => {
  const projects = tempFolder(t);
  const run = path.join(projects, 'demo', 's', 'subagents', 'workflows', 'wf_1');
  mkdirSync(run, { recursive: true });
  utimesSync(run, 1_000, 1_000);
  const cache: TranscriptListingCache = {};
  for (let i = 0; i < 3; i += 1) await listClaudeTranscripts(localFs, projects, [], cache);
  writeFileSync(path.join(run, 'agent-a.jsonl'), '');
  assert.equal((await listClaudeTranscripts(localFs, projects, [], cache)).length, 1);
});

test('a folder that cannot be listed is reported and does not hold up the others', async (t) => {
  const projects = tempFolder(t);
  for (const name of ['bad', 'good']) {
    mkdirSync(path.join(projects, name));
    writeFileSync(path.join(projects, name, `${name}.jsonl`), '');
  }
  const fs = new (class extends LocalFs {
    override readdir(folder: string) {
      return folder.endsWith('bad') ? Promise.reject(new Error('denied')) : super.readdir(folder);
    }
  })();
  const errors: string[] = [];
  const files = await listClaudeTranscripts(fs, projects, errors);
  assert.deepEqual(
    files.map(({ sessionId }) => sessionId),
    ['good'],
  );
  assert.deepEqual(errors, [`${path.join(projects, 'bad')}: denied`]);
});

test('an unchanged folder of subagents is listed twice, because its time may hide a new file', async (t) => {
  const projects = tempFolder(t);
  const folder = path.join(projects, 'demo', 's', 'subagents');
  mkdirSync(folder, { recursive: true });
  const add = (name: string) => {
    writeFileSync(path.join(folder, name), '');
    utimesSync(folder, 1_000, 1_000);
  };
  add('a.jsonl');
  const cache: TranscriptListingCache = {};
  const count = async () => (await listClaudeTranscripts(localFs, projects, [], cache)).length;
  assert.equal(await count(), 1);
  add('b.jsonl');
  assert.equal(await count(), 2);
  add('c.jsonl');
  assert.equal(await count(), 2);
  utimesSync(folder, 2_000, 2_000);
  assert.equal(await count(), 3);
});
