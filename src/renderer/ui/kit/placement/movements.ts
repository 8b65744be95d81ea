import { on, once, type Release, releaseAll } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'

const OPTIONS = { capture: true, passive: true }
/** What may move things in a page or in a shadow root. A transition moves them only once its delay has passed. */
const ROOT_EVENTS = ['scroll', 'load', 'transitionstart', 'animationstart']
/** Typing, hover and focus change sizes too. Those of a shadow root reach its document. */
const PAGE_EVENTS = [...ROOT_EVENTS, 'input', 'pointermove', 'focusin']

function watchRoot(root: Node, types: string[], wake: () => void): Release {
  const observer = new MutationObserver(wake)
  observer.observe(root, { subtree: true, childList: true, attributes: true, characterData: true })
  return releaseAll([
    () => observer.disconnect(),
    ...types.map((type) => on<EventTarget, string>(root, type, wake, OPTIONS)),
  ])
}

/** Calls every open positioner when something in the page may have moved. */
const movements = perDocument((doc) => {
  const wakes = new Set<() => void>()
  const roots = new Map<ShadowRoot, { count: number; stop: Release }>()
  let release: Release | undefined
  const wakeAll = () => {
    for (const wake of wakes) wake()
  }

  function listen(): Release {
    const win = doc.defaultView!
    return releaseAll([
      watchRoot(doc, PAGE_EVENTS, wakeAll),
      on(win, 'resize', wakeAll),
      on(win.visualViewport!, 'resize', wakeAll),
      on(win.visualViewport!, 'scroll', wakeAll),
      on(doc.fonts, 'loadingdone', wakeAll),
    ])
  }

  return {
    watch(wake: () => void): Release {
      wakes.add(wake)
      release ??= listen()
      return once(() => {
        wakes.delete(wake)
        if (wakes.size > 0) return
        release?.()
        release = undefined
      })
    },
    watchShadowRoots(watched: ShadowRoot[]): Release {
      for (const root of watched) {
        const known = roots.get(root) ?? { count: 0, stop: watchRoot(root, ROOT_EVENTS, wakeAll) }
        known.count += 1
        roots.set(root, known)
      }
      return once(() => {
        for (const root of watched) {
          const known = roots.get(root)!
          known.count -= 1
          if (known.count > 0) continue
          known.stop()
          roots.delete(root)
        }
      })
    },
  }
})

export const watchMoves = (doc: Document, wake: () => void): Release => movements(doc).watch(wake)

/** Also wakes the positioners for what moves inside shadow roots, of which the document hears nothing. */
export const watchShadowRoots = (doc: Document, roots: ShadowRoot[]): Release =>
  movements(doc).watchShadowRoots(roots)

/** The shadow roots that a node lies in, the innermost first. */
export function shadowRootsAround(node: Node): ShadowRoot[] {
  const root = node.getRootNode()
  return root instanceof ShadowRoot ? [root, ...shadowRootsAround(root.host)] : []
}
