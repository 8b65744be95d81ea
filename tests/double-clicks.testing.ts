/** On a busy machine, the second click of a double click comes so late that a page takes it for a press of its own. */
for (const type of ['mousedown', 'click'] as const) {
  const hurry = (event: MouseEvent) =>
    event.isTrusted && event.detail > 1 && Object.defineProperty(event, 'timeStamp', { value: 1 })
  window.addEventListener(type, hurry, true)
}
