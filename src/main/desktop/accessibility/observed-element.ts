import type { Frame } from '../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../shared/desktop/guide-element.ts'
import { isId } from '../helper/system-id.ts'

/** An element of a capture, of the live feed or of a search; each source fills what it knows. */
export type ObservedElement = Partial<GuideElement> & Partial<Frame>

/** The process that an element belongs to. */
export function extractPidFromElement({ pid, target }: ObservedElement): number | undefined {
  if (isId(pid)) return pid
  return isId(target?.pid) ? target.pid : undefined
}

export function readElementRect(element: ObservedElement): Frame | undefined {
  const { x, y, w, h } = element.bbox ?? element
  return [x, y, w, h].every(Number.isFinite) ? ({ x, y, w, h } as Frame) : undefined
}

export function elementCenter(element: ObservedElement): { x: number; y: number } | null {
  const { x, y, w = 0, h = 0 } = element.bbox ?? element
  if (!Number.isFinite(x) || !Number.isFinite(y)) return null
  return { x: Math.round(x! + w / 2), y: Math.round(y! + h / 2) }
}
