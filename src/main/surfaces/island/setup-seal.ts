const MAX_HELD_SHOWS = 8
/** An older summons is not replayed when the setup ends. */
export const HELD_SHOW_MAX_AGE_MS = 120_000

export interface ShowIslandOptions {
  /** For the log. */
  reason?: string
  /** True for a gesture of the user's; "onboarding" when the setup itself shows the island. */
  force?: boolean | 'onboarding'
  /** The caller gives the island the keyboard once it is shown. */
  takesKeyboard?: boolean
  /** Jarn's work shows it, such as an answer, and no click of the user's. */
  forTask?: boolean
}

export type SetupSeal = ReturnType<typeof createSetupSeal>

/** Keeps the island out of sight while the first-run setup runs. */
export function createSetupSeal(setupWindowOnScreen: () => boolean) {
  let sealed = false
  let held: { reason: string; at: number; gesture: boolean }[] = []

  return {
    sealed: () => sealed,

    seal(): void {
      sealed = true
    },

    /** Returns true, and records the show, when it must wait for the end of the setup. */
    holds({ force, reason }: ShowIslandOptions): boolean {
      if (!sealed || force === 'onboarding') return false
      const gesture = force === true
      if (gesture && !setupWindowOnScreen()) {
        console.log('[jarn-island] showIsland on a gesture during setup (setup window not on screen)')
        return false
      }
      const show = { reason: reason ?? (gesture ? 'gesture' : 'summon'), at: Date.now(), gesture }
      if (held.length === 0 || !gesture) {
        console.log(`[jarn-island] showIsland held until setup finishes (${show.reason})`)
      }
      held = [...held, show].slice(-MAX_HELD_SHOWS)
      return true
    },

    /** Returns true when a held summons is still worth showing. */
    lift(): boolean {
      if (!sealed) return false
      sealed = false
      console.log('[jarn-island] notch unsealed — onboarding complete')
      const due = held.filter(({ gesture, at }) => !gesture && Date.now() - at <= HELD_SHOW_MAX_AGE_MS)
      held = []
      const newest = due.at(-1)
      if (!newest) return false
      console.log(`[jarn-island] replaying ${due.length} summon(s) held during setup: ${newest.reason}`)
      return true
    },
  }
}
