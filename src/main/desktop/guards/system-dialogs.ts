/*
 * Decides from one snapshot of the screen what stands between a run and the user's applications,
 * and words it for the user. The states of the whole desktop are checked first, then the
 * application in front, then the windows in their listed order. A window's kind comes from its
 * owner or its accessibility elements, and its title may refine that kind. Nothing is stored
 * between calls, so the result depends on the arguments alone.
 */
import type { Frame } from '../../../shared/desktop/frame.ts'
import { type AppLists, isCredentialApp, isListed, isTransientSurface } from '../apps/app-classes.ts'
import type { ModalWindow, SystemModalSnapshot } from './system-modal.ts'

/** For each kind: its description, and when a waiting run continues. */
const KINDS = {
  'secure-desktop': ['Windows asks for an administrator on its secure screen', 'you have answered'],
  locked: ['The screen is locked', 'you have unlocked it'],
  elevated: [
    'The window in front runs as administrator, and Windows refuses Jarn’s input to it',
    'another window is in front',
  ],
  credential: ['A password manager is in front, and Jarn doesn’t look at it', 'it is closed'],
  screenshot: ['The screenshot tool waits for a part of the screen to be selected', 'that is done'],
  alert: ['An alert waits for an answer', 'you have answered'],
  permission: ['The system asks for a permission', 'you have answered'],
  authentication: ['The system asks for a password', 'you have answered'],
  security: ['The system asks whether something may be opened', 'you have answered'],
  'force-quit': ['The window that ends applications is open', 'it is closed'],
  session: ['The system asks whether to shut down, restart or log out', 'you have answered'],
  'low-memory': ['The system is out of memory and asks which applications to end', 'you have ended some'],
} as const

/**
 * Derived from the table, so a new kind needs its two texts there before it can be used.
 */
export type SystemDialogKind = keyof typeof KINDS

export interface SystemDialogInfo {
  kind: SystemDialogKind
  /** The name of its application. */
  owner: string
  /**
   * A fixed name for a locked screen: "winlogon" or "secure-desktop".
   */
  bundle: string
  /**
   * In full length; empty for the kinds that aren't read from a titled window.
   */
  title: string
  line: string
}

const TITLE_IN_WAIT_MAX = 80
/** The system's scale: 1 is normal, 2 a warning, 4 critical. */
export const MEMORY_PRESSURE_WARN = 2

/**
 * Tells a shutdown question from the force-quit window, as both belong to loginwindow. It knows
 * English titles only; others fall through to the next checks.
 */
const SESSION_TITLE_RE = /\b(?:shut(?:ting)? ?down|restart|log(?:ging)? ?out|sign(?:ing)? ?out)\b/i
const MEMORY_TITLE_RE = /\b(?:out of|low on|not enough|running low on) (?:\w+ )?memory\b/i
/**
 * "would like to use the camera" matches, but "Do you want to save the changes?" doesn't, because
 * "wants" needs its "s".
 */
const PERMISSION_TITLE_RE =
  /\b(?:would like to|wants (?:to|access|permission)|(?:allow|grant|give) .+ (?:to|access|permission)|requests? (?:access|permission))\b/i

/** Parts of the system whose windows are always dialogs. */
const DIALOG_OWNERS: Partial<Record<SystemDialogKind, AppLists>> = {
  permission: {
    darwin: {
      ids: ['com.apple.accessibility.universalaccessauthwarn', 'com.apple.usernotificationcenter'],
      names: ['universalaccessauthwarn', 'usernotificationcenter'],
    },
  },
  authentication: {
    darwin: {
      ids: [
        'com.apple.authorizationhost',
        'com.apple.localauthentication.uiagent',
        'com.apple.securityagent',
      ],
      names: ['authorizationhost', 'coreautha', 'securityagent'],
    },
    win32: { ids: ['consent.exe', 'credentialuibroker.exe', 'logonui.exe'] },
  },
  security: {
    darwin: { ids: ['com.apple.coreservices.uiagent'], names: ['coreservicesuiagent'] },
    win32: { ids: ['smartscreen.exe'] },
  },
  'force-quit': { darwin: { ids: ['com.apple.loginwindow'], names: ['loginwindow'] } },
}

/**
 * Kept apart from the dialog owners, because an open screenshot tool takes the input only during a
 * selection.
 */
const SCREENSHOT_TOOLS: AppLists = {
  darwin: {
    ids: ['com.apple.screencaptureui', 'com.apple.screenshot.launcher'],
    names: ['screencapture', 'screencaptureui', 'screenshot'],
  },
  win32: { ids: ['screenclippinghost.exe', 'snippingtool.exe'] },
}

/** Points that two readings of one frame may differ by. */
const FRAME_SLACK = 2

/**
 * The first matching entry wins, in the order in which the owners are declared.
 */
function ownerKind({ owner, bundle }: ModalWindow): SystemDialogKind | undefined {
  const kinds = Object.entries(DIALOG_OWNERS) as [SystemDialogKind, AppLists][]
  return kinds.find(([, owners]) => isListed(owner, bundle, owners))?.[0]
}

export const isScreencapture = ({ owner, bundle }: ModalWindow) => isListed(owner, bundle, SCREENSHOT_TOOLS)

/**
 * "Jarn Helper" counts as its own, "Jarnold" doesn't, because the name must end at a word
 * boundary.
 */
const isOwn = ({ owner, bundle }: ModalWindow) => /^com\.jarn\./i.test(bundle) || /^jarn\b/i.test(owner)

