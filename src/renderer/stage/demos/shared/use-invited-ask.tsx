import { useRef, useState } from 'react'
import { talkCombo } from '../../push-to-talk/keys/combos.ts'
import { useHeldKeys } from '../../push-to-talk/keys/use-held-keys.ts'
import { useNotchListening } from '../../push-to-talk/keys/use-notch-listening.ts'
import type { SceneRun } from '../../script/script.ts'
import { useStage, useStageNow } from '../../script/stage-context.ts'
import type { StageLineId } from '../../speech/lines/stage-lines.ts'
import { AskChip } from './ask-chip.tsx'
import { invitation } from './invitation.ts'
import { useShowMe } from './use-show-me.tsx'

/**
 * Invites the user to hold the keys and say `ask`. `invite` says the line, and resolves when they have done so, or have
 * pressed the button instead. `view` belongs into the scene.
 */
export function useInvitedAsk(line: StageLineId, ask: string) {
  const { setInteractive, fly, store } = useStage()
  const { trigger } = useStageNow()
  const [step, setStep] = useState<'line' | 'prompt' | 'over'>('line')
  const [given] = useState(() => Promise.withResolvers<void>())
  const isGiven = useRef(false)
  const showMe = useShowMe(step === 'prompt', () => give('button'))

  function give(via: 'voice' | 'button'): void {
    if (isGiven.current) return
    isGiven.current = true
    showMe.trackContinued(via)
    setStep('over')
    given.resolve()
  }
  const held = useHeldKeys(talkCombo(trigger), step === 'prompt', () => give('voice'))
  useNotchListening(held, ask)

  return {
    /** Resolves to the end of the line, which may still be spoken when the button was pressed early. */
    async invite(run: SceneRun): Promise<{ lineOver: Promise<void> }> {
      setInteractive(true)
      fly(null)
      const lineOver = run.say(invitation(line, store.get().canHoldKeys))
      void lineOver.then(() => setStep((now) => (now === 'line' ? 'prompt' : now)))
      await run.until(given.promise)
      return { lineOver }
    },
    view: step !== 'over' && (
      <>
        {step === 'prompt' && <AskChip text={ask} />}
        {showMe.button}
      </>
    ),
  }
}
