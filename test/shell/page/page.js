// Notes down what reaches the page, for the test to read.
window.seen = [];
window.novletPairing.onRequests((requests) => window.seen.push(requests));
document.title = `Orvane Novlet – ${(await window.novletPairing.getInit()).platform}`;

for (const type of ['pointermove', 'pointerdown', 'wheel', 'keydown']) {
  addEventListener(type, (event) =>
    window.seen.push([
      type,
      event.isTrusted,
      event.shiftKey,
      event.ctrlKey,
      event.deltaY ?? event.key ?? event.buttons,
    ]),
  );
}
