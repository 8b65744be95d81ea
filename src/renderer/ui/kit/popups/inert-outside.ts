import { once, type Release } from '../kernel/events.ts'

/** How many popups have made each element inert. */
const counts = new WeakMap<HTMLElement, number>()

/** Screen readers must still speak the announcements. */
const LIVE_REGIONS = '[data-ui-sdk-announcer]'

function makeInert(el: HTMLElement): Release {
  // It was inert before, so it stays as it is.
  if (el.inert && !counts.has(el)) return () => {}
  counts.set(el, (counts.get(el) ?? 0) + 1)
  el.inert = true
  return () => {
    const left = counts.get(el)! - 1
    if (left > 0) {
      counts.set(el, left)
      return
    }
    counts.delete(el)
    el.inert = false
  }
}

/** The parent in the page as it is shown, where a shadow root belongs to its host. */
const parentOf = ({ parentNode }: Element): Element | null =>
  parentNode instanceof ShadowRoot ? parentNode.host : (parentNode as Element | null)

function applyInert(kept: HTMLElement[]): Release {
  const spared = new Set<Element>()
  const usable = [...kept, ...document.querySelectorAll<HTMLElement>(LIVE_REGIONS)]
  for (const el of usable) for (let at: Element | null = el; at; at = parentOf(at)) spared.add(at)
  const outermost = usable.filter((el) => !usable.some((other) => other !== el && other.contains(el)))

  const inert = new Set<HTMLElement>()
  for (const el of outermost)
    for (let at: Element | null = el; at?.parentNode && at !== document.body; at = parentOf(at))
      for (const sibling of at.parentNode.children)
        if (sibling instanceof HTMLElement && !spared.has(sibling)) inert.add(sibling)
  const releases = [...inert].map(makeInert)
  return () => {
    for (const release of releases) release()
  }
}

/** Makes everything outside the given elements inert. `keep` spares one more. */
export function inertOutside(elements: HTMLElement[]) {
  let kept = elements
  let release = applyInert(kept)
  let isReleased = false

  /** Applies the new list first, so that nothing is usable in between. */
  function reapply(next: HTMLElement[]) {
    if (isReleased) return
    kept = next
    const previous = release
    release = applyInert(kept)
    previous()
  }

  return {
    keep(el: HTMLElement): Release {
      reapply([...kept, el])
      return once(() => reapply(kept.filter((each) => each !== el)))
    },
    release: once(() => {
      isReleased = true
      release()
    }),
  }
}
