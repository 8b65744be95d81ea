import type { SetupEndOptions } from '../../shared/setup/end.ts'
import { isSceneId, SCENES } from '../../shared/setup/scenes.ts'
import { type StarterChip, starterAsk } from '../../shared/setup/starter-tasks.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'
import type { SetupCharacter } from './character.ts'
import type { FirstRunCause } from './first-run.ts'
import type { LiveSetup } from './live-setup.ts'
import type { SetupNotch } from './notch.ts'
import type { Progress } from './progress.ts'
import type { ReturningVerdict } from './returning-account.ts'

const SAID_MAX = 900

export interface EndingsDeps {
  progress: Progress
  liveSetup: LiveSetup
  character: Pick<SetupCharacter, 'follow' | 'release' | 'setArt' | 'flyTo'>
  notch: Pick<SetupNotch, 'reset'>
  stage: { closeStage(): void }
  /** Keeps the character beside the notch until the user turns to something. */
  holdSeat(release: () => void): void
  checkReturningForAccount(): Promise<ReturningVerdict>
  /** Lets the island show itself again. */
  unsealIsland(): void
  /** Closes what stands beside the setup: the rehearsal and the video. */
  closeCompanions(): void
  /** The next task is the user's first, and Jarn explains what it does. */
  coachFirstTask(): void
  track(event: string, properties?: Record<string, unknown>): void
  mirrorMilestone(event: string): unknown
  /** Runs an ask as if the user had typed it. */
  ask(text: string): void
}

export type Endings = ReturnType<typeof createEndings>

/** The ways in which the setup ends. */
export function createEndings(deps: EndingsDeps) {
  const { progress, liveSetup, character, notch, stage, track } = deps
  /** The asks of the chips that were built from the user's desktop, by id. */
  let contextAsks = new Map<string, string>()
  let completing = false

  function setupEndingAsk({ starter, detail, said }: SetupEndOptions): string | null {
    if (starter !== undefined) return starterAsk(starter, detail) ?? contextAsks.get(starter) ?? null
    return cutCharsSafe((said ?? '').trim(), SAID_MAX) || null
  }

  /** Records that the user needs no setup any more. Throws when that can't be stored. */
  async function completeOnboarding(returning?: {
    reason: string
    at: FirstRunCause | 'sign_in'
  }): Promise<{ ok: true }> {
    const wasDone = progress.done()
    progress.setDone()
    if (!wasDone && returning) {
      const resumed = returning.at !== 'sign_in'
      track(resumed ? 'onboarding_resumed_returning' : 'onboarding_skipped_returning', { ...returning })
    } else if (!wasDone) {
      track('onboarding_completed')
      deps.coachFirstTask()
      deps.mirrorMilestone('desktop_onboarding_completed')
    }
    deps.unsealIsland()
    character.follow()
    deps.closeCompanions()
    return { ok: true }
  }

  /** The character stays beside the notch until the user turns to something. */
  function finish(): void {
    liveSetup.endLiveSetup({ finished: true })
    contextAsks = new Map()
    character.setArt(null)
    notch.reset()
    // The island belongs to the first ask by now, so the release leaves it alone.
    deps.holdSeat(() => {
      character.flyTo(null)
      character.setArt(null)
    })
    stage.closeStage()
  }

  return {
    completeOnboarding,

    rememberChips(chips: readonly StarterChip[]): void {
      contextAsks = new Map(chips.map(({ id, ask }) => [id, ask]))
    },

    /** The user has reached the end. Accepted once, so that the first ask can't run twice. */
    async complete(options: SetupEndOptions = {}): Promise<{ ok: boolean }> {
      if (completing || !liveSetup.getLiveSetupState().active) return { ok: false }
      completing = true
      const ask = setupEndingAsk(options)
      if (!liveSetup.isLiveSetupReplay()) {
        // The stage has already faded out, so the user must not be kept on it.
        await completeOnboarding().catch((error) =>
          console.warn('[jarn-setup] the end of the setup could not be stored:', error),
        )
      }
      finish()
      completing = false
      if (ask) deps.ask(ask)
      return { ok: true }
    },

    /** The user puts the setup off, or leaves it at its last scene. */
    async leave(why: string): Promise<{ ok: boolean }> {
      if (completing || !liveSetup.getLiveSetupState().active) return { ok: false }
      const scene = progress.scene()
      const isOver = scene === 'payoff'
      const isReplay = liveSetup.isLiveSetupReplay()
      console.log(
        `[jarn-setup] leaving setup ${isOver ? 'at its end: onboarding is complete' : 'for later'} (${why})`,
      )
      if (!isOver && !isReplay) {
        track('onboarding_closed', {
          step_name: isSceneId(scene) ? scene : 'unknown',
          step_index: (SCENES as readonly string[]).indexOf(scene),
        })
      }
      contextAsks = new Map()
      liveSetup.endLiveSetup({ finished: isOver })
      stage.closeStage()
      character.release()
      notch.reset()
      if (isOver && !isReplay) await completeOnboarding()
      return { ok: true }
    },

    /** An account that has used Jarn before needs no setup on this computer. */
    async afterSignIn(): Promise<{ skipped: boolean }> {
      const { returning, reason } = await deps.checkReturningForAccount()
      if (!returning || !liveSetup.getLiveSetupState().active) return { skipped: false }
      await completeOnboarding({ reason, at: 'sign_in' })
      liveSetup.endLiveSetup({ finished: true })
      stage.closeStage()
      character.release()
      notch.reset()
      return { skipped: true }
    },
  }
}
