/** Moves the focus from an entry that is about to go to the one after it, or before it. */
export function focusNextEntry(inside: Element | null): void {
  const entry = inside?.closest('li[data-open]')
  const next = entry?.nextElementSibling ?? entry?.previousElementSibling
  next?.querySelector('button')?.focus({ preventScroll: true })
}
