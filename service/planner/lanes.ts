/** The planner's lanes: the full plan, and four small calls that try to be quicker. */
import { z } from 'zod'
import { type FastReply, fastReplySchema } from '../../src/shared/loop/fast-reply.ts'
import {
  emptyInterpretation,
  type WirePlan,
  wirePlan,
  wireStep,
} from '../../src/shared/loop/plan/wire-plan.ts'
import { asObject } from '../../src/shared/util/json.ts'
import { setNewest } from '../../src/shared/util/set-newest.ts'
import { Refusal } from '../http/refusal.ts'
import { untrusted } from '../model/blocks.ts'
import type { ModelChoice } from '../model/models.ts'
import { type OutputFormat, outputFormat, readWith, type StructuredRequest } from '../model/structured.ts'
import { FAST_STEP_PROMPT } from '../prompts/fast-step.ts'
import { FIRST_MOVE_PROMPT } from '../prompts/first-move.ts'
import { PLANNER_PROMPT } from '../prompts/planner.ts'
import { toolsPrompt } from '../prompts/planner-tools.ts'
import { CARD_ANSWER_PROMPT, QUICK_ANSWER_PROMPT } from '../prompts/short-answers.ts'
import { askBlocks, turnMessages } from './messages.ts'
import { planSchema } from './plan-schema.ts'
import { readPlan } from './read-plan.ts'
import { offeredTools, type PlannerRequest } from './request.ts'

const PLAN_MAX_TOKENS = 16_000
const SMALL_MAX_TOKENS = 2000
const TOOL_SETS_KEPT = 16

export interface Lane extends StructuredRequest<WirePlan | FastReply> {
  model: ModelChoice
}

/**
 * Builds a lane with one prompt and one user message. The output format and the reader depend only
 * on the schema, so they are made once, when the module loads, and shared by all requests of the
 * lane. `planOf` turns the model's short reply into what the application expects.
 */
function smallLane<Reply>(
  prompt: string,
  schema: z.ZodType<Reply>,
  planOf: (reply: Reply) => WirePlan | FastReply,
) {
  const format = outputFormat(schema)
  const read = readWith(schema.transform(planOf))
  return (request: PlannerRequest): Lane => {
    // The results of all turns go into one flat list, while the reading comes from the last turn
    // alone. Two turns with two results and one result give three steps and the second plan's
    // reading. With an empty log both blocks are left out.
    const steps = request.log.flatMap(({ results }) => results)
    const reading = asObject(request.log.at(-1)?.plan)?.reading
    const content = [
      ...askBlocks(request),
      ...(reading ? [untrusted('reading', reading)] : []),
      ...(steps.length > 0 ? [untrusted('results', { steps })] : []),
    ]
    return {
      model: { tier: 'fast', name: request.model, ignoreUserTier: true, thinking: 'least' },
      system: [prompt],
      messages: [{ role: 'user', content }],
      format,
      maxTokens: SMALL_MAX_TOKENS,
      read,
    }
  }
}

/**
 * A declined lane still answers with a valid plan: one without steps that says 'continue', so it
 * does not pass for the end of the ask.
 */
const declined = (lane: string) => wirePlan({ reading: `${lane}: declined`, why: lane, next: 'continue' })

function answerLane(title: string, prompt: string) {
  // The application reads `answered` from the stream before it speaks the start of `answer`.
  const schema = z
    .object({ answered: z.enum(['yes', 'no']), answer: z.string(), uses: z.array(z.string()).default([]) })
    .meta({ title })
  // A 'yes' with a blank answer counts as declined too, so the plan never holds an answer step
  // with nothing to say.
  return smallLane(prompt, schema, ({ answered, answer, uses }) =>
    answered === 'yes' && answer.trim()
      ? wirePlan({
          reading: `${title}: answered`,
          why: title,
          interpretation: emptyInterpretation('answer', 'answer'),
          steps: [wireStep({ id: 'reply', tool: 'answer', text: answer, uses })],
        })
      : declined(title),
  )
}

/**
 * The keys are also the names of the request's flags, and their order decides when several are
 * set: a request with both `fast` and `first` goes to `fast`.
 */
const SMALL_LANES = {
  quick_answer: answerLane('quick_answer', QUICK_ANSWER_PROMPT),
  card_answer: answerLane('card_answer', CARD_ANSWER_PROMPT),
  fast: smallLane(FAST_STEP_PROMPT, fastReplySchema.meta({ title: 'fast_step' }), (reply) => reply),
  first: smallLane(
    FIRST_MOVE_PROMPT,
    z.object({ target: z.string() }).meta({ title: 'first_move' }),
    ({ target }) =>
      target.trim()
        ? wirePlan({
            reading: 'first_move: open',
            why: 'first_move',
            interpretation: emptyInterpretation('do', 'result'),
            steps: [wireStep({ id: 'first_open', tool: 'open', target })],
            next: 'continue',
          })
        : declined('first_move'),
  ),
}

/** Returns the function that picks a request's lane. It caches the prompt and schema of each tool set. */
export function createLanes(): (request: PlannerRequest) => Lane {
  // The key is the list of names in its given order, such as 'answer,look'. The same tools in
  // another order make a separate entry.
  const toolSets = new Map<string, { prompt: string; format: OutputFormat }>()

  function fullLane(request: PlannerRequest): Lane {
    const tools = offeredTools(request)
    // This must come before the schema is built: with no tools, the model could not write any
    // valid step.
    if (tools.length === 0)
      throw new Refusal(400, 'no_tools', 'The situation offers no tool that the planner knows.')
    const toolSet = toolSets.get(tools.join()) ?? {
      prompt: toolsPrompt(tools),
      format: outputFormat(planSchema(tools)),
    }
    // Runs on a hit as well as on a miss, so a tool set in use is stored anew each time, under the
    // limit of `TOOL_SETS_KEPT`.
    setNewest(toolSets, tools.join(), toolSet, TOOL_SETS_KEPT)
    return {
      model: { tier: 'balanced', name: request.model, thinking: 'little' },
      system: [PLANNER_PROMPT, toolSet.prompt],
      messages: turnMessages(request),
      format: toolSet.format,
      maxTokens: PLAN_MAX_TOKENS,
      // The reader needs the request, so it is made for each call, unlike the shared reader of the
      // small lanes.
      read: (reply) => readPlan(reply, request),
    }
  }

  return (request) => {
    // Takes the first small lane whose flag is truthy. Without one, the request gets the full
    // plan.
    const flag = (Object.keys(SMALL_LANES) as (keyof typeof SMALL_LANES)[]).find((name) => request[name])
    return flag ? SMALL_LANES[flag](request) : fullLane(request)
  }
}
