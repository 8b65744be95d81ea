import type { Point } from '../../../../platform/screen.ts'
import { type Frame, grown, liesInside } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { compareTarget } from '../../../desktop/perception/elements/compare-target.ts'
import { coveredShare } from '../../../desktop/perception/elements/covered-share.ts'
import type { PointHit } from '../../../desktop/perception/elements/point-hit.ts'
import type { DirtyRect } from '../../../desktop/perception/geometry.ts'
import { boxContains, COARSE_TAGS, hitTag } from './inspect-point.ts'
import type { ObservedScreen } from './observation-memory.ts'

const WATCHED_RADIUS_PX = 16
/** A smaller change of the watched area, such as a blinking caret, does not replace a target. */
const CHANGED_SHARE_MIN = 0.05
const SAME_PLACE_PX = 12
const WITHHELD_IN_A_ROW_MAX = 2
const OWN_NOTE_MS = 10_000
const OWN_NOTE_REACH_PX = 420
const PREFIX_MATCH_MIN = 8
const LIVE_ROW_MARGIN_PX = 2

/** What these show can change while their label and frame stay. */
const VALUE_TAGS =
  'textfield textarea combobox slider stepper progressindicator progressbar levelindicator valueindicator'.split(
    ' ',
  )

/** Reports where the screen has changed. Null means that it cannot say. */
export interface ChangeEvidence {
  rectsSince(frameAt: number, region: Frame): readonly DirtyRect[] | null
}

export interface StaleVoidDeps {
  /** Null without a feed, and while screen capture is switched off. */
  evidence(): ChangeEvidence | null
  live(): { pid: number; elements: readonly GuideElement[] } | null
  selfPid: number
  now?(): number
}

export interface StaleCheck extends Pick<ObservedScreen, 'owner' | 'seen'> {
  point: Point
  /** When the screenshot that the model aimed with was taken. */
  frameAt: number
  aimed?: GuideElement
  hit: PointHit | null
}

const comparable = (label: string) =>
  oneLine(label)
    .replace(/ (?:[▸›▶>]+$|[⌘⇧⌥⌃].*)/, '')
    .replace(/[….]+$/, '')
    .toLowerCase()

/** Ignores case, a menu item's arrow or shortcut, and a long label's cut end. */
export function labelsMatch(one: string, other: string): boolean {
  const [short = '', long = ''] = [one, other].map(comparable).sort((a, b) => a.length - b.length)
  return short !== '' && (short === long || (short.length >= PREFIX_MATCH_MIN && long.startsWith(short)))
}

const spot = (point: Point): Frame => ({ ...point, w: 0, h: 0 })

function unionOf(rects: readonly DirtyRect[]): Frame {
  const [x, y] = [Math.min(...rects.map((rect) => rect[0])), Math.min(...rects.map((rect) => rect[1]))]
  const right = Math.max(...rects.map((rect) => rect[0] + rect[2]))
  return { x, y, w: right - x, h: Math.max(...rects.map((rect) => rect[1] + rect[3])) - y }
}

/** Whether the hit lies in a window that the observation did not show. */
function hitsUnseenWindow({ hit, owner, seen }: StaleCheck): boolean {
  if (!hit || !owner) return false
  const { pid, window } = hit
  if (seen?.windows.some((each) => each.id === window?.id && each.pid === (window.pid ?? each.pid)))
    return false
  if (pid && pid !== owner.pid && !seen?.pids.includes(pid)) return true
  return !!seen && !!window?.id && window.id !== owner.windowId
}

