import { on, once, type Release, releaseAll } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'

const INSET = '--keyboard-inset'
const HEIGHT = '--visual-viewport-height'

interface Measure {
  /** How many pixels of the window the on-screen keyboard covers. */
  inset: number
  /** The height that is visible. */
  height: number
}

/** Measures the visible part of the window once for everyone who follows it. */
const visibleParts = perDocument((doc) => {
  const win = doc.defaultView!
  const viewport = win.visualViewport!
  const followers = new Set<(measure: Measure) => void>()
  let stop: Release | undefined

  function measure(): Measure {
    const { height, offsetTop, scale } = viewport
    // A page that the user has zoomed in also has a smaller visual viewport.
    const inset = scale === 1 ? Math.max(0, Math.round(win.innerHeight - height - offsetTop)) : 0
    return { inset, height: Math.round(height) }
  }
  function report() {
    const measured = measure()
    for (const follower of followers) follower(measured)
  }
  return {
    follow(follower: (measure: Measure) => void): Release {
      followers.add(follower)
      stop ??= releaseAll([on(viewport, 'resize', report), on(viewport, 'scroll', report)])
      follower(measure())
      return once(() => {
        followers.delete(follower)
        if (followers.size > 0) return
        stop?.()
        stop = undefined
      })
    },
  }
})

/** What `trackKeyboard` has written on an element. */
export const keyboardInset = (el: HTMLElement) => Number.parseFloat(el.style.getPropertyValue(INSET)) || 0

/**
 * Tells an element's style by `--keyboard-inset`, `--visual-viewport-height` and `data-keyboard` what the on-screen keyboard
 * covers. `before` and `after` are called around each later change.
 */
export function trackKeyboard(el: HTMLElement, onChange: { before?(): void; after?(): void } = {}): Release {
  let known: number | undefined
  const stop = visibleParts(el.ownerDocument).follow(({ inset, height }) => {
    const changes = known !== undefined && known !== inset
    if (changes) onChange.before?.()
    known = inset
    el.style.setProperty(INSET, `${inset}px`)
    el.style.setProperty(HEIGHT, `${height}px`)
    el.toggleAttribute('data-keyboard', inset > 0)
    if (changes) onChange.after?.()
  })
  return releaseAll([
    stop,
    () => {
      el.style.removeProperty(INSET)
      el.style.removeProperty(HEIGHT)
      el.removeAttribute('data-keyboard')
    },
  ])
}
