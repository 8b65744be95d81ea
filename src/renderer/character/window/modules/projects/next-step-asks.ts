/*
 * Answers asks such as "what's next for my shop?" from the roadmap, without the agent loop. The
 * ask yields a subject: a general word such as "app" means the project of the last offer that was
 * pushed in, while a name is looked up in the roadmap store. The pushed offer is kept in `offer`,
 * which the listener writes and the claim reads. Returning false from the claim leaves the ask to
 * others.
 */
import type { RoadmapOffer } from '../../../../../shared/roadmap/dispatch.ts'
import { nextStepOf } from '../../../../../shared/roadmap/next-step.ts'
import { projectName } from '../../../../../shared/roadmap/project-name.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

/**
 * The last group is lazy, so a closing noun stays out of it: "ok, what's next for my shop
 * project?" gives "shop". In "what's next for my project?" the noun is all there is, so it becomes
 * the subject itself.
 */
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

  async function nextStepFor(subject: string): Promise<RoadmapOffer | null> {
    // A kept offer saves the read, but only for a general word. A named project may differ from
    // the one on offer.
    if (offer && ANY_PROJECT.test(subject)) return offer
    // The read also sends the offer of the project that the user works on.
    const { store } = await jarn.roadmapGet()
    // Read `offer` again here, because the listener may have set it during the await. It can still
    // be null, and then the ask is declined.
    if (ANY_PROJECT.test(subject)) return offer
    const isNamed = (key: string) => projectName(key).toLowerCase() === subject.toLowerCase()
    return nextStepOf(Object.values(store?.projects ?? {}).find(({ repo }) => isNamed(repo.full_name)))
  }

  const claim = askClaims.register('roadmap', {
    async asTask(run) {
      const subject = QUESTION.exec(task.userAsk)?.[1]
      const next = subject ? await nextStepFor(subject).catch(() => null) : null
      // The read takes time, so another task may have begun meanwhile. Finishing then would put
      // this answer into that task.
      if (!next || task.stale(run)) return false
      const { label, ask } = next
      telemetry.routeLog('local', 'roadmap')
      const line = `Next for ${label}.${ask ? ' Shall I do it?' : ''}`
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
