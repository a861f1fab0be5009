import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { TokenRecord } from '../../../../core/http/tokenFile.js';
import { TEST_ENVIRONMENT_ORIGIN } from '../../../../shared/config/origins.js';
import { ONE_CLICK_SCRIPTS, type Question } from '../../../../shared/sweep/areas/oneClickPairing.js';
import { askPairing, type PairingReply } from '../askPairing.js';
import type { Sweep } from '../sweep.js';
import { json } from '../wording.js';

const REQUEST_DENIED = 'uitestPairingDeclined000001';
const REQUEST_ALLOWED = 'uitestPairingAllowed0000001';
const REQUEST_REMOVED = 'uitestPairingRemoved0000001';
const REMOVED_ORIGIN = 'https://own-calendar.example';

/** The buttons of a question are dead for its first second. */
const ACTIVATION_WAIT_MS = 1200;
const SHORTEST_TOKEN = 40;

const DEV_HOST = new URL(TEST_ENVIRONMENT_ORIGIN).host;
const DEV_CHIP = 'Dev · Testumgebung';

/** What the area offers while no calendar is paired. */
export async function probePairingWays(sweep: Sweep): Promise<void> {
  await sweep.openTab('koppeln');
  const ways = await sweep.scripts(ONE_CLICK_SCRIPTS).ways();
  await sweep.capture('koppeln-wege', 'koppelnWege');
  const expected = {
    shown: true,
    headings: ['Ich nutze Orvane', 'Ich nutze Orvane noch nicht'],
    buttons: ['Orvane öffnen', 'Orvane kennenlernen'],
    manualFolded: true,
    manualSummary: 'Manuell koppeln mit Adresse und Token',
    waiting: 'Novlet wartet auf eine Anfrage aus dem Kalender.',
    pulse: true,
    status: 'Noch kein Kalender gekoppelt',
    hintHidden: true,
  };
  if (!isDeepStrictEqual(ways, expected)) {
    sweep.fail(`"Koppeln" without a calendar does not show the two ways: ${json(ways)}`);
  }
}

/** Asks over the real API, and declines in the pairing area. */
export async function probeDeclinedQuestion(sweep: Sweep): Promise<void> {
  const area = sweep.scripts(ONE_CLICK_SCRIPTS);
  const firstAsk = await askPairing(sweep, REQUEST_DENIED);
  const card = await area.card();
  const activation = wait(ACTIVATION_WAIT_MS);
  await sweep.capture('koppeln-anfrage', 'koppelnAnfrage');
  const prompt = await inPrompt(sweep).prompt();
  await activation;
  const declined = await area.answerCard('Ablehnen');
  const again = await askPairing(sweep, REQUEST_DENIED);

  sweep.expect([
    [
      says(firstAsk, 202, 'pending') &&
        card &&
        asksToPair(card) &&
        card.meta.startsWith(`${DEV_HOST} · Chrome · angefragt um `) &&
        card.waysGone &&
        card.statusDetail === 'Eine Anfrage wartet oben auf deine Antwort.',
      `a question to pair is not shown on top of "Koppeln": ${json({ firstAsk, card })}`,
    ],
    [
      prompt?.bar === 'Orvane Novlet · Koppeln' &&
        asksToPair(prompt) &&
        prompt.focused === `pairing-card:${REQUEST_DENIED}`,
      `the prompt window does not ask to pair: ${json(prompt)}`,
    ],
    [
      declined && says(again, 410, 'denied'),
      `"Ablehnen" does not decline the question to pair: ${json({ declined, status: again?.status, state: again?.body.state })}`,
    ],
  ]);
}

/** Asks again, and allows in the prompt: too early first, then in earnest. */
export async function probeAllowedQuestion(sweep: Sweep): Promise<void> {
  const prompt = inPrompt(sweep);
  // The page lies in wait before the question comes: a busy machine may need a second to get a script there.
  const [hint, secondAsk] = await Promise.all([
    prompt.allowInPromptAtOnce(REQUEST_ALLOWED),
    askPairing(sweep, REQUEST_ALLOWED),
  ]);
  const focus = await followFocus(sweep);
  await wait(ACTIVATION_WAIT_MS);
  const early = {
    earlyClicked: hint !== null,
    earlyGranted: tokensOf(sweep, TEST_ENVIRONMENT_ORIGIN).length > 0,
    stillWaiting: isWaiting(sweep, REQUEST_ALLOWED),
  };
  sweep.expect([
    [
      early.earlyClicked && !early.earlyGranted && early.stillWaiting,
      `"Erlauben" answers in the first second of a question: ${json(early)}`,
    ],
    [
      asksToWait(hint?.line) && hint?.live === hint?.line,
      `a too early "Erlauben" does not say to wait a moment: ${json(hint)}`,
    ],
    [
      focus.onDeny === `pairing-deny:${REQUEST_ALLOWED}` &&
        focus.afterJoin === focus.onDeny &&
        focus.afterFocus === `pairing-card:${REQUEST_ALLOWED}`,
      `the prompt moves the focus on a joined question, or not on a focused reveal: ${json(focus)}`,
    ],
  ]);

  await checkHandover(sweep, secondAsk, await prompt.allowInPrompt());
  await checkPairedRow(sweep);
}

