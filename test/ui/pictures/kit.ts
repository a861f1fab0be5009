/** Draws every control and an open tooltip in the place of the area on screen. Runs in the page. */
export async function showKit(): Promise<void> {
  const elements = await import('../../../src/ui/shared/elements.js');
  const { attachTooltip } = await import('../../../src/ui/shared/tooltip.js');
  const { append, checkbox, el, field, linesInput, markedEl, numberInput, select, textInput } = elements;
  const { dateInput } = await import('../../../src/ui/shared/dateInput.js');
  const { timeInput } = await import('../../../src/ui/shared/timeInput.js');
  const { panelBand } = await import('../../../src/ui/shared/panelBand.js');
  const panel = el('section', 'tabpanel');
  document.getElementById('panel-heute')?.replaceWith(panel);

  const button = (className: string, text: string, isDisabled = false) => {
    const element = el('button', className, text);
    element.disabled = isDisabled;
    return element;
  };
  const row = (...children: readonly Node[]) => append(el('div', 'actions'), ...children);
  const segs = ['7 Tage', '30 Tage', 'Monat'].map((text, index) =>
    Object.assign(button('seg', text), { ariaPressed: String(index === 0) }),
  );
  const band = panelBand({
    id: 'notizen',
    title: 'Notizen',
    tag: 'section',
    sectionClass: '',
    bodyId: 'kit-band',
    open: true,
    tooltip: 'Notizen',
    onToggle: () => {},
  });
  band.figure.textContent = '3';
  band.body.append(append(el('dl', 'facts'), el('dt', '', 'Größe'), el('dd', 'is-selectable', '12,4 MB')));
  const card = append(
    el('section', 'card'),
    el('h2', '', 'Aufzeichnung der Fenster'),
    field('Name', textInput('', 'z. B. Notebook'), 'Steht in jeder Antwort an den Kalender.'),
    field('Pause nach', numberInput(15, 1, 60)),
    field('Sprache', select([{ value: 'de', label: 'Deutsch' }], 'de')),
    field('Ordner', linesInput(['/home/mara/src/kundenportal', '/home/mara/notizen'], 3)),
    checkbox('Fenstertitel aufzeichnen', true, 'Ohne Titel bleibt nur der Name der Anwendung.').row,
    el('p', 'field-error', 'Bitte eine ganze Zahl von 1 bis 60 eingeben.'),
  );
  const hovered = button('btn', 'Claude');
  hovered.style.marginInlineStart = 'auto';
  panel.replaceChildren(
    row(
      button('btn btn-primary', 'Speichern'),
      button('btn', 'Verwerfen'),
      button('btn btn-quiet', 'Später'),
      button('btn', 'Gesperrt', true),
      button('btn-link', 'Was genau?'),
      button('chip', '−15 min'),
      el('span', 'badge', 'RC'),
      markedEl('span', '', 'Über uns', ['uber']),
      hovered,
    ),
    row(
      append(el('div', 'segs'), ...segs),
      dateInput('2026-10-05').element,
      timeInput('08:05'),
      button('btn btn-danger', 'Alles löschen…'),
      el('span', 'ins-spinner'),
    ),
    band.section,
    ...['', 'is-ok', 'is-warn', 'is-error'].map((kind) =>
      append(el('div', `banner ${kind}`), 'Die Einstellungen sind gespeichert.', button('btn', 'Erneut versuchen')),
    ),
    card,
  );

  const mix = (input: number, output: number) => [
    { kind: 'input', percent: `${input} %`, share: input / 100 },
    { kind: 'output', percent: `${output} %`, share: output / 100 },
    { kind: 'cacheRead', percent: `${100 - input - output} %`, share: (100 - input - output) / 100 },
  ];
  attachTooltip(hovered, () => ({
    title: 'Umbau der Abrechnung im Kundenportal',
    range: '08:05–09:20 · 1 h 15 min',
    note: '/home/mara/src/kundenportal',
    agentSession: {
      colour: 'var(--w0)',
      layers: [
        { key: 'user', value: '25 min', label: 'du', share: 0.33 },
        { key: 'agent', value: '40 min', label: 'Agent', share: 0.53 },
        { key: 'idle', value: '10 min', label: 'wartet', share: 0.14 },
      ],
      columns: [{ label: 'Eingabe' }, { label: 'Ausgabe' }, { label: 'Cache' }],
      labels: { total: 'Summe', tokens: 'Tokens', cost: 'Kosten', api: 'zu API-Preisen' },
      models: [
        {
          name: 'Modell A',
          subagents: '2 Subagenten',
          effective: '0,12 €',
          tokenMix: mix(12, 8),
          tokens: '1,2 Mio.',
          costMix: mix(20, 60),
          cost: '3,40 €',
        },
        { name: 'Modell B', tokenMix: mix(40, 10), tokens: '80.000', costMix: null, cost: '–' },
      ],
      apiTotal: '3,40 €',
      effectiveTotal: '0,12 €',
      effectiveLabel: 'im Abo',
      summary: '12 Prompts in 3 Blöcken',
    },
    footnotes: ['Klick: nur diesen Arbeitsbereich zeigen'],
  }));
  hovered.focus();
}
