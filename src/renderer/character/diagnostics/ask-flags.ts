const FLAG_SLOW_MS = 30_000
const FLAG_MENU_HUNT = 3
const FLAG_LONG_WAIT_MS = 8000
const FLAG_LONG_WAIT_TURNS = 2
const FLAG_SHOT_ONLY_TURNS = 3
/** Teaching may take longer to settle than anything else. */
const FLAG_SLOW_VERDICT_MS = 4000
/** The target time for deciding an ask's route. */
export const ROUTE_VERDICT_SLO_MS = 1500

/** What is counted while an ask runs. */
export interface AskCounters {
  route?: string
  /** From the start to the first decided route. */
  verdictMs?: number
  spentTurns: number
  openMenus: number
  longestWaitMs: number
  /** Turns that only waited. */
  waitTurns: number
  /** Turns that only looked at the screen. */
  screenshotOnlyTurns: number
  /** Spoken lines about what is seen that were replaced. */
  perceptionReplaced: number
  /** Beats of an explanation that repeated the ask. */
  parrotedBeats: number
  /** Prompts that were typed and never sent. */
  unsubmittedTypes: number
  routeTimeout: boolean
  /** Why an application did not come to the front. */
  focusRefusal?: string
}

export const freshCounters = (): AskCounters => ({
  spentTurns: 0,
  openMenus: 0,
  longestWaitMs: 0,
  waitTurns: 0,
  screenshotOnlyTurns: 0,
  perceptionReplaced: 0,
  parrotedBeats: 0,
  unsubmittedTypes: 0,
  routeTimeout: false,
})

/** What went wrong along the way, or took too long. */
export function flagsForAsk(counters: AskCounters & { wallMs: number }): string[] {
  const { route, routeTimeout, focusRefusal } = counters
  const count = (name: Exclude<keyof typeof counters, 'route' | 'routeTimeout' | 'focusRefusal'>) => {
    const value = counters[name]
    return Number.isFinite(value) ? Number(value) : 0
  }
  const flags = {
    slow: count('wallMs') > FLAG_SLOW_MS,
    'menu-hunting': count('openMenus') >= FLAG_MENU_HUNT,
    'long-waits': count('longestWaitMs') >= FLAG_LONG_WAIT_MS || count('waitTurns') >= FLAG_LONG_WAIT_TURNS,
    'screenshot-only-turns': count('screenshotOnlyTurns') >= FLAG_SHOT_ONLY_TURNS,
    'perception-narration': count('perceptionReplaced') > 0,
    'parroted-beat': count('parrotedBeats') > 0,
    'unsubmitted-typed-prompt': count('unsubmittedTypes') > 0,
    'route-timeout': routeTimeout,
    'slow-teach': route === 'teach' && count('verdictMs') > FLAG_SLOW_VERDICT_MS,
    'focus-jarn-frontmost': focusRefusal === 'jarn-frontmost',
    'focus-jarn-frontmost-after-retry': focusRefusal === 'jarn-frontmost-after-retry',
    'slow-verdict': route !== 'teach' && count('verdictMs') > ROUTE_VERDICT_SLO_MS,
  }
  return Object.entries(flags).flatMap(([flag, holds]) => (holds ? [flag] : []))
}
