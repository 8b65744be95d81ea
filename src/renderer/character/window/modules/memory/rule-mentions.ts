import { releaseAll } from '../../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

const NOTICE_MS = 8000

interface RuleMentionsDeps {
  jarn: Pick<Window['jarn'], 'islandPeek' | 'islandUpdate'>
  controller: Pick<GuideController, 'learned' | 'task'>
}

/** Tells the user once of each rule that Jarn has learned from a correction, as soon as no task runs. */
export function mountRuleMentions({ jarn, controller: { learned, task } }: RuleMentionsDeps): () => void {
  let hideTimer: ReturnType<typeof setTimeout> | undefined
  const showNotice = (voiceNotice: string) => withoutWaiting(() => jarn.islandUpdate({ voiceNotice }))

  async function mention(): Promise<void> {
    const rules = learned.pendingLearnedRuleMentions
    if (rules.length === 0 || task.getState().active) return
    learned.pendingLearnedRuleMentions = []
    const line = `From now on: ${rules.map((rule) => rule.replace(/[.\s]*$/, '.')).join(' ')}`
    // A closed island shows the line by itself.
    const peek = await jarn.islandPeek(line).catch(() => null)
    if (peek?.closed) return
    showNotice(line)
    clearTimeout(hideTimer)
    hideTimer = setTimeout(showNotice, NOTICE_MS, '')
  }

  return releaseAll(
    learned.onLearnedRule(() => void mention()),
    task.onStateChange(() => void mention()),
    () => clearTimeout(hideTimer),
  )
}
