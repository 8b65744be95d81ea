import type { ElementBox, GuideElement } from '../../../shared/guide-element.ts'

/** An element of a capture, of the live feed or of a search; each source fills what it knows. */
export type ObservedElement = Partial<GuideElement> & Partial<ElementBox>

const isPid = (pid: number | undefined): pid is number => Number.isFinite(pid) && pid! > 0

/** The process that an element belongs to. */
export function extractPidFromElement({ pid, target }: ObservedElement): number | undefined {
  return [pid, target?.pid].find(isPid)
}

export function readElementRect(element: ObservedElement): ElementBox | undefined {
  const { x, y, w, h } = element.bbox ?? element
  return [x, y, w, h].every(Number.isFinite) ? ({ x, y, w, h } as ElementBox) : undefined
}

export function elementCenter(element: ObservedElement): { x: number; y: number } | null {
  const { x, y, w = 0, h = 0 } = element.bbox ?? element
  if (!Number.isFinite(x) || !Number.isFinite(y)) return null
  return { x: Math.round(x! + w / 2), y: Math.round(y! + h / 2) }
}
