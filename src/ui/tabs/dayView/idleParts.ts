import { el } from '../../shared/elements.js';
import type { SimpleView } from './parts.js';

// Stand in for parts that the day view can do without: it draws and keeps itself up to date with them alone.

const nothing = () => {};

export const idleSimpleView: SimpleView = {
  invalidate: nothing,
  build: () => el('div', 'simple-view'),
  buildPane: () => el('div', 'simple-pane'),
  paneCollapsed: true,
  buildPaneTab: () => el('div'),
};
