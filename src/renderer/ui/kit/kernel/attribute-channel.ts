/** What each channel last wrote on an element. */
const written = new WeakMap<Element, Map<string, Record<string, string>>>()

/**
 * Writes attributes onto an element that the page's author also writes to. Each call states all that the channel wants
 * now. It changes and removes only what channels wrote, and leaves the author's values.
 */
export function writeChannel(el: Element, wanted: Record<string, string | undefined>, channel: string) {
  const channels = written.get(el) ?? new Map<string, Record<string, string>>()
  written.set(el, channels)
  const before = channels.get(channel) ?? {}
  const now: Record<string, string> = {}

  for (const name of new Set([...Object.keys(before), ...Object.keys(wanted)])) {
    const present = el.getAttribute(name)
    const isAuthors = present !== null && ![...channels.values()].some((each) => each[name] === present)
    if (isAuthors) continue
    const value = wanted[name]
    if (value === undefined) {
      if (before[name] === present) el.removeAttribute(name)
      continue
    }
    now[name] = value
    if (present !== value) el.setAttribute(name, value)
  }
  channels.set(channel, now)
}
