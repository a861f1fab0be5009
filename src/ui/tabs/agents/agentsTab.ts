import { dayKeyOf } from '../../../shared/i18n/formatters.js';
import type { BoardSnapshot, BoardTask } from '../../../shared/taskboard/board.js';
import { countTasks, groupTasks, pruneMarks, setRead } from '../../../shared/taskboard/boardModel.js';
import type { Area } from '../../areaContract.js';
import { append, el } from '../../shared/elements.js';
import { errorText } from '../../shared/errorText.js';
import { focusByKey } from '../../shared/focusKeys.js';
import { Announcer } from './announcer.js';
import { BoardChoices } from './boardChoices.js';
import type { BoardDraw, DayColumn } from './boardDraw.js';
import { BoardFeed } from './boardFeed.js';
import { DayUndo } from './dayUndo.js';
import { DetailPane } from './detailPane.js';
import { buildDone } from './doneSection.js';
import { keepListFocus } from './listFocus.js';
import { busyView, errorBanner, gapNotices, noSessionsNotice, privacyNote } from './notices.js';
import { renewTimes, warning } from './pieces.js';
import { SessionTopics } from './sessionTopics.js';
import { UserHold } from './userHold.js';
import { buildYourTurn, calendarFit } from './yourTurn.js';

const TICK_MS = 1000;
/** Relative times and topics are renewed this often. */
const SLOW_TICK_MS = 30_000;

