import type { JsonObject } from '../../util/json.ts'
import { contentTextOf } from './content-text.ts'
import type { PlanInterpretation } from './interpretation.ts'
import type { Channel, Effect, LoopToolName } from './vocabulary.ts'
import type { CheckSpec, WireStep } from './wire-plan.ts'

/** A step that the loop can run. */
export interface LoopStep {
  id: string
  tool: LoopToolName
  action?: string
  target?: string
  text?: string
  input: JsonObject
  uses: string[]
  after: string[]
  wait_for: CheckSpec[]
  done_when: CheckSpec[]
  effect: Effect
  say?: string
  channel?: Channel
  content_ref?: string
}

/** The parsed plan of one turn. */
export interface LoopPlan {
  steps: LoopStep[]
  interpretation?: PlanInterpretation
  ack: string
  reading: string
  next: 'done' | 'continue'
  ask?: { question: string; options: string[] }
}

/** An `open` step closes its target when it has this input. */
export const closesApp = ({ tool, input }: Pick<LoopStep, 'tool' | 'input'>): boolean =>
  tool === 'open' && Boolean(input.close)

export function channelOf(step: Pick<LoopStep, 'tool' | 'input'>): Channel {
  switch (step.tool) {
    case 'service':
      return 'service'
    case 'open':
      return 'link'
    case 'session':
    case 'run':
    case 'delegate':
      return 'script'
    case 'computer':
      return Array.isArray(step.input.do) ? 'keys' : 'gui'
    default:
      return 'local'
  }
}

export const wireOf = (step: LoopStep): WireStep => ({
  id: step.id,
  tool: step.tool,
  action: step.action ?? '',
  target: step.target ?? '',
  text: step.text ?? '',
  input: JSON.stringify(step.input),
  uses: [...step.uses],
  after: [...step.after],
  wait_for: [],
  done_when: [],
  effect: step.effect,
  say: '',
  channel: step.channel ?? '',
  skill: '',
  content_ref: '',
})

/** Equal for two plans that do the same things in the same order, whatever their step ids. */
export const planSignature = ({
  steps,
  interpretation,
}: Pick<LoopPlan, 'steps' | 'interpretation'>): string =>
  JSON.stringify(
    steps.map((step) => {
      const { tool, action, target, text, input } = step
      return [tool, action, target, text, input, contentTextOf(step, interpretation)]
    }),
  )
