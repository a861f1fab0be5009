import { type MarkdownBlock, type MarkdownInline, parseAnswer } from '../../shared/brain/answerMarkdown.js';
import { append, el } from './elements.js';

/** What a language model wrote, with its light Markdown drawn. Nothing of it becomes markup or a link. */
export function answerView(answer: string, className: string): HTMLDivElement {
  const view = el('div', className);
  view.classList.add('answer-md', 'is-selectable');
  for (const block of parseAnswer(answer)) view.append(blockView(block));
  return view;
}

function blockView(block: MarkdownBlock): HTMLElement {
  switch (block.kind) {
    case 'paragraph': {
      const paragraph = el('p');
      for (const [index, line] of block.lines.entries()) filled(append(paragraph, index > 0 && el('br')), line);
      return paragraph;
    }
    case 'heading':
      return filled(el('h4'), block.inlines);
    case 'list': {
      const list = el(block.ordered ? 'ol' : 'ul');
      if (block.ordered) list.setAttribute('start', String(block.start));
      for (const item of block.items) list.append(filled(el('li'), item));
      return list;
    }
    case 'code':
      return append(el('pre'), el('code', '', block.text));
  }
}

function filled(parent: HTMLElement, pieces: readonly MarkdownInline[]): HTMLElement {
  for (const piece of pieces) {
    if ('children' in piece) parent.append(filled(el(piece.kind), piece.children));
    else parent.append(piece.kind === 'code' ? el('code', '', piece.text) : piece.text);
  }
  return parent;
}
