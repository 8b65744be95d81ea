import type { LoopPlan } from '../../../../shared/loop/plan/loop-plan.ts'
import { isActingTool } from '../../../../shared/loop/steps.ts'
import { pastOfProgress } from '../../../../shared/loop/wording/past-tense.ts'
import type { Ask } from './ask.ts'
import { withNames } from './speech/say.ts'

/** A verified step of these tools has only handed its work over. */
const HANDING_OVER: readonly string[] = ['delegate', 'session']

/** Notes how to report the plan's steps. The spoken lines would not do, because a repetition is never spoken. */
export function noteReports({ state, situation }: Ask, { steps }: LoopPlan): void {
  for (const { id, tool, effect, say } of steps) {
    const opens = tool === 'open'
    if (!opens && (!isActingTool(tool) || effect === 'read')) continue
    const line = withNames(situation, say ?? '')
    const past = HANDING_OVER.includes(tool) ? undefined : pastOfProgress(line)
    state.reports.set(id, { text: past ?? line, opens })
  }
}

/** What the verified steps did. Something that was opened is reported only when nothing was changed. */
export function reportsOf({ all, reports }: Ask['state']): string[] {
  const done = all.flatMap(({ id, state }) => (state === 'verified' && reports.get(id)) || [])
  const changes = done.filter(({ opens }) => !opens)
  const texts = (changes.length > 0 ? changes : done).map(({ text }) => text).filter(Boolean)
  return [...new Set(texts)]
}
