const RESIZE_DEBOUNCE_MS = 140;

/** For a host that is not on the screen. */
const FALLBACK_WIDTH = 640;

interface Chart {
  readonly host: HTMLElement;
  readonly draw: (width: number) => void;
  drawnWidth: number;
}

/** The charts of one dashboard. They draw once it stands in the page, and again when their width has changed. */
export class ChartSurface {
  #charts: Chart[] = [];
  #watcher: ResizeObserver | null = null;
  #redraw: ReturnType<typeof setTimeout> | undefined;

  add(host: HTMLElement, draw: (width: number) => void): void {
    this.#charts.push({ host, draw, drawnWidth: 0 });
  }

  /** Without a fixed width, the charts follow the widths of their hosts from now on. */
  drawAll(fixedWidth?: number): void {
    for (const { chart, width } of this.#measure(fixedWidth)) drawAt(chart, width > 0 ? width : FALLBACK_WIDTH);
    if (fixedWidth !== undefined) return;
    this.#watcher?.disconnect();
    this.#watcher = new ResizeObserver(() => {
      clearTimeout(this.#redraw);
      this.#redraw = setTimeout(() => this.#drawChanged(), RESIZE_DEBOUNCE_MS);
    });
    for (const { host } of this.#charts) this.#watcher.observe(host);
  }

  dispose(): void {
    this.#watcher?.disconnect();
    clearTimeout(this.#redraw);
    this.#charts = [];
  }

  #drawChanged(): void {
    for (const { chart, width } of this.#measure()) {
      if (width > 0 && Math.abs(width - chart.drawnWidth) >= 1) drawAt(chart, width);
    }
  }

  /** All widths before anything draws: a drawing between two reads would lay the page out again. */
  #measure(fixedWidth?: number) {
    return this.#charts.map((chart) => ({ chart, width: fixedWidth ?? chart.host.clientWidth }));
  }
}

function drawAt(chart: Chart, width: number): void {
  chart.drawnWidth = width;
  chart.draw(width);
}
