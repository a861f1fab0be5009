import path from 'node:path';
import { DOWNLOAD_HOST } from '../../shared/config/distribution.js';
import { readJsonObject } from '../fs/readJsonObject.js';
import { writeFileAtomicSync } from '../fs/writeFileAtomic.js';

/** `preview` carries versions before their general release. A package does not know which of the two served it. */
export type UpdateChannel = 'release' | 'preview';

export const UPDATE_FEEDS: Readonly<Record<UpdateChannel, string>> = {
  release: `https://${DOWNLOAD_HOST}/download/novlet/`,
  preview: `https://${DOWNLOAD_HOST}/download/novlet-preview/`,
};

/** Names another feed, an address or a folder: how an update is tried before it is published. */
export const UPDATE_SOURCE_VARIABLE = 'NOVLET_UPDATE_SOURCE';
export const UPDATE_CHANNEL_FILE_NAME = 'update-channel.json';

export function updateSource(channel: UpdateChannel, environment = process.env): string {
  return environment[UPDATE_SOURCE_VARIABLE]?.trim() || UPDATE_FEEDS[channel];
}

export function hasSourceOverride(environment = process.env): boolean {
  return Boolean(environment[UPDATE_SOURCE_VARIABLE]?.trim());
}

/** In doubt the releases. */
export function readUpdateChannel(userDataPath: string): UpdateChannel {
  const stored = readJsonObject(path.join(userDataPath, UPDATE_CHANNEL_FILE_NAME));
  return stored?.['channel'] === 'preview' ? 'preview' : 'release';
}

/** Throws when it cannot. */
export function writeUpdateChannel(userDataPath: string, channel: UpdateChannel): void {
  writeFileAtomicSync(path.join(userDataPath, UPDATE_CHANNEL_FILE_NAME), `${JSON.stringify({ channel }, null, 2)}\n`);
}
