import type { DesktopWindow, Frame } from '../../../shared/ipc/windows.ts'
import { isFrame, overlapArea } from '../windows/frame.ts'
import type { AppRef } from './same-app.ts'

/** How far a popover may stick out of its window, in points. */
const OVERLAY_EDGE_TOLERANCE = 4
/** A row that covers more of a window than this is a separate window. */
const OVERLAY_MAX_AREA_FRACTION = 0.4
/** macOS needs about this long to move to the desktop that holds an application's windows. */
const SPACE_SWITCH_MS = 800
/** The application's windows may go out of sight again later. */
const SPACE_SWITCH_FORGET_MS = 10_000

/** The window that has the focus. */
export interface WindowOwner {
  pid: number
  windowId: number
}

export type WindowRow = Pick<DesktopWindow, 'app' | 'pid' | 'id' | 'title' | 'bundle' | 'minimized'> &
  Frame & {
    onScreen?: boolean
    /** 0 for ordinary windows. */
    layer?: number
  }

export const sameOwner = (
  one: WindowOwner | null | undefined,
  other: WindowOwner | null | undefined,
): boolean => Boolean(one && other && one.pid === other.pid && one.windowId === other.windowId)

export const isUsableOwner = (owner: WindowOwner | null): owner is WindowOwner =>
  owner !== null && owner.pid > 0 && owner.windowId > 0

const identityKey = ({ name, bundle }: AppRef) => `${name}\0${bundle}`

function rowsOfFront(windows: readonly WindowRow[], front: AppRef, selfPid: number): WindowRow[] {
  return windows.filter(
    ({ app, pid, bundle }) =>
      pid !== selfPid && (front.bundle && bundle ? bundle === front.bundle : app === front.name),
  )
}

const isOnScreen = ({ onScreen }: WindowRow) => onScreen !== false

/** Whether the application has windows, but none on the desktop that is shown. */
function windowsOnOtherSpace(windows: readonly WindowRow[], front: AppRef, selfPid: number): boolean {
  const rows = rowsOfFront(windows, front, selfPid).filter(
    ({ layer = 0, minimized }) => layer === 0 && !minimized,
  )
  return rows.length > 0 && !rows.some(isOnScreen)
}

const isAnchored = (row: Frame, base: Frame) =>
  row.x >= base.x - OVERLAY_EDGE_TOLERANCE &&
  row.y >= base.y - OVERLAY_EDGE_TOLERANCE &&
  row.x + row.w <= base.x + base.w + OVERLAY_EDGE_TOLERANCE &&
  row.y < base.y + base.h

/** Whether the row is a menu or a popover of the base window, and not a window that people work in. */
function isTransientOverlay(row: WindowRow, base: WindowRow, titlesReadable: boolean): boolean {
  return (
    titlesReadable &&
    row.pid === base.pid &&
    row.id !== base.id &&
    row.title.trim() === '' &&
    isFrame(row) &&
    isFrame(base) &&
    isAnchored(row, base) &&
    overlapArea(row, base) <= OVERLAY_MAX_AREA_FRACTION * base.w * base.h
  )
}

export type FocusOwner = ReturnType<typeof createFocusOwner>

/** Finds the focused window, and remembers a failed search so that callers can wait for a switch of desktops. */
export function createFocusOwner() {
  /** The front application whose windows were all on another desktop, and since when. */
  let offSpace: { key: string; since: number } | undefined

  /** Whether the Mac may still be on its way to the desktop that holds the application's windows. */
  const isSpaceSwitchPending = (front: AppRef, now = Date.now()): boolean =>
    offSpace?.key === identityKey(front) && now - offSpace.since < SPACE_SWITCH_MS

  function noteOffSpace(front: AppRef, now: number): void {
    const key = identityKey(front)
    // The first read's time is kept: windows that stay away are minimized and will not appear.
    if (offSpace?.key !== key || now - offSpace.since > SPACE_SWITCH_FORGET_MS) offSpace = { key, since: now }
  }

  /** The front application's window that has the focus, among the windows from front to back. */
  function focusOwnerWindow(
    windows: readonly WindowRow[],
    front: AppRef,
    selfPid: number,
    titlesReadable: boolean,
    now = Date.now(),
  ): WindowOwner | null {
    const rows = rowsOfFront(windows, front, selfPid).filter(isOnScreen)
    const owner =
      rows.find(
        (row, at) => !rows.slice(at + 1).some((base) => isTransientOverlay(row, base, titlesReadable)),
      ) ?? rows[0]
    if (owner) {
      if (offSpace?.key === identityKey(front)) offSpace = undefined
      return { pid: owner.pid, windowId: owner.id }
    }
    if (windowsOnOtherSpace(windows, front, selfPid)) noteOffSpace(front, now)
    return null
  }

  return { focusOwnerWindow, isSpaceSwitchPending }
}

const rounded = (value: number, digits: number) => Number(value.toFixed(digits))

/** The log facts about the expected window and the focused one. */
export function refusalWindowFacts(
  rows: readonly (WindowRow & { z?: number })[],
  expected: WindowOwner | null,
  actual: WindowOwner | null,
  titlesReadable: boolean,
) {
  const find = (owner: WindowOwner | null) =>
    rows.find(({ pid, id }) => sameOwner(owner, { pid, windowId: id }))
  const [from, to] = [find(expected), find(actual)]
  const factsOf = (row: WindowRow & { z?: number }) => ({
    frame: [row.x, row.y, row.w, row.h].map((side) => rounded(side, 1)),
    titled: row.title.trim() !== '',
    onScreen: isOnScreen(row),
    z: row.z,
  })
  const facts = {
    titlesReadable,
    expected: from ? factsOf(from) : null,
    actual: to ? { ...factsOf(to), sameProcess: from?.pid === to.pid } : null,
  }
  if (!from || !to || from === to) return facts
  const anchored = isAnchored(to, from)
  const area = from.w * from.h
  return {
    ...facts,
    anchored,
    inside: anchored && to.y + to.h <= from.y + from.h + OVERLAY_EDGE_TOLERANCE,
    ...(area === 0 ? {} : { areaFraction: rounded(overlapArea(to, from) / area, 2) }),
    overlay: isTransientOverlay(to, from, titlesReadable),
  }
}
