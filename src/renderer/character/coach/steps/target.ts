import { centreOf, type Frame, frameOf, validFrame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { ComputerObservation } from '../../../../shared/ipc/computer-acts.ts'
import { withoutShortcuts } from '../../../../shared/overlay/highlight/find-by-text.ts'
import { intersectHighlightRect, visibleBounds } from '../../../../shared/overlay/highlight/rects.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { CoachStep } from './step.ts'

const QUOTED_RE = /(?<!\w)["“„'‘«「] ?([^"“”'‘’»」]{2,40}?) ?["“”'’»」]/
const NAMED_RE =
  /\b(?:[Cc]lick|[Tt]ap|[Ss]elect|[Cc]hoose|[Oo]pen|[Pp]ress|[Hh]it) (?:on )?(?:the )?([A-Z\d][\w&+-]*(?: [A-Z\d][\w&+-]*){0,3})/

/** A step that names an element never falls back to its region. */
export function resolveTargetRect(
  { targetIndex, targetRegion }: CoachStep,
  { elements = [], displays = [] }: Pick<ComputerObservation, 'elements' | 'displays'>,
): Frame | null {
  if (targetIndex !== undefined) return visibleBounds(elements.find(({ index }) => index === targetIndex))
  const bounds = (displays.find(({ active }) => active) ?? displays[0])?.bounds
  const share = targetRegion && intersectHighlightRect(targetRegion, { x: 0, y: 0, w: 1, h: 1 })
  if (!bounds || !share) return null
  const { x, y, w, h } = frameOf(bounds)
  return validFrame({ x: x + share.x * w, y: y + share.y * h, w: share.w * w, h: share.h * h })
}

/** Finds an element of an earlier read in a fresh one: the nearest with its tag and label. */
export function findMatchingElement(
  anchor: GuideElement,
  fresh: readonly GuideElement[],
): GuideElement | null {
  const plain = ({ label }: GuideElement) => label.trim().toLowerCase()
  const from = centreOf(anchor.bbox)
  const [nearest] = fresh
    .filter((element) => element.tag === anchor.tag && plain(element) === plain(anchor))
    .map((element) => {
      const { x, y } = centreOf(element.bbox)
      return { element, distance: Math.hypot(x - from.x, y - from.y) }
    })
    .sort((a, b) => a.distance - b.distance)
  return nearest && (plain(anchor) ? nearest.distance < 800 : nearest.distance <= 60) ? nearest.element : null
}

/** The text to look for on the screen: the step's label, else a quoted phrase, else the capitalised words after the verb. */
export function coachTextTarget({ targetLabel, say }: CoachStep): string | null {
  const given = targetLabel || QUOTED_RE.exec(say)?.[1] || NAMED_RE.exec(say)?.[1] || ''
  const text = trimEndChars(
    withoutShortcuts(given).replace(/["“”]|(?<!\w)['‘’]|['‘’](?!\w)/g, ''),
    ' .,:;!?',
  ).trim()
  return text.length >= 2 && text.length <= 40 ? text : null
}

/** Whether the control under a guessed rectangle is small enough to be what the guess meant. */
export const snapsToControl = (guess: Frame, hit: Frame): boolean =>
  hit.w <= 700 && hit.h <= 240 && hit.w * hit.h <= Math.max(8 * guess.w * guess.h, 160 * 60)

export function coveredByOther(want: string, hit: string): boolean {
  const plain = (label: string) =>
    oneLine(withoutShortcuts(label).replace(/[^\p{L}\d]+/gu, ' ')).toLowerCase()
  const [wanted, found] = [plain(want), plain(hit)]
  return !wanted.includes(found) && !found.includes(wanted)
}
