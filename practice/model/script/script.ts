/*
 * Gives each kind of model request a scripted reply in the shape its caller expects.
 * `scriptedReply` hands a few kinds to their own turn functions and looks up the others in
 * `STRUCTURED`, whose results it wraps as JSON; a kind found in neither gets the `NEEDS_MODEL`
 * text. The small calls beside the planner either settle the ask from its parsed clauses and
 * earlier results or return a fixed "no", which leaves it to `scriptedPlan`. The functions here
 * keep nothing between requests.
 */
import type { FastReply } from '../../../src/shared/loop/fast-reply.ts'
import { capitalised } from '../../../src/shared/util/words.ts'
import { readFromTable } from '../readings/orders.ts'
import { readReplyFromTable } from '../readings/replies.ts'
import type { ModelReply } from '../replies.ts'
import { askOf, type MessagesBody, type RequestKind, sectionsOf } from '../request.ts'
import { scriptedCrewAnswer, scriptedCrewPlan } from './crew.ts'
import { answerInWords, NEEDS_MODEL, parseClauses } from './forms.ts'
import { GUIDE_REPLIES } from './guide.ts'
import { scriptedHandsTurn } from './hands.ts'
import { answerFromScreen, resultsOf, scriptedPlan, searchAnswer, situationOf } from './plan.ts'
import { servicesAsked } from './service-asks.ts'
import { mayMeanFound, targetOf } from './targets.ts'
import { scriptedWorkerTurn } from './worker.ts'

/**
 * One object shared by several replies, so it must not be changed in place; the same goes for
 * `NO_STEP`, which `fastStep` copies before filling it in.
 */
const NO_ANSWER = { answered: 'no', answer: '' }

const NO_STEP: FastReply = {
  intent: 'unclear',
  tool: 'none',
  target: '',
  input: '',
  expect: '',
  say: '',
  done: false,
  cites: [],
  form: 'plain',
}

/** How each of the small calls beside the planner's leaves the ask to the planner. */
export const DECLINED: Record<string, object> = {
  first_move: { target: '' },
  fast_step: NO_STEP,
  quick_answer: NO_ANSWER,
}

/**
 * An ask that does not parse becomes an empty list here, so the callers need no case of their own
 * for it.
 */
const clausesOf = (body: MessagesBody) => parseClauses(askOf(body)) ?? []

/**
 * Looks at the first clause alone, whatever follows it. An empty target means that there is no
 * first move.
 */
function firstMove(body: MessagesBody) {
  const [first] = clausesOf(body)
  const situation = situationOf(body)
  // Only the planner is told what was found.
  const isKnown = first?.verb === 'open' && !mayMeanFound(first.what)
  return { target: isKnown ? targetOf(first.what, situation) : '' }
}

/**
 * The step is marked as done, so it may only stand for an ask with a single clause. With "open"
 * followed by "type", it would end the ask before anything was typed.
 */
function fastStep(body: MessagesBody): FastReply {
  const { target } = firstMove(body)
  return target && clausesOf(body).length === 1
    ? { ...NO_STEP, intent: 'navigate', tool: 'open', target, done: true }
    : NO_STEP
}

function quickAnswer(body: MessagesBody) {
  // A question for a connected service is declined first, so that the planner can make the call.
  if (servicesAsked(askOf(body)).length > 0) return NO_ANSWER
  const found = searchAnswer(body)
  if (found) return { answered: 'yes', answer: found }
  // Only looks that were verified and returned some text can support an answer.
  const read = resultsOf(body).flatMap(({ tool, state, out }) =>
    tool === 'look' && state === 'verified' && out ? [out] : [],
  )
  // The last clause has to be a "read": if the ask ends in an action, what was read on the way is
  // not its answer.
  return read.length > 0 && clausesOf(body).at(-1)?.verb === 'read'
    ? { answered: 'yes', answer: answerFromScreen(body, read) }
    : NO_ANSWER
}

