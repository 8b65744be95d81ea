import type { RoadmapOffer } from '../../../../../shared/roadmap/dispatch.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

const QUESTION = phrase`
  ^(?:(?:hey jarn|so|ok|okay|and|um)[,\s]+)*
  (?:what(?:'s| is| comes| should I do| do I do) next|what(?:'s| is) (?:the|my) next step)
  (?: (?:for|on|in|with|of))(?: (?:my|the|our|this))? (.+?)(?: (?:project|app|site|website))?[?.!\s]*$`
const ANY_PROJECT = /^(?:project|app|site|website|roadmap)$/i

interface NextStepAsksDeps {
  jarn: Pick<Window['jarn'], 'onRoadmapOffer' | 'roadmapGet'>
  controller: GuideController
}

/** Answers "what's next for my project?" with the next step of the roadmap, and offers to do it. */
export function mountNextStepAsks({ jarn, controller }: NextStepAsksDeps): () => void {
  const { task, telemetry, local, offers, askClaims } = controller
  let offer: RoadmapOffer | null = null

  const claim = askClaims.register('roadmap', {
    async asTask(run) {
      const subject = QUESTION.exec(task.userAsk)?.[1]
      if (!subject) return false
      // Each read sends the current offer before it returns.
      await jarn.roadmapGet().catch(() => {})
      if (!offer || task.stale(run)) return false
      const [project = '', ...step] = offer.label.split(': ')
      if (!ANY_PROJECT.test(subject) && subject.toLowerCase() !== project.toLowerCase()) return false
      telemetry.routeLog('local', 'roadmap')
      const { ask } = offer
      const line = `Next for ${project}: ${step.join(': ')}.${ask ? ' Shall I do it?' : ''}`
      local.finishLocal(line, { say: line, standing: true, nextStep: null })
      if (ask) offers.offerSessionNext({ label: 'Do it', ask })
      telemetry.finalizeTask('local', 'done')
      return true
    },
  })
  return releaseAll(
    claim,
    jarn.onRoadmapOffer((next) => {
      offer = next
    }),
  )
}
