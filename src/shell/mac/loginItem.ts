import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { MAC_BUNDLE_ID } from '../../shared/config/distribution.js';
import type { ShellLoginItem, StartCommand } from '../contract.js';

/** A launch agent, which the system lists among the login items. Unlike those it may have arguments. */
export const macLoginItem: ShellLoginItem = {
  get: (command) => existsSync(agentFile()) && readFileSync(agentFile(), 'utf8') === agentOf(command),
  set(on, command) {
    if (!on) return rmSync(agentFile(), { force: true });
    mkdirSync(path.dirname(agentFile()), { recursive: true });
    // The system ignores one that others may write.
    writeFileSync(agentFile(), agentOf(command), { mode: 0o644 });
  },
};

function agentFile(): string {
  return path.join(os.homedir(), 'Library', 'LaunchAgents', `${MAC_BUNDLE_ID}.plist`);
}

/** What the program leaves running, such as its updater, outlives it; and it is not throttled like a service. */
function agentOf({ executable, args }: StartCommand): string {
  const text = (word: string) =>
    `<string>${word.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')}</string>`;
  return `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0">
<dict>
  <key>Label</key>${text(MAC_BUNDLE_ID)}
  <key>AssociatedBundleIdentifiers</key>${text(MAC_BUNDLE_ID)}
  <key>ProgramArguments</key><array>${[executable, ...args].map(text).join('')}</array>
  <key>RunAtLoad</key><true/>
  <key>LimitLoadToSessionType</key><string>Aqua</string>
  <key>ProcessType</key><string>Interactive</string>
  <key>AbandonProcessGroup</key><true/>
</dict>
</plist>
`;
}
