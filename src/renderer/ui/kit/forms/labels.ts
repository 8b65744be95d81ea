import { writeChannel } from '../kernel/attribute-channel.ts'
import { on, type Release } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'

const made = perDocument(() => ({ labels: 0 }))

function makeLabelId(doc: Document) {
  const record = made(doc)
  record.labels += 1
  return `ui-sdk-label-${record.labels}`
}

/** Names an element by the labels of the hidden input that stands for it in the form. */
export function nameFromLabels(el: HTMLElement, input: HTMLInputElement): Release {
  function update() {
    const labels = [...(input.labels ?? [])]
    for (const label of labels) label.id ||= makeLabelId(el.ownerDocument)
    const ids = labels.map(({ id }) => id).join(' ')
    writeChannel(el, { 'aria-labelledby': el.ariaLabel ? undefined : ids || undefined }, 'labels')
  }
  // The labels may be put into the page after the control.
  queueMicrotask(update)
  return on(el, 'focusin', update)
}