/** The main process never reveals a prompt that is on no screen, so this sends what it would. */
async function followFocus(sweep: Sweep) {
  const prompt = inPrompt(sweep);
  const afterReveal = (focused: boolean) => {
    sweep.stage.prompt.window?.push('pairing:revealed', { focused });
    return prompt.focusInPrompt();
  };
  return {
    onDeny: await prompt.focusInPrompt(`pairing-deny:${REQUEST_ALLOWED}`),
    afterJoin: await afterReveal(false),
    afterFocus: await afterReveal(true),
  };
}

/** An answer that is lost on its way must not lose the pairing. The token itself stands in no line. */
async function checkHandover(sweep: Sweep, secondAsk: PairingReply | null, allowed: boolean | null): Promise<void> {
  const granted = await askPairing(sweep, REQUEST_ALLOWED);
  const again = await askPairing(sweep, REQUEST_ALLOWED);
  const tokens = tokensOf(sweep, TEST_ENVIRONMENT_ORIGIN);
  const handover = {
    secondAsk: secondAsk?.status,
    allowed,
    granted: granted?.status,
    state: granted?.body.state,
    tokenLength: granted?.body.token?.length ?? 0,
    againStatus: again?.status,
    againSameToken: again?.body.token === granted?.body.token,
    tokens: tokens.length,
    label: tokens[0]?.label,
  };
  const isHandedOver = isDeepStrictEqual(handover, {
    secondAsk: 202,
    allowed: true,
    granted: 200,
    state: 'granted',
    tokenLength: Math.max(SHORTEST_TOKEN, handover.tokenLength),
    againStatus: 200,
    againSameToken: true,
    tokens: 1,
    label: 'Chrome',
  });
  if (!isHandedOver) sweep.fail(`"Erlauben" does not create one token and hand it over: ${json(handover)}`);
}

async function checkPairedRow(sweep: Sweep): Promise<void> {
  const row = await sweep.scripts(ONE_CLICK_SCRIPTS).pairedRow();
  await sweep.capture('koppeln-gekoppelt', 'koppelnGekoppelt');
  const isListed =
    row?.name === 'Orvane' &&
    row.chip === DEV_CHIP &&
    row.origin === DEV_HOST &&
    row.hint.startsWith('Chrome · gekoppelt ') &&
    row.more.startsWith('Weiteren Browser koppeln:') &&
    ['Anfrage zum Koppeln', 'Koppeln abgelehnt', 'Koppeln erlaubt'].every((entry) => row.feed.includes(entry));
  if (!isListed) sweep.fail(`the calendar paired in one click is not listed as such: ${json(row)}`);
}

/** An address that is taken away takes its waiting question along. */
export async function probeRemovedAddress(sweep: Sweep): Promise<void> {
  const { host, prompt } = sweep.stage;
  const area = sweep.scripts(ONE_CLICK_SCRIPTS);
  const added = await area.changeOrigin('addOrigin', REMOVED_ORIGIN);
  const [cardHint, ask] = await Promise.all([
    area.allowCardAtOnce(REQUEST_REMOVED),
    askPairing(sweep, REQUEST_REMOVED, REMOVED_ORIGIN),
  ]);
  const cardHintAfter = await area.lastingWarning();
  const removal = {
    added,
    ask: ask?.status,
    waitingBefore: isWaiting(sweep, REQUEST_REMOVED),
    removed: await area.changeOrigin('removeOrigin', REMOVED_ORIGIN),
    waitingAfter: isWaiting(sweep, REQUEST_REMOVED),
    removedAnswer: prompt.answer(REQUEST_REMOVED, true),
    removedTokens: tokensOf(sweep, REMOVED_ORIGIN).length,
    stillAllowed: host.config.api.allowedOrigins.includes(REMOVED_ORIGIN),
  };
  const { waitingBefore, removed, waitingAfter, removedTokens, stillAllowed } = removal;
  sweep.expect([
    [
      asksToWait(cardHint) && !asksToWait(cardHintAfter),
      `the card in "Koppeln" does not say to wait, or keeps saying it: ${json({ cardHint, cardHintAfter })}`,
    ],
    [
      added && removal.ask === 202 && waitingBefore && removed && !waitingAfter && removedTokens === 0 && !stillAllowed,
      `removing an address leaves its question or a token behind: ${json(removal)}`,
    ],
  ]);
}

function inPrompt(sweep: Sweep) {
  return sweep.scripts(ONE_CLICK_SCRIPTS, () => sweep.stage.prompt.window);
}

function says(reply: PairingReply | null, status: number, state: string): boolean {
  return reply?.status === status && reply.body.state === state;
}

function asksToPair({ title, chip, devWarning, buttons }: Question): boolean {
  return title === 'Orvane möchte koppeln' && chip === DEV_CHIP && devWarning && buttons.join() === 'Erlauben,Ablehnen';
}

function asksToWait(text: string | null | undefined): boolean {
  return text?.startsWith('Einen Moment') ?? false;
}

function isWaiting({ stage }: Sweep, id: string): boolean {
  return stage.prompt.list().some(({ request }) => request === id);
}

function tokensOf({ stage }: Sweep, origin: string): TokenRecord[] {
  return stage.host.tokens.list().filter((token) => token.origin === origin);
}
