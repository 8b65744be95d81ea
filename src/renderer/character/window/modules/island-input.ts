import { releaseAll } from '../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import type { AskIntake } from '../../intake/ask-intake.ts'
import { NO_TASK } from '../../task/island/patches.ts'

interface IslandInputDeps {
  jarn: Pick<
    Window['jarn'],
    'onDemoTeach' | 'onGuideAsk' | 'onGuideAnswer' | 'onGuideReplying' | 'onGuideStart' | 'islandShow'
  >
  controller: GuideController
  intake: AskIntake
}

/** Takes what the user types and picks on the island. The live line's host takes the close, which stops everything. */
export function mountIslandInput({ jarn, controller, intake }: IslandInputDeps): () => void {
  // After a crash of this page, the island may still show a task or a card that nothing here could answer.
  controller.island.islandUpdate(NO_TASK)
  return releaseAll(
    jarn.onGuideAnswer((text) => intake.submitReply(text)),
    jarn.onGuideReplying(() => controller.questions.extendHold()),
    jarn.onGuideStart(() => withoutWaiting(() => jarn.islandShow())),
    jarn.onDemoTeach((lesson) => controller.presentRecipeTeach(lesson)),
    jarn.onGuideAsk((text, own) => intake.submitTypedAsk(text, 'typed', own)),
  )
}
