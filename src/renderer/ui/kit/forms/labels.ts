import { writeChannel } from '../kernel/attribute-channel.ts'
import { on, type Release } from '../kernel/events.ts'

/** Names an element by the labels of the hidden input that stands for it in the form. */
export function nameFromLabels(el: HTMLElement, input: HTMLInputElement): Release {
  function update() {
    const labels = [...(input.labels ?? [])]
    for (const label of labels) label.id ||= `ui-sdk-label-${crypto.randomUUID()}`
    const ids = labels.map(({ id }) => id).join(' ')
    writeChannel(el, { 'aria-labelledby': el.ariaLabel ? undefined : ids || undefined }, 'labels')
  }
  // The labels may be put into the page after the control.
  queueMicrotask(update)
  return on(el, 'focusin', update)
}
