import type { LoopPlan } from '../../../../shared/loop/plan/loop-plan.ts'
import { isActingTool, type StepState } from '../../../../shared/loop/steps.ts'
import { pastOfProgress } from '../../../../shared/loop/wording/past-tense.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { Ask } from './ask.ts'
import { withNames } from './speech/say.ts'

/** A verified step of these tools has only handed its work over. */
const HANDING_OVER: readonly string[] = ['delegate', 'session']
const CHANGES_NAMED_MAX = 3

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

function reportsIn({ all, reports }: Ask['state'], wanted: StepState) {
  const done = all.flatMap(({ id, state }) => (state === wanted && reports.get(id)) || [])
  const textsOf = (some: typeof done) => [...new Set(some.map(({ text }) => text).filter(Boolean))]
  return {
    changes: textsOf(done.filter(({ opens }) => !opens)),
    opens: textsOf(done.filter(({ opens }) => opens)),
  }
}

/** What the verified steps did. Something that was opened is reported only when nothing was changed. */
export function reportsOf(state: Ask['state']): string[] {
  const { changes, opens } = reportsIn(state, 'verified')
  return changes.length > 0 ? changes : opens
}

function listed(changes: readonly string[]): string {
  const named = changes.slice(-CHANGES_NAMED_MAX).map((text) => text.replace(/[\s.…]+$/, ''))
  const others = changes.length - named.length
  return [...named, ...(others > 0 ? [`And ${countOf(others, 'other change')}`] : [])].join('. ')
}

/** The closing line of an ask that did not finish. It names the changes that were made, so that nobody repeats them. */
export function unfinishedLine(line: string, state: Ask['state']): string {
  const [done, unseen] = [reportsIn(state, 'verified').changes, reportsIn(state, 'unverified').changes]
  return [
    line,
    ...(done.length > 0 ? [`Done so far: ${listed(done)}.`] : []),
    ...(unseen.length > 0 ? [`Done, but not checked: ${listed(unseen)}.`] : []),
  ].join(' ')
}

/** What an ask did some of whose changes could not be seen; empty when every change was seen. */
export function uncheckedLine(state: Ask['state']): string {
  const [done, unseen] = [reportsIn(state, 'verified').changes, reportsIn(state, 'unverified').changes]
  if (unseen.length === 0) return ''
  if (done.length > 0) return `${listed(done)}. I couldn't check the rest: ${listed(unseen)}.`
  return unseen.length > 1
    ? `${listed(unseen)}. I couldn't check these changes.`
    : `${listed(unseen)}, though I couldn't check it.`
}
