import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type MarkdownInline, parseAnswer, parseInline } from '../../../src/shared/brain/answerMarkdown.js';

const inline = (pieces: readonly MarkdownInline[]): string =>
  pieces
    .map((piece) => {
      if ('children' in piece) return `${piece.kind}(${inline(piece.children)})`;
      return piece.kind === 'code' ? `code(${piece.text})` : piece.text;
    })
    .join('');

const outline = (answer: string) =>
  parseAnswer(answer).map((block) => {
    if (block.kind === 'code') return `pre ${block.text}`;
    if (block.kind === 'heading') return `h ${inline(block.inlines)}`;
    if (block.kind === 'paragraph') return `p ${block.lines.map(inline).join('|')}`;
    return `${block.ordered ? `ol${block.start}` : 'ul'} ${block.items.map(inline).join('|')}`;
  });

test('the lines of an answer become paragraphs, headings, flat lists and code', () => {
  const cases: readonly (readonly [string, ...string[]])[] = [
    [' \n'],
    ['a\r\n b\rc', 'p a|b|c'],
    ['- a\n  * b\n• c', 'ul a|b|c'],
    ['3. a\n  - b\n4) c', 'ol3 a', 'ul b', 'ol4 c'],
    ['0. a\n7. b\n\n2. c', 'ol0 a|b', 'ol2 c'],
    ['- a\n\n- b', 'ul a', 'ul b'],
    ['a\n- b\n  c\nd', 'p a', 'ul b c', 'p d'],
    ['- a\n  ```js\n *x*\n~~~\n```\nb', 'ul a', 'pre  *x*\n~~~', 'p b'],
    ['~~~\n# a', 'pre # a'],
    ['## Notes# \n#Heading\n####### x', 'h Notes', 'p #Heading|####### x'],
    ['a\n- - -\nb\n***\n- -', 'p a', 'p b', 'ul -'],
  ];
  for (const [answer, ...blocks] of cases) assert.deepEqual(outline(answer), blocks, answer);
});

test('a marker counts only with its partner and a word right inside it', () => {
  assert.equal(inline(parseInline('2*3*4 **`a*b`** and *so*')), '2em(3)4 strong(code(a*b)) and em(so)');
  for (const text of ['a * b * c', '**bold', '``', '__init__.py', '[a](http://b) <b>c</b> | d |']) {
    assert.deepEqual(parseInline(text), [{ kind: 'text', text }]);
  }
});
