import type { KnowledgeAnswer, KnowledgeRequest } from '../../../shared/ipc/app-knowledge.ts'
import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import { asksHow } from './asked.ts'

/** A documented way in a tool would otherwise tempt a worker to build an imitation of what the tool makes. */
const packPlanRule = (tool: string): string =>
  `The steps below are the documented way to do this in ${tool}. Follow them in ${tool} itself. If you cannot reach ${tool} (no access, no sign-in, no connector) or a step does not work there, stop: say exactly what you need, for example "I need you to sign in to ${tool}", ask with ask_user, or offer to do it on the user's screen. Never make a page, file, script or mock-up that stands in for ${tool}, and never report the job as done unless it was done in ${tool}.`

/** "Write a tutorial on cropping photos in Lightroom" is not done in Lightroom. */
const isTextAboutTool = (goal: string): boolean =>
  asksHow(goal) || /\b(?:article|blog|essay|guide|tutorial)\b/i.test(goal)

/** Tells a background worker what the documentation says about its goal; empty when nothing is known. */
export const createBackgroundDocsNote =
  (forAsk: (request: KnowledgeRequest) => KnowledgeAnswer) =>
  async (goal: string): Promise<string> => {
    if (!goal.trim()) return ''
    const { block, topicIds, tools } = forAsk({ ask: goal, frontApp: '', frontUrl: '', purpose: 'howto' })
    const [tool] = tools
    if (!block) return ''
    const isPlan = topicIds.length > 0 && !isTextAboutTool(goal)
    // It stands in the task, which would otherwise count as the user's own words.
    const docs = wrapUntrusted('documentation', block)
    return ['\n', ...(tool && isPlan ? [packPlanRule(tool)] : []), docs].join('\n')
  }