/** The area "Agenten": whose turn each session of Claude Code and Codex is. */
export class AgentsTab implements Area {
  onRendered: Area['onRendered'] = null;
  readonly #root = el('div', 'agents');
  readonly #list = el('div', 'agents-main');
  readonly #pane = new DetailPane(this.#root, () => this.#closeDetail());
  readonly #hold = new UserHold(this.#root);
  readonly #choices = new BoardChoices();
  readonly #feed = new BoardFeed((hasChanged) => this.#loaded(hasChanged));
  readonly #topics = new SessionTopics(
    (dayKey) => tracker.getDay(dayKey),
    () => this.#feed.now(),
    () => this.#renderWhenFree(),
  );
  readonly #announcer: Announcer;
  #undo: DayUndo | null = null;
  #openProblem: string | null = null;
  #isShown = false;
  #isWindowHidden = false;
  #ticker: ReturnType<typeof setInterval> | undefined;
  #slowTick = 0;
  /** What the last drawing was laid out for. */
  #renderedDay = '';
  #fit = calendarFit(0);

  constructor(private readonly panel: HTMLElement) {
    this.#announcer = new Announcer(panel);
    panel.append(append(this.#root, this.#list, this.#pane.frame));
    // Measured a frame later: a drawing changes the list's height, and that may change its width.
    new ResizeObserver(() => requestAnimationFrame(() => this.#resized())).observe(this.#list);
    // A click beside the controls leaves the focus on the page itself.
    document.addEventListener('keydown', (event) => {
      if (event.target === document.body || panel.contains(event.target as Node)) this.#pressKey(event);
    });
  }

  async activate(): Promise<void> {
    this.#isShown = true;
    this.#choices.readMarks();
    if (this.#feed.snapshot === null || this.#isWindowHidden) this.#render();
    if (this.#isWindowHidden) return;
    await this.#feed.load(true);
    this.#setTimers();
  }

  deactivate(): void {
    this.#isShown = false;
    this.#openProblem = null;
    this.#endUndo();
    this.#hold.clear();
    this.#setTimers();
  }

  setWindowHidden(hidden: boolean): void {
    if (hidden === this.#isWindowHidden) return;
    this.#isWindowHidden = hidden;
    if (this.#isShown && !hidden) void this.#feed.load();
    this.#setTimers();
  }

  #setTimers(): void {
    clearInterval(this.#ticker);
    this.#feed.stop();
    if (!this.#isShown || this.#isWindowHidden) return;
    this.#feed.start();
    this.#ticker = setInterval(() => this.#tick(), TICK_MS);
  }

  #tick(): void {
    const nowMs = this.#feed.now();
    if (dayKeyOf(nowMs) !== this.#renderedDay) this.#renderWhenFree();
    renewTimes(this.#root, 'elapsed', nowMs);
    const slowTick = Math.floor(nowMs / SLOW_TICK_MS);
    if (slowTick === this.#slowTick) return;
    this.#slowTick = slowTick;
    renewTimes(this.#root, 'relative', nowMs);
    this.#topics.refresh();
  }

  #resized(): void {
    const { dayColumns, cardSlots } = calendarFit(this.#list.clientWidth);
    const isSame = dayColumns === this.#fit.dayColumns && cardSlots === this.#fit.cardSlots;
    if (!isSame && this.#feed.snapshot !== null) this.#renderWhenFree();
  }

  async #loaded(hasChanged: boolean): Promise<void> {
    const { snapshot, error } = this.#feed;
    if (snapshot && error === null) this.#forgetGoneSessions(snapshot);
    if (hasChanged) this.#renderWhenFree();
    await this.#fetchDetail();
  }

  /** Only against the whole truth: a session that could not be read is not gone, and would come back as new. */
  #forgetGoneSessions({ tasks, unreadable, loading, hasGaps, sources }: BoardSnapshot): void {
    if (loading !== null || hasGaps || sources.some(({ state }) => state !== 'ok')) return;
    const { marks } = this.#choices;
    const kept = pruneMarks(marks, tasks, unreadable);
    if (kept.read.size !== marks.read.size || kept.dismissed.size !== marks.dismissed.size) this.#choices.marks = kept;
  }

  async #fetchDetail(): Promise<void> {
    if (await this.#pane.fetch()) this.#hold.whenFree(this.#renderPane);
  }

  #select(id: string | null): void {
    this.#pane.select(id);
    this.#render();
    // In a narrow window the pane has taken the place of the list.
    if (this.#list.clientWidth === 0) this.#pane.focus();
    void this.#fetchDetail();
  }

  /** Escape closes the details, unless something nearer has taken it. */
  #pressKey(event: KeyboardEvent): void {
    if (!this.#isShown || event.key !== 'Escape' || event.defaultPrevented || this.#pane.selectedId === null) return;
    event.preventDefault();
    this.#closeDetail();
  }

  #closeDetail(): void {
    const id = this.#pane.selectedId;
    this.#select(null);
    if (focusByKey(this.#list, `task:${id}`)) document.activeElement?.scrollIntoView({ block: 'nearest' });
  }

  async #open(id: string): Promise<void> {
    const problem = (await tracker.openAgentBoardTask(id).catch(errorText)) || null;
    if (!this.#isShown) return;
    if (problem !== this.#openProblem) {
      this.#openProblem = problem;
      this.#render();
    }
  }

  #markDayDone(day: DayColumn): void {
    const { marks } = this.#choices;
    this.#endUndo();
    this.#undo = new DayUndo(day, marks, () => {
      this.#endUndo();
      this.#renderWhenFree();
    });
    this.#choices.marks = setRead(marks, day.tasks, true);
    this.#announcer.say(this.#undo.label);
    this.#render();
    focusByKey(this.#list, 'undo');
  }

  #undoDay(undo: DayUndo): void {
    this.#endUndo();
    this.#choices.marks = undo.undone(this.#choices.marks);
    this.#render();
    focusByKey(this.#list, `day:${undo.day.key}`);
  }

  #endUndo(): void {
    this.#undo?.stop();
    this.#undo = null;
  }

  /** For a drawing that the user did not ask for. */
  #renderWhenFree(): void {
    if (this.#isShown) this.#hold.whenFree(this.#render);
  }

  readonly #render = (): void => {
    const { snapshot, error } = this.#feed;
    const listed = snapshot && (snapshot.tasks.length > 0 || snapshot.loading === null) ? snapshot : null;
    const isComplete = snapshot?.loading === null;
    const counts = listed && countTasks(listed.tasks, this.#choices.marks);
    const restoreFocus = keepListFocus(this.#list);
    const { scrollTop } = this.#list;
    this.#hold.clear();
    this.#renderedDay = dayKeyOf(this.#feed.now());
    this.panel.ariaBusy = String(!isComplete);
    this.#announcer.counted(isComplete ? counts : null);

    // The pane first: it decides how wide the list is.
    if (listed && !this.#selectedTask()) this.#pane.select(null);
    this.#renderPane();
    this.#fit = calendarFit(this.#list.clientWidth);
    this.#list.replaceChildren();
    append(
      this.#list,
      error !== null && errorBanner(error),
      ...(listed ? this.#listContent(listed) : [error === null && busyView(snapshot?.loading ?? null, true)]),
    );
    this.#list.scrollTop = scrollTop;
    restoreFocus();
    this.onRendered?.({ counts: listed ? { tasks: listed.tasks.length, ...counts } : {}, problems: [] });
  };

  readonly #renderPane = (): void => {
    const task = this.#selectedTask();
    if (task) this.#pane.show(task, this.#draw());
    else this.#pane.hide();
  };

  #selectedTask(): BoardTask | undefined {
    return this.#feed.snapshot?.tasks.find(({ id }) => id === this.#pane.selectedId);
  }

  #listContent(snapshot: BoardSnapshot): (HTMLElement | null | false)[] {
    const { tasks, loading, lookbackDays, hasGaps } = snapshot;
    const draw = this.#draw();
    const groups = groupTasks(tasks, draw.marks, draw.nowMs);
    const undo = this.#undo;
    const turn = {
      waiting: groups.you,
      running: groups.agent,
      isComplete: loading === null,
      fit: this.#fit,
      undoBar: undo?.bar(() => this.#undoDay(undo)) ?? null,
    };
    const problem = this.#openProblem === null ? null : warning(this.#openProblem, 'status');
    problem?.classList.add('agents-problem');
    return [
      loading && busyView(loading, false),
      problem,
      ...gapNotices(snapshot),
      tasks.length > 0 ? buildYourTurn(turn, draw) : !hasGaps && noSessionsNotice(lookbackDays),
      buildDone(groups, draw),
      privacyNote(),
    ];
  }

  #draw(): BoardDraw {
    return {
      nowMs: this.#feed.now(),
      marks: this.#choices.marks,
      choices: this.#choices,
      topics: this.#topics.lookup(),
      selectedId: this.#pane.selectedId,
      openProblem: this.#openProblem,
      choose: (change) => {
        change(this.#choices);
        this.#render();
      },
      select: (id) => this.#select(id),
      open: (id) => void this.#open(id),
      markDayDone: (day) => this.#markDayDone(day),
    };
  }
}
