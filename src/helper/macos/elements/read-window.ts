import type { Frame } from '../../../shared/desktop/frame.ts'
import type { Ref } from '../system/functions.ts'
import type { ElementReader, ReadElement } from './read-element.ts'

/** A window with more elements than this shows only the first of them. */
const MAX_VISITED = 8000
/** Other errors mean that the app doesn't answer, or that nothing may be read. */
const UNREADABLE = ['stale-target', 'failed']

export interface WindowReading {
  window: ReadElement
  /** In the order of the tree, each with the address of the page that holds it. */
  elements: { element: ReadElement; document: string | undefined }[]
  visited: number
  offscreen: number
  /** The time was up, or there were too many elements. */
  partial: boolean
}

function meet(one: Frame, other: Frame): Frame {
  const [x, y] = [Math.max(one.x, other.x), Math.max(one.y, other.y)]
  const w = Math.min(one.x + one.w, other.x + other.w) - x
  const h = Math.min(one.y + one.h, other.y + other.h) - y
  return { x, y, w: Math.max(0, w), h: Math.max(0, h) }
}

const hasArea = (frame: Frame | undefined): frame is Frame =>
  frame !== undefined && frame.w > 0 && frame.h > 0

/** Returns undefined for an element that has disappeared since its parent was read, or that its app can't describe. */
export function ifReadable<Result>(read: () => Result): Result | undefined {
  try {
    return read()
  } catch (error) {
    if (!UNREADABLE.includes((error as Error).message)) throw error
    return undefined
  }
}

/**
 * Reads what is visible in a window. Unless `scrolled` is set, an element that is scrolled out of view is skipped with
 * all that is in it.
 */
export function readWindow(
  ref: Ref,
  readElement: ElementReader,
  { deadline, scrolled = false }: { deadline: number; scrolled?: boolean | undefined },
): WindowReading {
  const window = readElement(ref)
  let hasEnded = false
  const reading: WindowReading = { window, elements: [], visited: 1, offscreen: 0, partial: false }

  /** An app that stops answering ends the reading. */
  function tryToRead(ref: Ref): ReadElement | undefined {
    try {
      return ifReadable(() => readElement(ref))
    } catch {
      hasEnded = true
      return undefined
    }
  }

  const isOver = () => hasEnded || reading.visited >= MAX_VISITED || performance.now() > deadline

  function visit(children: readonly Ref[], clip: Frame | undefined, page: string | undefined): void {
    for (const child of children) {
      const element = isOver() ? undefined : tryToRead(child)
      reading.visited++
      if (isOver()) {
        reading.partial = true
        return
      }
      if (!element) continue
      const { role, frame, tag, facts } = element
      if (hasArea(frame) && clip && !hasArea(meet(frame, clip))) {
        reading.offscreen++
        continue
      }
      const document = role === 'AXWebArea' ? (facts.url ?? page) : page
      if (tag && hasArea(frame)) reading.elements.push({ element, document })
      const scrolls = role === 'AXScrollArea' && !scrolled && hasArea(frame)
      visit(element.children, scrolls ? (clip ? meet(frame, clip) : frame) : clip, document)
    }
  }

  visit(window.children, !scrolled && hasArea(window.frame) ? window.frame : undefined, undefined)
  return reading
}
