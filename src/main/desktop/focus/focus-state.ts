import type { ComputerFocusGuard } from './computer-focus-guard.ts'
import type { FocusOwner, WindowOwner } from './focus-owner.ts'
import { type AppRef, isSameFront } from './same-app.ts'

const FOCUS_ATTEMPTS = 3
/** Together with the pause, long enough for macOS to switch desktops. */
const SPACE_SWITCH_ATTEMPTS = 12

/** Returned by a hand-off that can't name the user's application. */
export const NO_KNOWN_USER_APP = Symbol('no known user app')

/** Why no window was found: one of Jarn's own is in front, nothing is to be found, or the front moved meanwhile. */
type FocusReason = 'jarn-frontmost' | 'unavailable' | 'changed'

/** What has the focus right now. */
export interface FocusState extends Partial<AppRef> {
  owner: WindowOwner | null
  /** Only without an owner. */
  reason?: FocusReason
  /** The front belongs to the process that the run has observed. */
  ownerFront: boolean
  /** The application that the run still waits for, or that this read saw arrive. */
  expectedFront?: string
  /** One of Jarn's own windows is in front, and the user's previous application is unknown. */
  userAppUnknown?: true
  /** The owner is the desktop itself. */
  surface?: 'desktop'
}

export interface FocusReads {
  frontmost(): Promise<AppRef>
  windowOwner(front: AppRef): Promise<WindowOwner | null>
}

export interface FocusStateDeps extends FocusReads, Pick<FocusOwner, 'isSpaceSwitchPending'> {
  guard: Pick<ComputerFocusGuard, 'classifyFront' | 'expectedFront'>
  isJarn(app: AppRef): boolean
  /** Gives the front back to the application that the user was in. */
  handOff(): Promise<AppRef | null | typeof NO_KNOWN_USER_APP>
  pause(): Promise<unknown>
  log(line: string): void
  now?(): number
  /** A second source for the front application, used when the first can't name it. */
  workspaceFront?(): AppRef | null
  restoreMinimized?(front: AppRef): Promise<WindowOwner | null>
  /** The desktop, where that is what the application in front shows. */
  surfaceOwner?(front: AppRef): Promise<WindowOwner | null>
}

const NOBODY: AppRef = { name: '', bundle: '' }

/** Looks for the focused window of the expected application until there is one, or the front has moved. */
async function findStableFocusWindow(
  expected: AppRef,
  read: () => Promise<{ front: AppRef; owner: WindowOwner | null }>,
  pause: () => Promise<unknown>,
  attempts: number,
  isSwitchPending: () => boolean,
): Promise<{ owner: WindowOwner | null; changed: boolean }> {
  let limit = attempts
  for (let attempt = 1; attempt <= limit; attempt++) {
    const { front, owner } = await read()
    if (!isSameFront(front, expected)) return { owner: null, changed: true }
    if (owner) return { owner, changed: false }
    if (isSwitchPending()) limit = Math.max(limit, SPACE_SWITCH_ATTEMPTS)
    if (attempt < limit) await pause()
  }
  return { owner: null, changed: false }
}

/** Converts the guard's classification to the fields of a focus state. */
function focusVerdictFields(
  guard: FocusStateDeps['guard'],
  front: AppRef,
  owner: WindowOwner | null,
  log: FocusStateDeps['log'],
  now: number,
): Pick<FocusState, 'ownerFront' | 'expectedFront'> {
  const { ownerFront, expectedFront, arrived } = guard.classifyFront(front, owner, now)
  if (arrived) log(`[jarn-focus] expected front arrived: "${expectedFront}"`)
  return { ownerFront, ...(expectedFront ? { expectedFront } : {}) }
}

/** Reads which window has the focus; when one of Jarn's own is in front, only after giving the front back. */
export async function readFocusState(deps: FocusStateDeps, attempts = FOCUS_ATTEMPTS): Promise<FocusState> {
  const { guard, isJarn, windowOwner, isSpaceSwitchPending, pause, log, now = Date.now } = deps
  let unnamedLogged = false

  async function frontmost(): Promise<AppRef> {
    const front = await deps.frontmost()
    if (front.name) return front
    let known: AppRef | null | undefined
    try {
      known = deps.workspaceFront?.()
    } catch {
      // The second source is optional.
    }
    if (!known?.name) return front
    if (!unnamedLogged)
      log(`[jarn-focus] front app unnamed by the frontapp read; the workspace names "${known.name}"`)
    unnamedLogged = true
    return { name: known.name, bundle: known.bundle }
  }

  const findWindow = (front: AppRef) => {
    const read = async () => {
      const owner = await windowOwner(front)
      return { owner, front: await frontmost() }
    }
    return findStableFocusWindow(front, read, pause, attempts, () => isSpaceSwitchPending(front, now()))
  }

  const verdict = (front: AppRef, owner: WindowOwner | null) =>
    focusVerdictFields(guard, front, owner, log, now())

  async function readChanged(): Promise<FocusState> {
    const changed = { owner: null, reason: 'changed' as const, ownerFront: false }
    if (guard.expectedFront(now()) === null) return changed
    const settled = await frontmost()
    const isUsers = settled.name !== '' && !isJarn(settled)
    const found = isUsers ? await findWindow(settled) : { owner: null, changed: true }
    // The arrival is reported, but no owner is bound to a front that has only just changed.
    return { ...verdict(found.changed ? NOBODY : settled, found.owner), ...changed }
  }

  /** An owner that a hook found counts only while its application is still in front. */
  async function ownerByHook(hook: FocusStateDeps['surfaceOwner'], of: AppRef): Promise<WindowOwner | null> {
    if (!hook || isSpaceSwitchPending(of, now())) return null
    const owner = await hook(of).catch(() => null)
    return owner && isSameFront(await frontmost(), of) ? owner : null
  }

  let front = await frontmost()
  if (isJarn(front)) {
    const user = await deps.handOff()
    const refused = { owner: null, reason: 'jarn-frontmost' as const, ownerFront: false }
    if (user === NO_KNOWN_USER_APP) return { ...front, ...refused, userAppUnknown: true }
    if (!user) return refused
    front = user
  }
  const { name, bundle } = front
  if (!name) return { owner: null, reason: 'unavailable', ownerFront: false }

  const { owner, changed } = await findWindow(front)
  if (changed) return readChanged()
  if (owner) return { owner, name, bundle, ...verdict(front, owner) }

  const desktop = await ownerByHook(deps.surfaceOwner, front)
  if (desktop) return { owner: desktop, name, bundle, surface: 'desktop', ...verdict(front, desktop) }
  const restored = await ownerByHook(deps.restoreMinimized, front)
  if (restored) {
    log(`[jarn-focus] ${name}'s window was minimized; brought it back`)
    return { owner: restored, name, bundle, ...verdict(front, restored) }
  }
  log(`[jarn-focus] foreground window unavailable after ${attempts} reads: ${name} (${bundle})`)
  return { owner: null, name, bundle, reason: 'unavailable', ...verdict(front, null) }
}