function route(body: MessagesBody) {
  const clauses = clausesOf(body)
  const only = (wanted: string) => clauses.every(({ verb }) => verb === wanted)
  // The test for an empty list must come first, because `every` is true of no clauses and would
  // make it "open". An "open" followed by a "read" is neither all one nor all the other, so it
  // gives "do".
  const kind = clauses.length === 0 ? 'answer' : only('open') ? 'open' : only('read') ? 'look' : 'do'
  // The app is filled in for mixed asks too: their first move can still open it, while `completes`
  // stays false.
  const app = clauses[0]?.verb === 'open' ? clauses[0].what : ''
  return {
    read: {
      kind,
      completes: kind === 'open' && clauses.length === 1,
      app,
      first: { type: app ? 'open_app' : 'none', app, url: '' },
    },
    means: { service: 'none', surface: 'none', goal: 'none' },
    lookup: null,
    guide: null,
    memory: null,
    agent: null,
    delegate: null,
  }
}

const SKILL_RULES = `## Rules

- Jarn reads this file whenever an ask shares a word with its name or its description.
- What the ask itself says comes first.
- Nobody but you has written this: the practice script repeats your words.`

/** A skill file that holds the user's own words, which are the first paragraph of the request. */
function writtenSkill(body: MessagesBody) {
  // Takes the last entry of the last request section, up to its first blank line. With no request,
  // both the name and the description are empty.
  const [said = ''] = sectionsOf<string[]>(body, 'request').at(-1)?.at(-1)?.split('\n\n') ?? []
  const name = said.split(/\s+/).slice(0, 4).join(' ')
  return {
    action: 'finalize',
    message: 'The skill holds your own words.',
    skill: {
      name,
      description: said,
      category: 'custom',
      tags: [],
      content: `# ${name}\n\n${said}\n\n${SKILL_RULES}`,
    },
    thoughts: [{ label: 'Written without a model' }],
  }
}

/** The first words of what the user asked the coding agent for. */
function sessionName(body: MessagesBody) {
  const [session] = sectionsOf<{ firstUserAsk?: string }>(body, 'session')
  return { name: session?.firstUserAsk?.split(/\s+/).slice(0, 4).join(' ') ?? '' }
}

/** Only orders what the user asked a prompt for, which a model would describe. */
function writtenPrompt(body: MessagesBody) {
  // The `s` flag lets the wish run over several lines, and an ask without such wording is used
  // whole. "Write a prompt for a red logo" gives "a red logo", and so the prompt "Create a red
  // logo."
  const [, what = askOf(body)] = /\bprompts? (?:for|to|that) (.+)/is.exec(askOf(body)) ?? []
  return {
    title: capitalised(what),
    say: 'Your prompt is copied.',
    prompt: `Create ${what}.`,
    question: '',
    target: '',
    targetLabel: '',
    alternatives: [],
    openUrl: '',
  }
}

/** The reply for each output schema, by the schema's title. */
const STRUCTURED: Record<string, (body: MessagesBody) => unknown> = {
  plan: scriptedPlan,
  first_move: firstMove,
  fast_step: fastStep,
  quick_answer: quickAnswer,
  card_answer: () => NO_ANSWER,
  answer(body) {
    const answer = answerInWords(askOf(body))
    return { say: answer, title: '', answer, sections: [] }
  },
  route,
  ...GUIDE_REPLIES,
  reflect: () => ({ candidates: [] }),
  learn: () => ({ facts: [], rules: [] }),
  skill: writtenSkill,
  session_name: sessionName,
  written_prompt: writtenPrompt,
  setup_steps: () => ({ steps: [] }),
  // Each section holds a list of sayings, which are joined into one before the table is read.
  orders: (body) => readFromTable(sectionsOf<string[]>(body, 'said').flat()),
  reply(body) {
    const [question = ''] = sectionsOf<string>(body, 'question')
    const [said = ''] = sectionsOf<string>(body, 'said')
    return { choice: readReplyFromTable({ question, said }) }
  },
}

/**
 * The kinds tested first return whole replies of their own, which must not be wrapped in `json` as
 * the results of the table are.
 */
export function scriptedReply(kind: RequestKind, body: MessagesBody): ModelReply {
  if (kind === 'hands') return scriptedHandsTurn(body)
  if (kind === 'worker') return scriptedWorkerTurn(body)
  if (kind === 'crew_plan') return scriptedCrewPlan(body)
  if (kind === 'text') return scriptedCrewAnswer(body) ?? { text: NEEDS_MODEL }
  const structured = STRUCTURED[kind]
  return structured ? { json: structured(body) } : { text: NEEDS_MODEL }
}
