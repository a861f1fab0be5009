import type { RepoSuggestion } from '../../../../shared/bridge/remote.js';
import { formatCount } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import { attachHint } from '../../../shared/tooltip.js';
import { addFolder } from './folderRows.js';
import type { HostView } from './hostView.js';
import { answerOf, showOutcome } from './outcome.js';

const MAX_CHIPS = 12;

const WHAT_IT_DOES = {
  de: 'Sucht bis drei Ebenen unter ~ nach Git-Repositorys.',
  en: 'Looks for git repositories up to three levels below ~.',
};
const NONE_FOUND = {
  de: 'Keine Repositorys bis drei Ebenen unter ~ gefunden.',
  en: 'No repositories found up to three levels below ~.',
};
const HOW_TO_TAKE = {
  de: 'Ein Klick übernimmt den Ordner (Zahl: gefundene Repos).',
  en: 'A click adds the folder (number: repos found).',
};

export function buildSuggestButton({ answers, host, live }: HostView): HTMLElement {
  const button = live.busyButton('suggestions', {
    focusKey: 'remote-suggest',
    text: t({ de: 'Vorschläge', en: 'Suggestions' }),
    busyText: t({ de: 'sucht…', en: 'searching…' }),
    isBusy: () => answers.suggestions === 'running',
    press: async () => {
      answers.suggestions = 'running';
      live.changed('suggestions');
      answers.suggestions = await answerOf(tracker.suggestRemoteRepos(host.sshAlias));
      live.changed('suggestions');
    },
  });
  attachHint(button, t(WHAT_IT_DOES));
  return button;
}

/** The folders over there that hold repositories, to be taken as roots. */
export function buildSuggestions(view: HostView): HTMLElement {
  return view.live.box(['suggestions', 'folders'], 'remote-suggestions', () =>
    showOutcome(view.answers.suggestions, (found) => {
      if (found.length === 0) return [el('p', 'hint', t(NONE_FOUND))];
      const chips = found.slice(0, MAX_CHIPS).map((suggestion) => buildChip(view, suggestion));
      return [append(el('div', 'chips'), ...chips), el('p', 'hint', t(HOW_TO_TAKE))];
    }),
  );
}

function buildChip(view: HostView, { path, repos }: RepoSuggestion): HTMLElement {
  const chip = keyedButton('chip', '', `suggestion-${path}`, () => addFolder(view, 'root', path));
  // Every keystroke in a row tells the checks.
  view.live.follow(['checks'], () => {
    chip.disabled = view.host.git.roots.includes(path);
  });
  attachHint(chip, t({ de: `${path} als Wurzelordner übernehmen`, en: `Use ${path} as a root folder` }));
  return append(chip, el('span', '', path), el('strong', '', formatCount(repos)));
}
