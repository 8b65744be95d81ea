/*
 * Builds the questions that sort an ask into a class and match it against listed one-step actions
 * or destinations. `dispatchQuestions` returns one to three questions and `laneQuestion` exactly
 * one. Listed options pass through `criteriaOf`, which scrubs and caps their texts before they are
 * quoted. All these questions name `loop-planner` as their floor.
 */
import { LANE_ANSWER_ONLY } from '../../../../shared/safety/run-verdict.ts'
import { scrubAndCap } from '../byte-caps.ts'
import type { VerdictInput, VerdictOption } from '../input.ts'
import { question, type VerdictQuestion } from './question.ts'

/**
 * Applied to options and handles separately. Of 100 entries only the first 80 are offered, so the
 * order of the list decides which ones can be chosen; `none` is added on top.
 */
const DISPATCH_OPTIONS_MAX = 80
const OPTION_TEXT_MAX_BYTES = 200

/**
 * The rules below refer to these keys by name, so renaming one means editing both places.
 * `clarify_user_fact` has no rule of its own and rests on its description here.
 */
const ASK_CLASS_CRITERIA = {
  chat: 'Conversation that wants no information and no action.',
  card_or_knowledge: 'A timeless fact, calculation or definition that needs no tool.',
  plan_step: 'Work or an answer that needs planning, tools or a search.',
  show_how_guide: 'Instructions that the user will follow.',
  screen_act: 'Direct operation of what is on the screen.',
  clarify_user_fact: 'Depends on a fact about the user, or on a target, that the ask leaves open.',
}

/**
 * The rule on conceptual explanations narrows the one on timeless facts: a local or current fact
 * such as opening hours goes to `plan_step`, however short the question is.
 */
const ASK_CLASS_RULES = [
  'Classify purely by the user intent in `ask` and `front`.',
  "Pure conversation (hello, thanks, how are you, tell me a joke, banter) that wants no information and no action is `chat`; anything that wants a fact, the user's own data, what Jarn did, or a step is NOT `chat`.",
  'Standalone timeless general facts, math, or standard definitions answerable without web_search, tools, or screen reading are `card_or_knowledge`.',
  'Conceptual explanations (explain, break down, how does it work, diagram), conversation follow-ups (explain that, why, shorter) and asks about specific, local or niche organisations, companies and programs or about current facts that need web search ("when does the town library open?") are `plan_step`, never `card_or_knowledge`.',
  'Requests for instructions the user will follow themselves are `show_how_guide`.',
  'Direct GUI manipulation on the screen (click, type, scroll, toggle, submit) needing no multi-tool planning is `screen_act`.',
]

/**
 * Shared by `one_step` and `lane_action`, so a new wording changes both questions and calls for
 * new revision numbers in the registry.
 */
const ONE_STEP_QUESTION =
  'Which ONE listed step completes everything `ask` wants by itself, with nothing left over?'
const ALONE_RULE = 'Pick an option only when doing that single step alone satisfies the ask.'
const FRONT_RULE = '`front` is the frontmost app name.'
const NO_STEP = 'No listed one-step action alone completes the ask.'

/** Options quote window and tab titles, which can hold secrets. */
const criteriaOf = (options: readonly VerdictOption[]) =>
  Object.fromEntries(options.map(({ id, text }) => [id, scrubAndCap(text, OPTION_TEXT_MAX_BYTES)]))

export function dispatchQuestions({ dispatch }: VerdictInput): VerdictQuestion[] {
  // A missing `dispatch` leaves both lists empty, and the result is then `ask_class` alone.
  const { options = [], openHandles = [] } = dispatch ?? {}
  const floor = 'loop-planner'
  // No stakes are given, so this question keeps the default `read`, unlike `first_open`, which is
  // marked `navigate`. `none` stands after the spread and would win over an option with that id.
  const oneStep = question(
    'dispatch',
    'one_step',
    'choice',
    {
      question: ONE_STEP_QUESTION,
      rules: [
        ALONE_RULE,
        'Pick `none` if the ask is a factual, math, definition, or explanation question, needs a written answer, more steps, typing, sending, or reading the screen.',
        FRONT_RULE,
      ],
    },
    { ...criteriaOf(options.slice(0, DISPATCH_OPTIONS_MAX)), none: NO_STEP },
    { floor },
  )
  const askClass = question(
    'dispatch',
    'ask_class',
    'choice',
    { question: 'How should Jarn route `ask`?', rules: ASK_CLASS_RULES },
    ASK_CLASS_CRITERIA,
    { floor },
  )
  const firstOpen = question(
    'dispatch',
    'first_open',
    'choice',
    {
      question: 'If the task starts by opening one unambiguous listed destination, which handle is it?',
      rules: [
        'Pick a handle only when the ask clearly names opening or going to that destination.',
        'Pick `none` if the ask is a knowledge, definition, math, or explanation question, no listed destination clearly matches, or the ask does not open anything.',
      ],
    },
    {
      ...criteriaOf(openHandles.slice(0, DISPATCH_OPTIONS_MAX)),
      none: 'No single closed-handle destination should be opened first.',
    },
    { floor, stakes: 'navigate' },
  )
  // The two list questions would have only `none` to offer without entries, so they are left out.
  // `ask_class` has fixed criteria and needs no such check.
  return [...(options.length > 0 ? [oneStep] : []), askClass, ...(openHandles.length > 0 ? [firstOpen] : [])]
}

/**
 * Takes the lane's options without a limit on their number. It is asked even when there are none,
 * because the answer-only key and `none` remain.
 */
export const laneQuestion = ({ lane }: VerdictInput): VerdictQuestion =>
  question(
    'lane',
    'lane_action',
    'choice',
    { question: ONE_STEP_QUESTION, rules: [ALONE_RULE, FRONT_RULE] },
    {
      ...criteriaOf(lane?.options ?? []),
      [LANE_ANSWER_ONLY]: 'The ask wants an answer, and nothing opened or played.',
      none: NO_STEP,
    },
    { floor: 'loop-planner', stakes: 'navigate' },
  )
