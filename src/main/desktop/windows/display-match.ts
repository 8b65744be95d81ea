/*
 * Finds, for each display a workspace remembers, the current display that it most likely is.
 * Matching runs in passes from the strongest evidence to the weakest: uuid, hardware numbers,
 * label with size, and finally position. The passes share the set of free displays and the map of
 * matches, so what an earlier pass has claimed is out of reach for a later one. Their order
 * therefore decides the result.
 */
import type { DisplayIdentity, Frame } from '../../../shared/ipc/windows.ts'
import { deriveDisplayKey, hasHardwareIdentity, placeableDisplays } from './display-identity.ts'
import { nearest } from './frame.ts'

/** A display as a workspace remembers it. */
export interface SavedDisplay extends Frame {
  label?: string
  internal?: boolean
  workArea?: Frame
  key?: string
  uuid?: string
  vendor?: number
  model?: number
  serial?: number
}

export interface DisplayMatch {
  display: DisplayIdentity
  /** "slot": matched by its position among the same number of displays. */
  how: 'uuid' | 'hw' | 'label' | 'slot'
}

/**
 * Fills in what older or sparse saved data lacks with the values that mean "unknown". `internal`
 * stays undefined, because "not recorded" has to differ from "external" in the label pass.
 */
function marksOf({ x, y, w, h, ...saved }: SavedDisplay) {
  const { uuid = '', vendor = 0, model = 0, serial = 0, internal, label = '' } = saved
  const bounds = { x, y, w, h }
  return { uuid: uuid.trim(), vendor, model, serial, internal, label: label.trim(), bounds }
}

/**
 * A stored key wins over a derived one, also when the marks would now give another key. An empty
 * one is derived anew.
 */
export const savedDisplayKey = (saved: SavedDisplay): string => saved.key || deriveDisplayKey(marksOf(saved))

/** Matches each saved display, by its key, to a current one. The most reliable evidence is used first. */
export function matchDisplays(
  saved: readonly SavedDisplay[],
  current: readonly DisplayIdentity[],
): Map<string, DisplayMatch | null> {
  // Mirrors are left out, here and in the count that the slot pass compares.
  const candidates = placeableDisplays(current)
  const free = new Set(candidates)
  const matches = new Map<string, DisplayMatch | null>()
  const wanted = new Map<string, SavedDisplay>()
  for (const display of saved) {
    const key = savedDisplayKey(display)
    // Of saved displays with the same key, the first is kept. The others neither claim a display
    // nor raise the count.
    if (wanted.has(key)) continue
    wanted.set(key, display)
    // Entered as null at once, so that a display without a match still appears in the result.
    matches.set(key, null)
  }

  type Marks = ReturnType<typeof marksOf>
  // Runs one pass over the saved displays that have no match yet, in their saved order.
  function claim(how: DisplayMatch['how'], fits: (marks: Marks, display: DisplayIdentity) => boolean) {
    for (const [key, display] of wanted) {
      if (matches.get(key)) continue
      const marks = marksOf(display)
      const fitting = [...free].filter((candidate) => fits(marks, candidate))
      // A uuid or hardware match is taken as it is. Looser evidence can fit several displays, and
      // then the one whose centre is nearest wins.
      const found = how === 'uuid' || how === 'hw' ? fitting[0] : nearest(marks.bounds, fitting)
      if (!found) continue
      // One current display serves at most one saved display.
      free.delete(found)
      matches.set(key, { display: found, how })
    }
  }

  claim('uuid', ({ uuid }, display) => uuid !== '' && uuid === display.uuid)
  claim(
    'hw',
    (marks, { vendor, model, serial }) =>
      hasHardwareIdentity(marks) &&
      marks.vendor === vendor &&
      marks.model === model &&
      marks.serial === serial,
  )
  // The size must be equal. A missing label on either side doesn't count against a match, and
  // neither does a saved display that doesn't record whether it was built in.
  claim('label', ({ label, internal, bounds }, display) => {
    const sameSize = bounds.w === display.bounds.w && bounds.h === display.bounds.h
    const today = display.label.trim()
    const sameLabel = !label || !today || label === today
    return sameSize && sameLabel && (internal === undefined || internal === display.internal)
  })
  // The slot pass refuses a pair only if both sides are known. Both would have matched earlier if
  // they agreed on that evidence, so a saved uuid `U` isn't given to a display with uuid `V`.
  const isKnown = (marks: Marks | DisplayIdentity) => marks.uuid !== '' || hasHardwareIdentity(marks)
  // With the same number of displays, they are matched by position.
  if (wanted.size === candidates.length)
    claim('slot', (marks, display) => !isKnown(marks) || !isKnown(display))
  return matches
}
