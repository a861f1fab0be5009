import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { OWN_DEMO_DIR } from '../../src/core/demo/launch.js';

/** The project's own demo days. Tests run from a folder two levels below the project. */
export const PROJECT_DEMO = fileURLToPath(new URL(`../../../../${OWN_DEMO_DIR}`, import.meta.url));

const pair = (de: string, en = de) => ({ de, en });
const application = (process: string, title: string) => ({ process, fileName: `C:\\${process}.exe`, title });

/** A small world as its file holds it. */
export const RAW_WORLD = {
  company: pair('Firma'),
  device: 'NB-1',
  persona: { name: pair('Anna', 'Ann'), email: 'a@firm.example', role: pair('Dev'), department: 'DEV' },
  colleagues: [],
  customers: [{ id: 'c', code: pair('C'), projectPrefix: pair('C'), name: pair('C') }],
  projects: [{ id: 'P', customer: 'c', name: pair('P'), tasks: [{ code: 'DEV', name: pair('Dev') }] }],
  tickets: [],
  repositories: [
    {
      id: 'shop',
      name: 'Shop',
      path: 'C:\\src\\Shop',
      remote: 'git@git.example:firm/Shop.git',
      project: 'P',
      worktrees: [{ id: 'fix', path: 'C:\\src\\Shop-fix' }],
      remoteCheckouts: [{ host: 'box', path: '/home/ann/src/shop' }],
    },
  ],
  applications: {
    code: application('Code', '{text} - {workspace}'),
    terminal: application('Terminal', '{workspace} > {text}'),
    chrome: application('Chrome', '{text}'),
    outlook: application('Outlook', '{text}'),
    call: { ...application('Call', '{text}'), microphone: { processName: 'Call' } },
  },
  wifi: [{ id: 'office', ssid: pair('Büro', 'Office'), signal: 99, nearby: [{ ssid: 'far', signal: 10 }] }],
  remoteHosts: [{ id: 'box', label: 'Box', sshAlias: 'box', user: 'ann', home: '/home/ann' }],
};

/** A block over a stretch such as `09:00-10:30`. */
export function block(kind: string, times: string, fields: object = {}) {
  const [from, to] = times.split('-');
  return { kind, from, to, ...fields };
}

export function rawScenario(blocks: readonly object[], fields: object = {}) {
  return { id: 'day', title: pair('Tag'), pitch: pair('Ein Tag'), week: 0, weekday: 'tue', blocks, ...fields };
}

/** Writes the files of a demo, a text as it is and anything else as JSON, and answers the folder. */
export function writeDemo(folder: string, files: Readonly<Record<string, unknown>>): string {
  for (const [name, content] of Object.entries(files)) {
    const file = path.join(folder, name);
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
  }
  return folder;
}
