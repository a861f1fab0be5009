// Both sources of the Windows microphone name an application by these rules, so that it is one for the tracker.

/** The last part of a Windows path in lower case, such as `chrome.exe`. */
export function imageNameOf(path: string): string {
  return (path.split(/[\\/]/).at(-1) ?? '').trim().toLowerCase();
}

/** The process name for an image name. */
export function withoutExe(imageName: string): string {
  return imageName.replace(/\.exe$/, '');
}

/** A package family name without its publisher id: `MSTeams_8wekyb3d8bbwe` gives `MSTeams`. */
export function packagedProcessName(familyName: string): string {
  const trimmed = familyName.trim();
  const separator = trimmed.lastIndexOf('_');
  return separator > 0 ? trimmed.slice(0, separator) : trimmed;
}