/**
 * Each side is compared by itself: x of 100 and 102 still match, 100 and 103 don't.
 */
const sameFrame = (one: Frame, other: Frame) =>
  (['x', 'y', 'w', 'h'] as const).every((side) => Math.abs(one[side] - other[side]) <= FRAME_SLACK)

/**
 * Elements are tied to a process, not to a window, so two windows of one process get the same
 * list. A window without a pid gets none, as it can't be matched.
 */
const elementsOf = ({ ax }: SystemModalSnapshot, { pid }: ModalWindow) =>
  pid === undefined ? [] : ax.filter((element) => element.pid === pid)

const isSystemDialog = ({ subrole }: { subrole: string }) => subrole === 'AXSystemDialog'

/**
 * The frames must agree, so that another dialog of the tool isn't taken for the selection.
 */
const showsSelection = (snapshot: SystemModalSnapshot, window: ModalWindow) =>
  elementsOf(snapshot, window).some((element) => isSystemDialog(element) && sameFrame(element, window))

const systemDialogLine = (kind: SystemDialogKind): string => `${KINDS[kind][0]}.`

/** Tells the user what a run waits for. */
export function systemDialogWaitLine(kind: SystemDialogKind, title: string): string {
  const [what, end] = KINDS[kind]
  // An empty title stays an empty string here, which leaves out the colon and the quotes.
  const name = title && `: “${title.slice(0, TITLE_IN_WAIT_MAX)}”`
  return `${what}${name}. I go on once ${end}.`
}

/** Whether the screenshot tool waits for a selection. */
export const screenshotSelectionOpen = (snapshot: SystemModalSnapshot): boolean =>
  snapshot.windows.some(
    (window) => window.layer >= 0 && isScreencapture(window) && showsSelection(snapshot, window),
  )

function windowKind(snapshot: SystemModalSnapshot, window: ModalWindow): SystemDialogKind | undefined {
  const kind = ownerKind(window)
  // A listed owner wins even if its window also counts as transient. Any other transient surface
  // ends here with undefined, before its elements could make it an alert.
  if (kind || isTransientSurface(window)) return kind
  if (isScreencapture(window)) return showsSelection(snapshot, window) ? 'screenshot' : undefined
  return elementsOf(snapshot, window).some(isSystemDialog) ? 'alert' : undefined
}

/**
 * Only two kinds are refined. For the force-quit window the session title comes before the memory
 * check: at pressure 4, "Shut down now?" gives "session", while an empty title gives "low-memory".
 */
function kindByTitle(kind: SystemDialogKind, title: string, pressure: number): SystemDialogKind {
  if (kind === 'alert') return PERMISSION_TITLE_RE.test(title) ? 'permission' : kind
  if (kind !== 'force-quit') return kind
  if (SESSION_TITLE_RE.test(title)) return 'session'
  return pressure >= MEMORY_PRESSURE_WARN || MEMORY_TITLE_RE.test(title) ? 'low-memory' : kind
}

/** The system's dialog in front, or what else takes the input from the user's applications. */
export function classifySystemDialog(
  snapshot: SystemModalSnapshot | null,
  /** Whether input is about to be sent. */
  { input }: { input: boolean },
): SystemDialogInfo | null {
  // A missing snapshot gives the same answer as a screen without a dialog.
  if (!snapshot) return null
  const { desktop, front, windows, pressure } = snapshot
  const dialog = (kind: SystemDialogKind, owner: string, bundle: string, title = '') => {
    return { kind, owner, bundle, title, line: systemDialogLine(kind) }
  }
  // The lock comes first, because nothing behind it can be reached. The secure flag merely chooses
  // between the two kinds and has no effect on an unlocked desktop.
  if (desktop?.locked) {
    return desktop.secure
      ? dialog('secure-desktop', 'Windows', 'secure-desktop')
      : dialog('locked', 'Windows', 'winlogon')
  }
  // Such a window refuses input but can be looked at, so it is skipped when nothing is to be sent.
  if (input && desktop?.front.blocksInput)
    return dialog('elevated', desktop.front.name || front.name, front.bundle.toLowerCase())
  // Checked before the windows, so that a system prompt on the screen can't hide that a password
  // manager is in front. It applies to looking as well as to input.
  if (isCredentialApp(front)) return dialog('credential', front.name, front.bundle)

  // A selection is only remembered while the loop goes on, since a dialog further down the list
  // takes precedence. It is returned when no other window has a kind.
  let screenshot: SystemDialogInfo | null = null
  for (const window of windows) {
    const { owner, bundle, layer } = window
    // Skips windows without any identity, those below the normal layer, and the application's own,
    // whose dialogs must not block its run.
    if ((!owner && !bundle) || layer < 0 || isOwn(window)) continue
    const kind = windowKind(snapshot, window)
    if (kind === 'screenshot') screenshot ??= dialog(kind, owner, bundle)
    else if (kind) {
      // Untitled elements are dropped first, so an unnamed dialog can't hide a usable title. A
      // system dialog's title is preferred, then the first other one: of "x" on a plain element
      // and "Delete?" on a dialog, "Delete?" is taken. With no titles at all, the result is an
      // empty string.
      const titled = elementsOf(snapshot, window).filter(({ title }) => title)
      const { title = '' } = titled.find(isSystemDialog) ?? titled[0] ?? {}
      return dialog(kindByTitle(kind, title, pressure), owner, bundle, title)
    }
  }
  return screenshot
}
