import { failureText } from '../../core/ipc/failureText.js';
import { fieldOf, validateBooleanField } from '../../core/ipc/payload.js';
import {
  validateKnownHostId,
  validateNewHostRequest,
  validateRemotePathField,
  validateSshAliasField,
} from '../../core/ipc/remoteRequests.js';
import { toUiStatus } from '../../core/ipc/uiStatus.js';
import { markHostRemoval } from '../../core/remote/hostRemoval.js';
import type { DeleteHostResult } from '../../core/runtime/dataDeletion.js';
import type { RemoteAgentFolders, RemoteHostRemoved } from '../../shared/bridge/remote.js';
import type { IpcAnswer } from '../../shared/bridge/status.js';
import { RemoteHostSchema, slugFromAlias } from '../../shared/config/remoteHosts.js';
import { type BilingualText, t } from '../../shared/i18n/texts.js';
import { invalid, type ValidationResult, valid } from '../../shared/model/validation.js';
import { refusal } from './answers.js';
import type { ConfigWriter } from './configWriter.js';
import { type IpcContext, NOT_AVAILABLE, type RemoteSettings, type TrackerHandlers } from './ipcContext.js';

const AGENT_FOLDERS = ['claudeProjectsDir', 'codexSessionsDir', 'copilotSessionStateDir'] as const;

/** The settings card of the remote hosts. */
export function remoteChannels(context: IpcContext, config: ConfigWriter) {
  const { analytics, host, remoteSettings } = context;
  const configuredIds = () => config.saved.remote.hosts.map(({ id }) => id);

  /** The window can make the program connect only to hosts that are configured, tested or in the SSH configuration. */
  const allowedAlias = async (payload: unknown): Promise<ValidationResult<string>> => {
    const alias = validateSshAliasField(payload);
    if (!alias.ok || remoteSettings === undefined) return alias;
    const configured = config.saved.remote.hosts.map(({ sshAlias }) => sshAlias);
    return (await remoteSettings.isAllowed(alias.value, configured)) ? alias : invalid('alias', TEST_FIRST);
  };

  return {
    'remote:listSshHosts': async () => (await remoteSettings?.listSshHosts()) ?? [],

    'remote:newHost': (payload) => {
      const request = validateNewHostRequest(payload);
      if (!request.ok) return refusal(request.error.message);
      const { alias, label, existingIds, importHistory } = request.value;
      try {
        const id = slugFromAlias(alias, [...existingIds, ...configuredIds()]);
        const value = RemoteHostSchema.parse({ id, sshAlias: alias, label: label || alias, importHistory });
        return { ok: true, value };
      } catch (error) {
        const what = { de: 'Der Rechner konnte nicht angelegt werden', en: 'The remote machine could not be added' };
        return refusal(failureText(what, error));
      }
    },

    'remote:test': async (payload) => {
      const alias = validateSshAliasField(payload);
      if (!alias.ok) return refusal(alias.error.message);
      const folders = validateAgentFolders(payload);
      if (!folders.ok) return refusal(folders.error.message);
      return asked(remoteSettings, (service) => service.test(alias.value, folders.value));
    },

    'remote:listDir': async (payload) => {
      const alias = await allowedAlias(payload);
      if (!alias.ok) return refusal(alias.error.message);
      const folder = validateRemotePathField(payload, 'path', '~');
      if (!folder.ok) return refusal(folder.error.message);
      return asked(remoteSettings, (service) => service.listDir(alias.value, folder.value));
    },

    'remote:suggestRepos': async (payload) => {
      const alias = await allowedAlias(payload);
      if (!alias.ok) return refusal(alias.error.message);
      return asked(remoteSettings, (service) => service.suggestRepos(alias.value));
    },

    'remote:checkRoot': async (payload) => {
      const alias = await allowedAlias(payload);
      if (!alias.ok) return refusal(alias.error.message);
      const root = validateRemotePathField(payload);
      if (!root.ok) return refusal(root.error.message);
      return asked(remoteSettings, (service) => service.checkRoot(alias.value, root.value));
    },

    'remote:status': () => host.remoteHostStatuses(),

    'remote:remove': (payload) =>
      config.change(async (saved): Promise<IpcAnswer<RemoteHostRemoved>> => {
        const checked = validateKnownHostId(payload, configuredIds());
        if (!checked.ok) return refusal(checked.error.message);
        const deleteData = validateBooleanField(payload, 'deleteData');
        if (!deleteData.ok) return refusal(deleteData.error.message);
        const hostId = checked.value;
        try {
          await host.use(({ store }) => markHostRemoval(store, hostId, deleteData.value));
        } catch (error) {
          return refusal(failureText(NOT_DELETED, error));
        }
        const hosts = saved.remote.hosts.filter(({ id }) => id !== hostId);
        const written = await config.persist({ ...saved, remote: { ...saved.remote, hosts } });
        if (!written.ok) return written;
        const { deleted, isStillInFile, problem } = deleteData.value ? await deleteHost(hostId) : {};
        const warning = [written.warning, problem].filter(Boolean).join(' ');
        return {
          ok: true,
          value: {
            config: config.saved,
            status: toUiStatus(host.status()),
            ...(warning !== '' && { warning }),
            ...(deleted !== undefined && { deleted }),
            ...(isStillInFile && { isStillInFile }),
          },
        };
      }),
  } satisfies Partial<TrackerHandlers>;

  async function deleteHost(hostId: string): Promise<Partial<DeleteHostResult> & { readonly problem?: string }> {
    try {
      return await host.use((runtime) => runtime.deleteRemovedHost(hostId));
    } catch (error) {
      return { problem: `${failureText(NOT_DELETED, error)}.` };
    } finally {
      analytics?.clear();
    }
  }
}

/** The folders that were given; null stands for the usual one. */
function validateAgentFolders(payload: unknown): ValidationResult<RemoteAgentFolders> {
  const given: Partial<Record<(typeof AGENT_FOLDERS)[number], string>> = {};
  for (const field of AGENT_FOLDERS) {
    if ((fieldOf(payload, field) ?? null) === null) continue;
    const folder = validateRemotePathField(payload, field);
    if (!folder.ok) return folder;
    given[field] = folder.value;
  }
  return valid(given);
}

async function asked<Value>(
  service: RemoteSettings | undefined,
  ask: (service: RemoteSettings) => Promise<Value>,
): Promise<IpcAnswer<Value>> {
  if (service === undefined) return refusal(t(NOT_AVAILABLE));
  try {
    return { ok: true, value: await ask(service) };
  } catch (error) {
    return refusal(remoteErrorText(error));
  }
}

/** What went wrong, and what the user can do about it where that is known. */
function remoteErrorText(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const hint = 'hint' in error && typeof error.hint === 'string' ? error.hint : '';
  return hint === '' ? error.message : `${error.message} ${hint}`;
}

const TEST_FIRST: BilingualText = {
  de: 'Diesen Rechner zuerst mit „Verbindung testen“ prüfen.',
  en: 'Check this remote machine with “Test connection” first.',
};
const NOT_DELETED: BilingualText = {
  de: 'Die Signale des Rechners konnten nicht gelöscht werden',
  en: 'The signals of the remote machine could not be deleted',
};
