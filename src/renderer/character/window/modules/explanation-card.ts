import { isInterruptWord } from '../../../../shared/replies/short-lines.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { coachActionOf } from '../../coach/asks/utterances.ts'
import type { GuideController } from '../../controller/guide-controller.ts'

interface ExplanationCardDeps {
  jarn: Pick<Window['jarn'], 'onCoachAction' | 'overlayCoachNext'>
  controller: Pick<GuideController, 'askClaims' | 'coach' | 'explanations' | 'task'>
}

/**
 * Lets the user go on from a shown line of a drawn explanation, or close it, by its buttons or in words, and go on with a tour
 * that waited for an answer.
 */
export function mountExplanationCard({ jarn, controller }: ExplanationCardDeps): () => void {
  const { askClaims, coach, explanations, task } = controller
  return releaseAll(
    jarn.onCoachAction((action) => {
      if (action === 'close') explanations.closeExplanation()
    }),
    askClaims.register('tour', { asTask: async () => coach.resumeTour(task.userAsk) }),
    askClaims.register('explanation-card', {
      besideTask(ask) {
        const stopsTask = task.active && isInterruptWord(ask)
        const action = explanations.waitsForReader() && !stopsTask ? coachActionOf(ask) : null
        if (!action || action === 'back') return false
        // The main process reports it back as a press on the card.
        withoutWaiting(() => jarn.overlayCoachNext(action))
        return true
      },
    }),
  )
}
