import { runSteps } from '../../shared/util/run-steps.ts'
import { settledWithin } from '../../shared/util/settled-within.ts'
import { reportError } from '../logging/error-reports.ts'
import { createKeeper, type Keeper } from './kept.ts'

/**
 * The areas whose clean-up has a fixed place in each phase of quitting. All other areas follow, in the order in
 * which they registered.
 */
const CLEAN_UP_ORDER = {
  /** While the pages and the helper still work. Quitting and "Quit & Reopen" wait for it, up to `FINISH_MS`. */
  finish: [],
  'before-quit': ['crews', 'helper', 'tasks'],
  'will-quit': ['debug-server', 'shortcuts', 'daily', 'ptt', 'helper', 'tasks', 'overlay', 'island'],
  quit: [],
  /** "Quit & Reopen" skips the three phases between this one and the first. */
  relaunch: ['crews', 'tasks', 'updates', 'analytics'],
  /** Runs on every exit. Only synchronous work completes. */
  'process-exit': ['helper', 'tasks'],
} satisfies Record<string, string[]>

export type QuitPhase = keyof typeof CLEAN_UP_ORDER

const FINISH_MS = 4000

/**
 * The order in which the areas follow a change of the account: they end its work, drop what belongs to it, open
 * the next account's stores, and show the result. Each row has one owner.
 */
const ACCOUNT_CHANGE_ORDER = [
  ...(['agent', 'terminal commands', 'setup steps', 'tasks', 'crews', 'connectors', 'phone'] as const),
  ...(['surfaces', 'roadmap', 'speech vocabulary', 'live line', 'model tier'] as const),
  ...(['memory', 'skills', 'world', 'projects', 'daily', 'clipboard', 'jobs'] as const),
  'menus',
] as const

type AccountArea = (typeof ACCOUNT_CHANGE_ORDER)[number]

/**
 * Where an installer registers its area's start and clean-up, what the area keeps, and its step after a change of
 * the account.
 */
export interface Lifecycle extends Keeper {
  /**
   * Starts run once all areas are built, one at a time, in the order of registration. A promise is awaited. What no
   * window needs in order to open starts `last`, all at once.
   */
  onStart(area: string, start: () => unknown, options?: { last?: boolean }): void
  /** The clean-up runs even if the area's start failed or has not run yet. Only in "finish" is a promise awaited. */
  onCleanUp(phase: QuitPhase, area: string, cleanUp: () => unknown): void
  /**
   * The step runs after each sign-in and sign-out, before the pages are told, and with false also before another
   * account replaces the current one. A promise is not awaited.
   */
  onAccountChange(area: AccountArea, step: (signedIn: boolean) => unknown): void
}

export type LifecycleRunner = ReturnType<typeof createLifecycle>

export function reportStartFailure(area: string, error: unknown): void {
  console.error(`[jarn-desktop] ${area} failed to start:`, error)
  reportError(error, { where: 'startup.install_failed', data: { installer: area } })
}

async function startArea(area: string, start: () => unknown): Promise<void> {
  try {
    await start()
  } catch (error) {
    reportStartFailure(area, error)
  }
}

export function createLifecycle(dataFolder: string) {
  const starts: { area: string; start(): unknown; last: boolean }[] = []
  const cleanUps: { phase: QuitPhase; area: string; cleanUp(): unknown }[] = []
  const accountSteps = new Map<AccountArea, (signedIn: boolean) => unknown>()

  const { deleteKept, followAccount, ...keeper } = createKeeper(dataFolder)
  const lifecycle: Lifecycle = {
    ...keeper,
    onStart: (area, start, { last = false } = {}) => void starts.push({ area, start, last }),
    onCleanUp: (phase, area, cleanUp) => void cleanUps.push({ phase, area, cleanUp }),
    onAccountChange(area, step) {
      if (accountSteps.has(area)) {
        throw new Error(
          `Two areas follow an account change as "${area}". Give each its own row in ACCOUNT_CHANGE_ORDER (lifecycle.ts).`,
        )
      }
      accountSteps.set(area, step)
    },
  }

  return {
    ...lifecycle,
    deleteKept,
    followAccount,

    /** Never rejects: a start that fails is reported, and the remaining areas still start. */
    async startAreas(): Promise<void> {
      for (const { area, start, last } of starts) if (!last) await startArea(area, start)
      await Promise.all(starts.map(({ area, start, last }) => last && startArea(area, start)))
    },

    changeAccount(signedIn: boolean): void {
      for (const area of ACCOUNT_CHANGE_ORDER)
        runSteps(`the account change of ${area}`, () => accountSteps.get(area)?.(signedIn))
    },

    /** Lets the areas finish what must not be lost. Never rejects. */
    async finish(): Promise<void> {
      const works = cleanUps.filter(({ phase }) => phase === 'finish')
      const finishing = works.map(async ({ area, cleanUp }) => {
        try {
          await cleanUp()
        } catch (error) {
          console.warn(`[jarn-desktop] ${area} could not finish its work:`, error)
        }
      })
      await settledWithin(Promise.all(finishing), FINISH_MS, undefined)
    },

    runCleanUp(phase: Exclude<QuitPhase, 'finish'>): void {
      const order: string[] = CLEAN_UP_ORDER[phase]
      const rank = (area: string) => (order.includes(area) ? order.indexOf(area) : order.length)
      const due = cleanUps.filter((step) => step.phase === phase).sort((a, b) => rank(a.area) - rank(b.area))
      for (const { area, cleanUp } of due) runSteps(`${phase} of ${area}`, cleanUp)
    },
  }
}
