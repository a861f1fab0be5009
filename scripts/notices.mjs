// The licence texts of everything in the program that others wrote. They are read from the installed packages, so
// that no list has to be kept by hand.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { ROOT } from './setup.mjs';

const LICENCE_FILE = /^(licen[sc]e|copying|notice)\b/i;
const RULE = '='.repeat(80);

const SQLITE = 'SQLite, which better-sqlite3 contains, is in the public domain.';

export function thirdPartyNotices() {
  const sections = [
    ...installedPackages().map(packageSection),
    section('SQLite', SQLITE),
    section('The Mulish typeface', licenceTexts(path.join(ROOT, 'src', 'ui', 'fonts'))),
  ];
  return `Orvane Novlet contains the following software and material of other parties.\n\n${sections.join('\n')}`;
}

/** The folders of what runs as part of the program, Node.js included. Packages for other systems are not installed. */
function installedPackages() {
  const { packages } = readJson(path.join(ROOT, 'package-lock.json'));
  return Object.entries(packages)
    .filter(([folder, { dev }]) => folder !== '' && !dev)
    .map(([folder]) => path.join(ROOT, folder))
    .filter((folder) => existsSync(path.join(folder, 'package.json')));
}

function packageSection(folder) {
  const { name, version, license = 'not named', author } = readJson(path.join(folder, 'package.json'));
  const holder = author?.name ?? author;
  const withoutFile = `Licence: ${license}${holder ? `, by ${holder}` : ''}. The package carries no text of it.`;
  return section(`${name} ${version}`, licenceTexts(folder) || withoutFile);
}

function licenceTexts(folder) {
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && LICENCE_FILE.test(entry.name))
    .map(({ name }) => readFileSync(path.join(folder, name), 'utf8').trim())
    .join('\n\n');
}

function section(title, text) {
  return `${RULE}\n${title}\n${RULE}\n\n${text}\n`;
}

function readJson(file) {
  return JSON.parse(readFileSync(file, 'utf8'));
}
