import { once, type Release, releaseAll } from '../kernel/events.ts'
import { setStyle } from '../kernel/inline-style.ts'
import { perDocument } from '../kernel/per-document.ts'

const locks = perDocument(() => ({ count: 0, thaw: undefined as Release | undefined }))

function freezeScroller(doc: Document): Release {
  const root = doc.documentElement
  const scrollbar = doc.defaultView!.innerWidth - root.clientWidth
  return releaseAll([
    setStyle(root, 'overflow', 'hidden'),
    setStyle(root, 'scroll-behavior', 'auto'),
    // The page keeps its width while the scrollbar is away.
    scrollbar > 0 ? setStyle(root, 'scrollbar-gutter', 'stable') : undefined,
    scrollbar > 0 ? setStyle(root, '--scrollbar-width', `${scrollbar}px`) : undefined,
  ])
}

/** Keeps the page from scrolling until every lock is released. */
export function lockScroll(doc = document): Release {
  const lock = locks(doc)
  lock.count += 1
  lock.thaw ??= freezeScroller(doc)
  return once(() => {
    lock.count -= 1
    if (lock.count > 0) return
    lock.thaw?.()
    lock.thaw = undefined
  })
}
