import path from 'node:path';
import { DATABASE_FILE_NAME } from '../../../core/runtime/runtimeOptions.js';
import { LOCAL_DEVELOPMENT_ORIGINS } from '../../../shared/config/origins.js';
import { parseConfig, type TrackerConfig } from '../../../shared/config/schema.js';

/** The one origin that the run allows. */
export const [SELFTEST_ORIGIN = ''] = LOCAL_DEVELOPMENT_ORIGINS;
/** A host that is configured and can never connect. */
export const SELFTEST_REMOTE_ID = 'selftest-remote';

/** Where things lie in the temporary profile. The run reads nothing of the user's. */
export function profilePaths(tempDir: string) {
  return {
    watched: path.join(tempDir, 'watched'),
    repos: path.join(tempDir, 'repos'),
    claude: path.join(tempDir, 'claude'),
    codex: path.join(tempDir, 'codex', 'sessions'),
    copilot: path.join(tempDir, 'copilot', 'session-state'),
    database: path.join(tempDir, DATABASE_FILE_NAME),
    missingSsh: path.join(tempDir, 'no-such-ssh', 'ssh.exe'),
  };
}

/** Every collector at its shortest interval, so that a few seconds show it at work. */
export function selftestConfig(tempDir: string): TrackerConfig {
  const paths = profilePaths(tempDir);
  const config = parseConfig({
    userActive: { pollSec: 1, idleThresholdSec: 300 },
    computerActive: { heartbeatSec: 2 },
    windows: { enabled: true, pollSec: 1, minSegmentSec: 1, mergeGapSec: 2 },
    files: { enabled: true, includeFolders: [paths.watched], bucketMinutes: 1, burstThreshold: 50 },
    git: { enabled: true, roots: [paths.repos], pollSec: 5, maxDepth: 3 },
    claude: { enabled: true, projectsDir: paths.claude, scanSec: 5 },
    codex: { enabled: true, sessionsDir: paths.codex, scanSec: 5 },
    copilot: { enabled: true, sessionStateDir: paths.copilot, scanSec: 5 },
    api: { enabled: true, allowedOrigins: [SELFTEST_ORIGIN] },
    wifi: { enabled: true, recordNearby: true, pollSec: 5, scanSec: 30 },
    telemetry: { enabled: false, asked: false },
    remote: {
      hosts: [
        {
          id: SELFTEST_REMOTE_ID,
          sshAlias: 'selftest.invalid',
          label: 'Selftest (unerreichbar)',
          git: { roots: ['~/src'], pollSec: 5 },
        },
      ],
    },
  });
  // No setting may be 0, but only a port that the system picks never collides with a tracker that is running.
  return { ...config, api: { ...config.api, port: 0 } };
}
