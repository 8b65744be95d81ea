import { on, type Release, releaseAll } from '../../kit/kernel/events.ts'
import { noteMovement, whenSettled } from '../painter/when-settled.ts'

/** Tells when a host may have moved or changed its size or colours, and when it comes into view. */
export function watchHost(
  host: HTMLElement,
  onChange: () => void,
  onVisible: (isVisible: boolean) => void,
): Release {
  let place = ''
  /** The end of any animation on the page may have moved the host. */
  const checkPlace = () => {
    const { left, top } = host.getBoundingClientRect()
    const now = `${left.toFixed(1)} ${top.toFixed(1)}`
    if (now !== place) onChange()
    place = now
  }
  const resize = new ResizeObserver(onChange)
  resize.observe(host)
  const page = new ResizeObserver(checkPlace)
  page.observe(document.body)
  const sight = new IntersectionObserver((entries) => onVisible(entries.at(-1)!.isIntersecting))
  sight.observe(host)
  const theme = new MutationObserver(onChange)
  theme.observe(document.documentElement, { attributeFilter: ['class', 'data-theme'] })
  return releaseAll([
    on(document, 'animationend', checkPlace),
    on(document, 'transitionend', checkPlace),
    on(document, 'scroll', checkPlace, { capture: true, passive: true }),
    () => {
      for (const observer of [resize, page, sight, theme]) observer.disconnect()
    },
  ])
}

/** Whether a scroll moves something behind a host. */
function scrollsBehind(scrolled: EventTarget | null, host: HTMLElement): boolean {
  if (!(scrolled instanceof Element) || scrolled.contains(host)) return true
  const [a, b] = [scrolled.getBoundingClientRect(), host.getBoundingClientRect()]
  return a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top
}

/** Tells when the page around a host has changed and come to rest, and at once when something scrolls behind the host. */
export function watchPage(host: HTMLElement, onChange: () => void, onScroll: () => void): Release {
  let timer = 0
  const changed = () => {
    noteMovement()
    if (timer) return
    whenSettled((next) => {
      timer = next
    }, onChange)
  }
  const observer = new MutationObserver((records) => {
    // Drawing glass changes its canvas.
    if (records.some(({ target }) => !host.contains(target) && !(target instanceof HTMLCanvasElement)))
      changed()
  })
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    characterData: true,
    attributeFilter: ['class', 'style', 'src', 'data-glass-ready'],
  })
  return releaseAll([
    on(document, 'scroll', ({ target }) => scrollsBehind(target, host) && onScroll(), {
      capture: true,
      passive: true,
    }),
    () => {
      observer.disconnect()
      clearTimeout(timer)
    },
  ])
}
