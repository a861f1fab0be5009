import { fieldOf } from '../../src/core/ipc/payload.js';
import { probeChecklist } from '../../src/core/remote/settings/checklist.js';
import { parseProbe } from '../../src/core/remote/settings/probe.js';
import { RemoteHostSchema, slugFromAlias } from '../../src/shared/config/remoteHosts.js';
import { t } from '../../src/shared/i18n/texts.js';
import type { StagedPage } from '../support/pages.js';
import { STATUS, trackerAnswers } from '../support/trackerAnswers.js';
import { click, openSettings, type SavedSettings, showSection } from './settingsPage.js';

type Answers = NonNullable<Parameters<typeof trackerAnswers>[0]>;

const PROBE = [
  'HOME=/home/mara',
  'USER=mara',
  'UNAME=Linux 6.8.0',
  'GIT=git version 2.43.0',
  'FIND=find (GNU findutils) 4.9.0',
  'BASE64=b2s=',
  'LAST=/usr/bin/last',
  'WHO=/usr/bin/who',
  'CLAUDEDIR=yes',
  'CLAUDE=41',
  'EMAIL=mara@beispiel.example',
].join('\n');

export function testAnswer() {
  const probe = parseProbe(Buffer.from(PROBE));
  return { ok: true, value: { ok: false, checks: probeChecklist(probe, 120, {}), gitEmail: probe.gitEmail } } as const;
}

/** Every folder holds the same ones, and none whose name ends in `none` exists. */
export function listingAnswer(payload: unknown, names = ['projects', 'src']) {
  const path = String(fieldOf(payload, 'path'));
  if (path.endsWith('none')) return { ok: false, message: `ENOENT: ${path}` } as const;
  const entries = names.map((name) => ({ name, path: `${path}/${name}` }));
  return { ok: true, value: { path, parent: '/home', entries, truncated: false } } as const;
}

/** The main process, with machines that answer at once. */
export function remoteAnswers(saved: SavedSettings, different: Answers = {}): Answers {
  return trackerAnswers({
    ...saved.answers,
    'remote:listSshHosts': ['buildbox', 'nas'],
    'remote:status': () =>
      saved.config.remote.hosts.map(({ id, label }) => {
        return { id, label, state: 'connected', text: t({ de: 'verbunden', en: 'connected' }), repos: 7 } as const;
      }),
    'remote:newHost': (payload) => {
      const sshAlias = String(fieldOf(payload, 'alias'));
      const label = fieldOf(payload, 'label') || sshAlias;
      return { ok: true, value: RemoteHostSchema.parse({ id: slugFromAlias(sshAlias), sshAlias, label }) };
    },
    'remote:test': testAnswer,
    'remote:listDir': (payload) => listingAnswer(payload),
    'remote:suggestRepos': {
      ok: true,
      value: Array.from({ length: 13 }, (_, at) => ({ path: at === 0 ? '~/src' : `~/kunde-${at}`, repos: 13 - at })),
    },
    'remote:checkRoot': (payload) => {
      const path = String(fieldOf(payload, 'path'));
      const exists = !path.endsWith('none');
      const text = exists
        ? { de: 'existiert, 7 Repos gefunden', en: 'exists, 7 repos found' }
        : { de: 'existiert nicht', en: 'does not exist' };
      return { ok: true, value: { path, exists, repos: 7, text: t(text) } };
    },
    'remote:remove': (payload) => {
      const hosts = saved.config.remote.hosts.filter(({ id }) => id !== fieldOf(payload, 'id'));
      saved.config = { ...saved.config, remote: { hosts } };
      const deleted = fieldOf(payload, 'deleteData') === true && { deleted: { rows: 12, keys: 3 } };
      return { ok: true, value: { config: saved.config, status: STATUS, ...deleted } };
    },
    ...different,
  });
}

export async function openHost(page: StagedPage, id: string, section: string): Promise<void> {
  await openSettings(page);
  await click(page, `.machine-option[data-machine="${id}"]`);
  await showSection(page, section);
}

export function pressButton(page: StagedPage, focusKey: string): Promise<void> {
  return click(page, `[data-focus="${focusKey}"]`);
}
