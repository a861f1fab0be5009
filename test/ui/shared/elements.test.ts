import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { PageStage, type StagedPage } from '../../support/pages.js';

const stage = new PageStage();
let page: StagedPage;
before(async () => {
  page = await stage.open({ answers: {} });
});
after(() => stage.close());

test('texts of others enter a page as text, whatever they say', async () => {
  const shown = await page.run(async () => {
    const { appendMarked, breakableEl, el, markedEl, text } = await import('../../../src/ui/shared/elements.js');
    const title = '<img src=x onerror=alert(1)>';
    const parent = el('div');
    appendMarked(parent, title, ['img']);
    const value = el('span');
    text(value, 0);
    return {
      title: el('p', '', title).innerHTML,
      marked: parent.innerHTML,
      accents: markedEl('span', 'name', 'Über uns', ['uber']).outerHTML,
      path: breakableEl('span', '', 'a//b.c').innerHTML,
      name: breakableEl('span', '', 'Kunde.').innerHTML,
      noClass: el('p', '').outerHTML,
      zero: value.textContent,
    };
  });
  assert.deepEqual(shown, {
    title: '&lt;img src=x onerror=alert(1)&gt;',
    marked: '&lt;<mark class="search-hit">img</mark> src=x onerror=alert(1)&gt;',
    accents: '<span class="name"><mark class="search-hit">Über</mark> uns</span>',
    path: 'a/<wbr>/<wbr>b.<wbr>c',
    name: 'Kunde.',
    noClass: '<p></p>',
    zero: '0',
  });
});

test('a form row names its control and describes it with its hint', async () => {
  const rows = await page.run(async () => {
    const { append, checkbox, el, field, readLines, linesInput, select, textInput } = await import(
      '../../../src/ui/shared/elements.js'
    );
    const wrapper = append(el('div'), select([], ''), textInput(''));
    const own = textInput('');
    own.id = 'port';
    return {
      wrapped: field('Sprache', wrapper).querySelector('label')?.htmlFor === wrapper.querySelector('select')?.id,
      own: field('Port', own, 'Von 1 bis 65535.').innerHTML,
      plain: field('Ordner', el('div'), 'Noch keiner.').querySelector('p')?.outerHTML,
      checkbox: checkbox('Titel', true, 'Mit Titel.').input.getAttribute('aria-describedby')?.replace(/\d+/, 'N'),
      unknownOption: select([{ value: 'a', label: 'A' }], 'b').selectedIndex,
      lines: readLines(linesInput([' a ', '', 'b\r'])),
    };
  });
  assert.deepEqual(rows, {
    wrapped: true,
    own:
      '<label class="label" for="port"><span>Port</span></label>' +
      '<input type="text" id="port" aria-describedby="port-hint"><p class="hint" id="port-hint">Von 1 bis 65535.</p>',
    plain: '<p class="hint">Noch keiner.</p>',
    checkbox: 'field-N-hint',
    unknownOption: -1,
    lines: ['a', 'b'],
  });
});
