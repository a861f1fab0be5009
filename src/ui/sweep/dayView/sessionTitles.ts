import {
  type AgentHeads,
  type CodexBars,
  SESSION_TITLES_SCRIPTS,
  type SessionBars,
  type SessionColumns,
} from '../../../shared/sweep/dayView/sessionTitles.js';
import { FENSTER_COLUMN_PX } from '../../../shared/sweep/dayView/wanted.js';
import { all, distinct, missing, offerScripts, one, textOf, titleOf, whileFocused, widthOf } from '../kit.js';
import { leftOf, liesWithin, nativeTitlesInHeads, sessionBars, sessionOf } from './agentKit.js';
import { allInDay, colourOf, columnOf, headOf, inLeftOrder, legendKeyOf } from './dayKit.js';
import { foldFirstWorkspace } from './workspaceFold.js';

const TITLE_SAMPLES = 5;

const barsUnder = (band: HTMLElement) => sessionBars('claude').filter((bar) => liesWithin(bar, band, 'across'));
const countSessions = (bars: readonly HTMLElement[]) => distinct(bars.map(sessionOf)).length;

offerScripts(SESSION_TITLES_SCRIPTS, {
  readTracks() {
    if (!columnOf('claude') || !one('#tooltip')) return missing('the Claude column or the shared tooltip is missing');
    if (sessionBars('claude').length === 0) return missing('the Claude lane drew no session bar');
    return { ok: true, ...readBars(), ...readCodex(), ...readHeads(), ...readColumns(), fold: foldFirstWorkspace() };
  },
});

function readBars(): SessionBars {
  const bars = sessionBars('claude');
  const heads = bars.map((bar) => whileFocused(bar, (tooltip) => tooltip && titleOf(tooltip)));
  const markupOf = (bar: HTMLElement | undefined) => whileFocused(bar, (tooltip) => tooltip?.innerHTML);
  const userBars = all('.bar.session-user', columnOf('claude')).map((bar) => {
    const block = bars.find((each) => sessionOf(each) === sessionOf(bar) && liesWithin(bar, each, 'down'));
    const markup = markupOf(bar);
    return {
      isOff: !block || !linesUp(bar, block, 0.5),
      isForeign: markup === undefined || markup !== markupOf(block),
    };
  });
  return {
    bars: bars.length,
    opened: heads.filter((head) => head !== null).length,
    nativeTitles: bars.filter(({ title }) => title).length,
    heads: distinct(heads.filter((head) => head !== null)),
    userBars: userBars.length,
    userOffset: userBars.filter(({ isOff }) => isOff).length,
    userForeignTooltip: userBars.filter(({ isForeign }) => isForeign).length,
  };
}

function readCodex(): CodexBars {
  const [column, bars] = [columnOf('codex'), sessionBars('codex')];
  const hasClaudesColour = (bar: HTMLElement) =>
    sessionBars('claude').some((other) => legendKeyOf(other) === legendKeyOf(bar) && colourOf(other) === colourOf(bar));
  return {
    codexBars: bars.length,
    codexUserBars: all('.bar.session-user[data-agent="codex"]', column).length,
    codexHeads: bars.map((bar) => whileFocused(bar, titleOf)),
    codexInClaude: all('.bar[data-agent="codex"]', columnOf('claude')).length,
    foreignInCodex: column ? all('.bar:not([data-agent="codex"])', column).length : -1,
    legacyMarked: allInDay('.bar.is-codex').length,
    sharedColours: bars.filter(hasClaudesColour).length,
  };
}

function readHeads(): AgentHeads {
  const [claude, codex] = [readHead('claude'), readHead('codex')];
  return {
    claudeHead: claude.name,
    codexHead: codex.name,
    claudeIcon: claude.icon,
    codexIcon: codex.icon,
    distinctLogos: Boolean(claude.outline && codex.outline) && claude.outline !== codex.outline,
  };
}

function readHead(track: string) {
  const label = one('.tl-head-label', headOf(track));
  const logo = one('svg.tl-agent-icon path', label);
  const size = logo?.closest('svg')?.getBoundingClientRect();
  return {
    name: textOf(label),
    icon: size ? `${logo?.getAttribute('fill')} ${Math.round(size.width)}x${Math.round(size.height)}` : '',
    outline: logo?.getAttribute('d'),
  };
}

function readColumns(): SessionColumns {
  const columns = [...Map.groupBy(inLeftOrder(sessionBars('claude')), leftOf).values()];
  const workspaces = columns.map((bars) => legendKeyOf(bars.at(-1)));
  const runStarts = workspaces.flatMap((key, index) => (key === workspaces[index - 1] ? [] : index));
  const laneFolders = runStarts.map((start, run) => (runStarts[run + 1] ?? columns.length) - start);
  const bands = all('.fenster-band', columnOf('claude'));
  const sessionBands = bands.filter((band) => band.matches('[data-session-id]'));
  const titled = allInDay('[title]');
  return {
    laneFolders,
    scatteredFolders: laneFolders.length - distinct(workspaces).length,
    folderBands: bands.length,
    multiLaneFolders: laneFolders.filter((length) => length > 1).length,
    stackedColumns: columns.filter((bars) => countSessions(bars) > 1).length,
    bandsOffLanes: bands.filter((band) => !namesItsWorkspace(band)).length,
    badgesOff: bands.filter((band) => !countsItsSessions(band)).length,
    sessionBands: sessionBands.length,
    sessionBandsOff: sessionBands.filter((band) => !namesItsSession(band)).length,
    headTitles: nativeTitlesInHeads(),
    panelTitles: titled.length,
    panelTitleSamples: titled
      .slice(0, TITLE_SAMPLES)
      .map(({ localName, classList }) => [localName, ...classList].join('.')),
  };
}

function namesItsWorkspace(band: HTMLElement): boolean {
  const bars = barsUnder(band);
  return bars.length > 0 && bars.every((bar) => legendKeyOf(bar) === legendKeyOf(band));
}

/** A single session has no badge; the number of several stands inside the name. */
function countsItsSessions(band: HTMLElement): boolean {
  const sessions = countSessions(barsUnder(band));
  const [badge, name] = [one('.fenster-band-badge', band), one('.fenster-band-name', band)];
  if (sessions === 1) return badge === null;
  if (!badge || !name) return false;
  return textOf(badge) === String(sessions) && badge.offsetHeight > 0 && liesWithin(badge, name, 'down');
}

function namesItsSession(band: HTMLElement): boolean {
  const session = band.dataset['sessionId'];
  const cell = all('.tl-sublane', headOf('claude')).find(({ dataset }) => dataset['sessionId'] === session);
  return (
    Math.abs(widthOf(band) - FENSTER_COLUMN_PX) <= 0.5 &&
    barsUnder(band).every((bar) => sessionOf(bar) === session) &&
    !one('.fenster-band-badge', band) &&
    textOf(one('.fenster-band-name', band)) !== '' &&
    cell !== undefined &&
    linesUp(cell, band, 1) &&
    !cell.hasAttribute('title')
  );
}

/** The same left edge and the same width. */
function linesUp(first: Element, second: Element, slackPx: number): boolean {
  const [a, b] = [first.getBoundingClientRect(), second.getBoundingClientRect()];
  return Math.abs(a.left - b.left) <= slackPx && Math.abs(a.width - b.width) <= slackPx;
}
