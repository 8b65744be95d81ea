import { type AppRef, sameApp } from './same-app.ts'

const HAND_OFF_SETTLE_MS = 350
/** After this long the user may have been anywhere since. */
const FOCUS_HISTORY_MAX_AGE_MS = 5 * 60_000

/** An application that came to the front. */
export interface FocusHistoryEntry {
  name: string
  bundle?: string
  at: number
  /** No application can have come to the front unobserved since. */
  unbroken?: boolean
}

interface HandOffResult {
  front: AppRef | null
  /** Only without a front. */
  reason?: 'jarn-frontmost'
  unknownUserApp?: true
  /** The application that was not activated. */
  declined?: string
  /** The ask's own application took the front. */
  preferred?: true
  /** It came from the focus history. */
  fromHistory?: true
}

interface ResolvedApp extends AppRef {
  /** The user was never observed in it. */
  guessed?: boolean
}

export interface HandOffDeps {
  /** The application that the ask is about, when it runs. */
  preferred(): Promise<AppRef | null>
  /** The last entry is the newest. */
  focusHistory(): readonly FocusHistoryEntry[]
  resolveUserApp(): Promise<ResolvedApp | null>
  /** Whether it is a regular application that can be activated. */
  activatable(app: AppRef): Promise<boolean>
  activate(app: AppRef): Promise<unknown>
  wait(ms: number): Promise<unknown>
  /** Reads the front application again. */
  reread(): Promise<AppRef>
  isJarn(app: AppRef): boolean
  now(): number
}

/** The last application of the user's own that came to the front; null when that is too long ago. */
function userAppFromHistory(
  history: readonly FocusHistoryEntry[],
  isJarn: (app: AppRef) => boolean,
  now: number,
): (AppRef & { unbroken: boolean }) | null {
  const entry = history.findLast(({ name, bundle = '' }) => name && !isJarn({ name, bundle }))
  if (!entry || !(now - entry.at <= FOCUS_HISTORY_MAX_AGE_MS)) return null
  return { name: entry.name, bundle: entry.bundle ?? '', unbroken: entry.unbroken === true }
}

/** Gives the front back to the application that the user was in, and never to one that is only a guess. */
export async function handOffFromJarn(
  deps: HandOffDeps,
  settleMs = HAND_OFF_SETTLE_MS,
): Promise<HandOffResult> {
  const { isJarn } = deps

  function recordedApp() {
    try {
      return userAppFromHistory(deps.focusHistory(), isJarn, deps.now())
    } catch {
      return null
    }
  }

  const asked = await deps.preferred().catch(() => null)
  const preferred = asked?.name ? asked : null
  const recorded = preferred ? null : recordedApp()
  const resolved: ResolvedApp | null = preferred ?? (await deps.resolveUserApp())
  const agrees = sameApp(recorded, resolved)
  const fromHistory = recorded !== null && (recorded.unbroken || agrees)

  const refused = { front: null, reason: 'jarn-frontmost' } as const
  const chosen = fromHistory && !agrees ? recorded : resolved
  if (!chosen?.name) return { ...refused, unknownUserApp: true }
  const app = { name: chosen.name, bundle: chosen.bundle || (fromHistory ? recorded.bundle : '') }

  const isGuess = !preferred && !fromHistory && resolved?.guessed
  if (isGuess || !(await deps.activatable(app).catch(() => true)))
    return { ...refused, unknownUserApp: true, declined: app.name }

  await deps.activate(app).catch(() => {})
  await deps.wait(settleMs)
  const { name, bundle } = await deps.reread()
  if (!name || isJarn({ name, bundle })) return refused
  return {
    front: { name, bundle },
    ...(preferred ? { preferred: true as const } : fromHistory ? { fromHistory: true as const } : {}),
  }
}