/** Withholds a pointer action whose target has changed since the screenshot that it was aimed with. */
export function createStaleVoidGate({ evidence, live, selfPid, now = Date.now }: StaleVoidDeps) {
  let ownNote: (Point & { at: number; pid?: number }) | undefined
  let withheld: Point[] = []

  const isOwnWindow = (hit: PointHit | null) => hit?.pid === selfPid || hit?.window?.pid === selfPid

  function hasWindowChangeOrModal(check: StaleCheck): boolean {
    const { owner, seen } = check
    const { pid = 0, elements = [] } = live() ?? {}
    if (owner && pid > 0 && pid !== owner.pid && !seen?.pids.includes(pid)) return true
    return elements.some(({ ax }) => ax?.blocked) || hitsUnseenWindow(check)
  }

  /** Whether the element at the point still has the aimed row's label. */
  function hasSameLabel({ point, aimed, hit }: StaleCheck, patch: Frame): boolean {
    if (!aimed) return false
    const isAtPoint = (frame: Frame, margin: number) =>
      liesInside(spot(point), grown(frame, margin)) && !boxContains(frame, patch)
    if (hit?.frame && isAtPoint(hit.frame, 6) && labelsMatch(hit.label, aimed.label)) return true
    if (hit?.label.trim() && ![...COARSE_TAGS, 'menu'].includes(hitTag(hit))) return false
    const [row] = (live()?.elements ?? [])
      .filter(({ source, ax, label }) => source !== 'pixel' && !ax?.blocked && label.trim())
      .filter(({ bbox }) => bbox.w > 0 && bbox.h > 0 && isAtPoint(bbox, LIVE_ROW_MARGIN_PX))
      .sort((one, other) => one.bbox.w * one.bbox.h - other.bbox.w * other.bbox.h)
    return !!row && labelsMatch(row.label, aimed.label)
  }

  function followsOwnHoverOrMenu({ point, owner }: StaleCheck): boolean {
    if (!ownNote || now() - ownNote.at > OWN_NOTE_MS) return false
    const distance = Math.max(Math.abs(ownNote.x - point.x), Math.abs(ownNote.y - point.y))
    return distance <= OWN_NOTE_REACH_PX && (!ownNote.pid || !owner || ownNote.pid === owner.pid)
  }

  function staleReason(check: StaleCheck): string | undefined {
    const { point, frameAt, aimed, hit, owner, seen } = check
    const watched = grown(spot(point), WATCHED_RADIUS_PX)
    const rects = evidence()?.rectsSince(frameAt, watched)
    if (rects?.length === 0) return undefined
    const patch = rects ? unionOf(rects) : null
    const verdict = aimed && hit && compareTarget(aimed, hit, { selfPid, patch, seen, owner })
    if (verdict) return verdict === 'same' ? undefined : verdict
    if (!patch) return undefined

    const changedInside = !!aimed && (VALUE_TAGS.includes(aimed.tag) || boxContains(aimed.bbox, patch))
    if (changedInside || isOwnWindow(hit) || hasWindowChangeOrModal(check)) return 'pixels-changed'
    if (coveredShare(rects ?? [], watched) < CHANGED_SHARE_MIN) return undefined
    return hasSameLabel(check, patch) || followsOwnHoverOrMenu(check) ? undefined : 'pixels-changed'
  }

  return {
    /** Records that the run itself hovered or opened a menu, which changes the pixels nearby. */
    noteMenuOrHover(point: Point, pid?: number): void {
      ownNote = { ...point, pid, at: now() }
    },

    /**
     * Returns why the action is withheld. A place is withheld once, and at most two actions in a row, so that an
     * animation cannot block a run.
     */
    check(check: StaleCheck): string | undefined {
      const { x, y } = check.point
      const isSpent =
        withheld.length >= WITHHELD_IN_A_ROW_MAX ||
        withheld.some((place) => Math.hypot(place.x - x, place.y - y) <= SAME_PLACE_PX)
      const reason = isSpent ? undefined : staleReason(check)
      withheld = reason ? [...withheld, check.point] : []
      if (reason)
        console.log(`[jarn-desktop] action withheld: the target changed since the screenshot (${reason})`)
      return reason
    },

    reset(): void {
      ownNote = undefined
      withheld = []
    },
  }
}
