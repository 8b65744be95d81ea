import { releaseAll } from '../../../../../shared/util/release-all.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

interface RuleMentionsDeps {
  jarn: Pick<Window['jarn'], 'islandPeek'>
  controller: Pick<GuideController, 'learned' | 'task' | 'island'>
}

/** Tells the user once of each rule that Jarn has learned from a correction, as soon as no task runs. */
export function mountRuleMentions({
  jarn,
  controller: { learned, task, island },
}: RuleMentionsDeps): () => void {
  async function mention(): Promise<void> {
    const rules = learned.pendingLearnedRuleMentions
    if (rules.length === 0 || task.getState().active) return
    learned.pendingLearnedRuleMentions = []
    const line = `From now on: ${rules.map((rule) => rule.replace(/[.\s]*$/, '.')).join(' ')}`
    // A closed island shows the line by itself.
    const peek = await jarn.islandPeek(line).catch(() => null)
    if (!peek?.closed) island.showNotice(line)
  }

  return releaseAll(
    learned.onLearnedRule(() => void mention()),
    task.onStateChange(() => void mention()),
  )
}
