import { existsSync } from 'node:fs';
import path from 'node:path';
import { errorText } from '../../shared/base/text.js';
import type { Notice, ShellDialogs, SystemDesktop } from '../contract.js';
import { OPEN_PROBLEMS } from '../openProblems.js';
import { SystemToolError, type SystemTools } from './systemTools.js';

const READS_SCRIPT = ['-l', 'JavaScript', '-'];
const USER_CANCELLED = /\(-128\)/;
const NO_APPLICATION = /kLSApplicationNotFoundErr|-10814|no application knows/i;

export function macDialogs(tools: SystemTools): ShellDialogs {
  return {
    errorBox(title, text) {
      const input = script`app.activate(); app.displayAlert(${title}, { message: ${text}, as: 'critical' })`;
      const isShown = tools.runNow('osascript', READS_SCRIPT, { input, asksUser: true }) !== null;
      if (!isShown) process.stderr.write(`${title}: ${text}\n`);
    },

    async pickFolders(title) {
      const input = script`app.activate();
        JSON.stringify(app.chooseFolder({ withPrompt: ${title}, multipleSelectionsAllowed: true }).map(String))`;
      try {
        return JSON.parse(await tools.run('osascript', READS_SCRIPT, { input, asksUser: true }));
      } catch (error) {
        if (USER_CANCELLED.test(errorText(error))) return [];
        throw error;
      }
    },
  };
}

export function macErrands(tools: SystemTools): SystemDesktop['desktop'] {
  const open = async (target: string, noProgram: string): Promise<string> => {
    try {
      await tools.run('open', [target]);
      return '';
    } catch (error) {
      return error instanceof SystemToolError && NO_APPLICATION.test(error.complaint)
        ? noProgram
        : OPEN_PROBLEMS.failed;
    }
  };
  return {
    notify(notice) {
      tools.run('osascript', READS_SCRIPT, { input: noticeScript(notice) }).catch((error: unknown) => {
        process.stderr.write(`could not show a notification: ${errorText(error)}\n`);
      });
    },

    async openUrl(url) {
      // Parsing also keeps the text from being read as an option.
      const { href, protocol } = new URL(url);
      const isWeb = protocol === 'http:' || protocol === 'https:';
      const problem = await open(href, isWeb ? OPEN_PROBLEMS.noBrowser : OPEN_PROBLEMS.noProgram);
      if (problem !== '') throw new Error(problem);
    },

    async openPath(file) {
      return path.isAbsolute(file) && existsSync(file) ? open(file, OPEN_PROBLEMS.noProgram) : OPEN_PROBLEMS.missing;
    },

    async trash(file) {
      // Not through the Finder, for which the user would have to give leave first.
      const input = script`const problem = $();
        const url = $.NSURL.fileURLWithPath(${file});
        $.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(url, $(), problem)
          ? '' : ObjC.unwrap(problem.localizedDescription) || 'refused'`;
      const problem = (await tools.run('osascript', READS_SCRIPT, { input })).trim();
      if (problem !== '') throw new Error(problem);
    },
  };
}

/** A new instance without our profile finds the one that the user works in, or becomes it. */
export function openInOwnProfile(tools: SystemTools, browserProgram: string, address: string): void {
  const bundle = browserProgram.replace(/\/Contents\/MacOS\/[^/]+$/, '');
  tools.run('open', ['-na', bundle, '--args', address]).catch((error: unknown) => {
    process.stderr.write(`could not pass a link on: ${errorText(error)}\n`);
  });
}

function noticeScript({ title, body, silent }: Notice): string {
  const look = { withTitle: title, ...(!silent && { soundName: 'default' }) };
  return script`app.displayNotification(${body}, ${look})`;
}

/** A script for the system's own JavaScript. What is put into it arrives as data, and in plain ASCII. */
function script(code: TemplateStringsArray, ...values: readonly unknown[]): string {
  const escaped = (character: string) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`;
  const literals = values.map((value) => JSON.stringify(value).replace(/[^ -~]/g, escaped));
  return `const app = Application.currentApplication(); app.includeStandardAdditions = true;
    ${String.raw(code, ...literals)}`;
}
