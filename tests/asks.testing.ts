import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { filesUnder } from '../practice/action-log.ts'
import type { ChromeEvent } from '../src/main/telemetry/trace/export.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'

/** A reply for the scripted model's queue: a plan that answers with this text, and with extras such as sections. */
export const answerWith = (text: string, extras?: object) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('answer', 'answer'),
    steps: [wireStep({ id: 'reply', tool: 'answer', text, input: extras ? JSON.stringify(extras) : '' })],
  }),
})

/** The processes that recorded these spans, by an ask's trace file. Throws while there is none. */
export function traceProcesses(userData: string, askId: string, ...names: string[]) {
  const [file] = filesUnder(join(userData, 'logs/traces'), `${askId}.json`)
  const spans: ChromeEvent[] = JSON.parse(readFileSync(file!, 'utf8'))
  return names.map((name) => spans.find((span) => span.name === name)?.pid)
}

export { filesUnder, loggedAsk } from '../practice/action-log.ts'
