/** The user's SSH configuration as people on that system write its path. */
export function sshConfigName(platform: string): string {
  return platform === 'win32' ? '%USERPROFILE%\\.ssh\\config' : '~/.ssh/config';
}
