/*
 * Turns one planner request into a scripted plan, with no model behind it. `scriptedPlan` tries
 * its answerers in a fixed order and returns the plan of the first that applies; an ask that
 * parses into clauses becomes a chain of wire steps, one per clause. The functions keep no state
 * between turns: the ask, the situation and the step results are read again from the body's
 * sections, and the presence of results is what separates a later turn from the first. On such a
 * turn `closingPlan` words what the steps read or why one failed.
 */
import { ACTS_RAN } from '../../../src/main/agent/loop/policy/hands-output.ts'
import { unfenced } from '../../../src/main/connectors/paging/fenced-text.ts'
import {
  emptyInterpretation,
  type WireInterpretation,
  type WirePlan,
  type WireStep,
  wirePlan,
  wireStep,
} from '../../../src/shared/loop/plan/wire-plan.ts'
import type { Situation } from '../../../src/shared/loop/situation.ts'
import type { StepResult } from '../../../src/shared/loop/steps.ts'
import { keywordsOf } from '../../../src/shared/memory/keywords.ts'
import { capitalised } from '../../../src/shared/util/words.ts'
import { askOf, type MessagesBody, sectionsOf } from '../request.ts'
import { answerInWords, type Clause, parseClauses } from './forms.ts'
import { teachingPlan } from './guide.ts'
import { howToAnswer } from './how-to.ts'
import { offeredPlan } from './offered-asks.ts'
import { answerOfService } from './service-asks.ts'
import { foundFile, targetOf } from './targets.ts'

/**
 * The limit applies to each quoted text, not to the joined quote, so three long texts can still
 * give 1800 characters.
 */
const QUOTE_MAX = 600

/**
 * A request without a situation section gives an empty object, so callers have to treat every
 * field as possibly absent.
 */
export const situationOf = (body: MessagesBody): Partial<Situation> =>
  sectionsOf<Situation>(body, 'situation')[0] ?? {}

/**
 * Results of several sections are joined into one list in section order, since a request may carry
 * more than one turn's steps.
 */
export const resultsOf = (body: MessagesBody): StepResult[] =>
  sectionsOf<{ steps: StepResult[] }>(body, 'results').flatMap(({ steps }) => steps)

export const quote = (texts: string[]): string =>
  `It says: ${texts.map((text) => text.trim().slice(0, QUOTE_MAX)).join('\n')}`

/** The names of a window's controls follow its text, and begin with these. */
const FIRST_CONTROLS = '\nClose\nMinimize\nZoom'
const SCREEN_LINES_MAX = 6

/**
 * Words the front window for a person: the app, the window's title if it adds something, and the
 * first few lines of its text.
 */
function describeScreen({ front }: Partial<Situation>, text: string): string {
  const { app = '', title = '' } = front ?? {}
  // The newline put in front lets the control names match even when the text starts with them.
  // Everything from the first match on is dropped, then blank lines and lines that only repeat the
  // title, so that the six kept lines hold real content.
  const lines = `\n${text}`
    .split(FIRST_CONTROLS)[0]!
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && line !== title)
    .slice(0, SCREEN_LINES_MAX)
  // A title equal to the app's name is left out, so a window "Notes" of Notes gives "Notes is in
  // front." and not the name twice.
  const window = title && title !== app ? `, with the window "${title}"` : ''
  const beginning = lines.length > 0 ? `It begins:\n${lines.join('\n')}` : 'It shows no text.'
  return `${app} is in front${window}. ${beginning}`
}

/** What a look tells a model beside the text, such as the links of a page. */
const NOTES = /^(?:\(.*\)|\[[^\]]*\])$\n?/gm

/** Answers an ask with the texts that were read for it. */
export function answerFromScreen(body: MessagesBody, texts: string[]): string {
  // Note lines are removed with their line break, so no blank line stays where one stood.
  const read = texts.map((text) => text.replace(NOTES, ''))
  // An ask that does not parse gives undefined here and so falls to the plain quote, as does one
  // with a clause about anything but the screen.
  const isWholeScreen = parseClauses(askOf(body))?.every(({ where }) => where === 'the screen')
  return isWholeScreen
    ? describeScreen(situationOf(body), read.join('\n'))
    : quote(read.map((text) => `\n${text}`.replace(FIRST_CONTROLS, '')))
}

/**
 * `more` is spread last, so it can add fields such as `uses` to the reply step or override the
 * defaults.
 */
function answerPlan(text: string, more: Partial<WireStep> = {}): WirePlan {
  return wirePlan({
    reading: 'a scripted answer',
    interpretation: emptyInterpretation('answer', 'answer'),
    steps: [wireStep({ id: 'reply', tool: 'answer', text, ...more })],
  })
}

/**
 * Sends the same reply step as `answerPlan`, but marks the interpretation as lacking the means,
 * which sets a failure apart from an ordinary answer. The `!` holds because `answerPlan` sets an
 * interpretation each time.
 */
function giveUp(text: string): WirePlan {
  const plan = answerPlan(text)
  return { ...plan, interpretation: { ...plan.interpretation!, lacks: 'means' } }
}

/**
 * One shared keyword is enough for a memory row to match. A subject without keywords matches no
 * row.
 */
function remembered(subject: string, { memory = [] }: Partial<Situation>): string {
  const rows = memory.filter(({ text }) =>
    keywordsOf(text).some((word) => keywordsOf(subject).includes(word)),
  )
  return rows.length > 0
    ? `I remember: ${rows.map(({ text }) => text).join('; ')}`
    : 'I remember nothing about that.'
}

/**
 * Maps one clause to one step. `interpretationOf` pairs steps and clauses by index, so this must
 * stay one to one.
 */
function stepOf({ verb, what, where, text }: Clause, id: string, situation: Partial<Situation>): WireStep {
  // "open" names its object in `what`; the other verbs name their place in `where`.
  const target = targetOf(verb === 'open' ? what : where, situation)
  switch (verb) {
    case 'open':
      // A file found by an earlier ask wins over an app or window of the same name.
      return wireStep({ id, tool: 'open', target: foundFile(what, situation) ?? target })
    case 'read':
      return wireStep({ id, tool: 'look', target })
    case 'save':
    case 'forget':
      return wireStep({
        id,
        tool: 'memory_write',
        action: verb,
        text: what,
        effect: verb === 'save' ? 'change' : 'delete',
      })
    // Memory comes with the situation, so the answer is complete at planning time and no reading
    // step is needed.
    case 'recall':
      return wireStep({ id, tool: 'answer', text: remembered(what, situation) })
    case 'press':
      return wireStep({ id, tool: 'computer', target, text, effect: 'change' })
    case 'fix':
      return wireStep({
        id,
        tool: 'delegate',
        text,
        input: JSON.stringify({ cwd: where }),
        effect: 'change',
        say: `Fixing ${what} in ${where} in the background`,
      })
    case 'apply':
    case 'undo':
      return wireStep({
        id,
        tool: 'delegate',
        action: verb,
        text,
        input: JSON.stringify({ cwd: where }),
        effect: 'change',
      })
    // The step counts as done when `what` shows in the front window. `content_ref` is the step's
    // own id, by which `interpretationOf` finds the words to type.
    case 'type':
    case 'send':
      return wireStep({
        id,
        tool: 'computer',
        target,
        text,
        effect: verb === 'send' ? 'send' : 'change',
        done_when: [{ kind: 'text_visible', target: 'front', value: what }],
        content_ref: id,
      })
  }
}

/**
 * Lists the words to be typed under the id of their step. For the steps open_1 and send_2, the
 * content has the id send_2 and the text of `clauses[1]`. Only a "send" gets a destination; a
 * "type" stays without one.
 */
function interpretationOf(clauses: Clause[], steps: WireStep[]): WireInterpretation {
  const reads = clauses.some(({ verb }) => verb === 'read' || verb === 'recall')
  const empty = reads ? emptyInterpretation('answer', 'answer') : emptyInterpretation('do', 'result')
  const content = steps.flatMap(({ content_ref: id }, index) =>
    id ? [{ id, text: clauses[index]!.what, from: 'user', source_step: '' }] : [],
  )
  const app = clauses.find(({ verb }) => verb === 'send')?.where
  if (!app) return { ...empty, content }
  return {
    ...empty,
    content,
    destination: { kind: 'app', id: `app:${app}`, display: app, account: '', from: 'user' },
    constraints: { ...empty.constraints, ordered: 'send' },
  }
}

/** The second turn: reports what the steps of the first one did or read. */
function closingPlan(body: MessagesBody): WirePlan {
  const results = resultsOf(body)
  // Any other state counts as a failure, and the first failed step alone is reported, even when
  // later or earlier steps succeeded.
  const failed = results.find(({ state }) => state !== 'verified' && state !== 'unverified')
  if (failed) {
    // The fallback covers both a missing output and one that is empty once the `ACTS_RAN` text is
    // removed. For an "open" step, "no such app; try another" is then cut at its last semicolon to
    // "no such app."
    const said = failed.out?.replace(ACTS_RAN, '').trim() || 'A step of it failed.'
    // What follows tells a model what to do next.
    const why = failed.tool === 'open' ? said.replace(/;[^;]*$/, '.') : said
    return giveUp(`That did not work. ${capitalised(why)}`)
  }
  const looks = results.filter(({ tool }) => tool === 'look')
  // With nothing read there is nothing to tell, so the plan has no steps.
  if (looks.length === 0) return wirePlan({ reading: 'every step has run' })
  const texts = looks.map(({ out }) => out ?? '')
  return answerPlan(answerFromScreen(body, texts), { uses: looks.map(({ id }) => id) })
}

/** Opens the app of a lone "send" or "type" first when the desktop shows no window of it. */
function withAppOpened(clauses: Clause[], situation: Partial<Situation>): Clause[] {
  const [only, second] = clauses
  if (!only || second || (only.verb !== 'send' && only.verb !== 'type')) return clauses
  // `targetOf` giving the name back unchanged is taken as a sign that no window matched. A lone
  // "send" to Notes then becomes two clauses, and its steps are numbered open_1 and send_2.
  const isClosed = situation.tools?.includes('open') && targetOf(only.where, situation) === only.where
  return isClosed
    ? [{ verb: 'open', what: only.where, where: '', text: `open ${only.where}` }, only]
    : clauses
}

/** Answers with what a command prints. */
function commandPlan(text: string, body: MessagesBody): WirePlan {
  // Takes two turns: without a result it plans the command and asks to continue, and with one it
  // quotes the output.
  const [result] = resultsOf(body)
  if (result?.error) return closingPlan(body)
  if (result) return answerPlan(quote([result.out ?? '']), { uses: [result.id] })
  return wirePlan({
    interpretation: emptyInterpretation('answer', 'answer'),
    steps: [wireStep({ id: 'command', tool: 'run', text })],
    next: 'continue',
  })
}

function commandFor(ask: string): string | undefined {
  // Only digits are captured, so no other words of the ask reach the command line: "what is
  // running on port 3000" gives `lsof -i :3000`.
  const port = /\b(?:running|listening) on port (\d+)/i.exec(ask)?.[1]
  return port ? `lsof -i :${port}` : /\bfree disk space\b/i.test(ask) ? 'df -h /' : undefined
}

/** Quotes the first result of a web search that the application made before asking. */
export function searchAnswer(body: MessagesBody): string | undefined {
  const out = resultsOf(body).find(({ tool, state }) => tool === 'service' && state === 'verified')?.out
  // Takes the line after the first "Published:" line, or the whole unfenced text if there is none.
  // A missing or empty output gives a falsy value, which callers test for.
  return out && quote([/^Published: .*\n(.+)/m.exec(out)?.[1] ?? unfenced(out)])
}

/** Calls the tool of a connected service, and answers from what it returned. */
function servicePlan(body: MessagesBody): WirePlan | undefined {
  const results = resultsOf(body)
  const next = answerOfService(askOf(body), situationOf(body), results)
  if (!next) return undefined
  if ('text' in next)
    return next.failed ? giveUp(next.text) : answerPlan(next.text, { uses: results.map(({ id }) => id) })
  const { tool, input, changes } = next
  // Numbering by the results so far keeps ids distinct: the first call is call_1 and a retry is
  // call_2.
  const id = `call_${results.length + 1}`
  const effect = changes ? 'change' : 'read'
  return wirePlan({
    interpretation: changes ? emptyInterpretation('do', 'result') : emptyInterpretation('answer', 'answer'),
    steps: [wireStep({ id, tool: 'service', target: tool, input: JSON.stringify(input), effect })],
    next: 'continue',
  })
}

/**
 * The order of the checks matters. Service questions come first because their results would
 * otherwise be taken for those of a web search, and clauses are parsed last because the earlier
 * answerers know their asks by other means.
 */
export function scriptedPlan(body: MessagesBody): WirePlan {
  const ofService = servicePlan(body)
  if (ofService) return ofService
  const searches = resultsOf(body).filter(({ tool }) => tool === 'service')
  if (searches.length > 0) {
    const found = searchAnswer(body)
    return found
      ? answerPlan(found, { uses: searches.map(({ id }) => id) })
      : giveUp(unfenced(searches[0]!.out ?? 'That did not work.'))
  }
  const command = commandFor(askOf(body))
  if (command) return commandPlan(command, body)
  const offered = offeredPlan(askOf(body), resultsOf(body))
  if (offered) return offered
  const howTo = howToAnswer(askOf(body), situationOf(body))
  if (howTo) return answerPlan(howTo)
  const teaching = teachingPlan(askOf(body), situationOf(body))
  // The teaching plan belongs to the first turn; once it has results, they are reported instead of
  // planning it again.
  if (teaching) return resultsOf(body).length > 0 ? closingPlan(body) : teaching
  const asked = parseClauses(askOf(body))
  if (!asked) return answerPlan(answerInWords(askOf(body)))
  if (resultsOf(body).length > 0) return closingPlan(body)
  const refusal = sectionsOf<string>(body, 'refused').at(-1)
  if (refusal) return giveUp(`My plan was refused: ${refusal}`)

  const situation = situationOf(body)
  const clauses = withAppOpened(asked, situation)
  const steps = clauses.map((clause, index) => stepOf(clause, `${clause.verb}_${index + 1}`, situation))
  const screenText = sectionsOf<string>(body, 'screen_text')[0]
  const readsFront = ({ tool, target }: WireStep) =>
    tool === 'look' && ['front', situation.front?.window, situation.front?.app].includes(target)
  // Only a list that is present and empty proves that no window is open; a missing list does not.
  if (steps.every(readsFront) && situation.windows?.length === 0) return answerPlan('No window is open.')
  // The request already holds the front window's text, so it is answered at once without a look
  // step.
  if (screenText && steps.every(readsFront)) return answerPlan(answerFromScreen(body, [screenText]))
  // A situation without a tool list counts as offering none, and even the "answer" step of a
  // "recall" has to be on the list.
  const missing = steps.find(({ tool }) => !situation.tools?.includes(tool))
  if (missing)
    return answerPlan(`I can't do that yet: it needs the ${missing.tool} tool, which I was not offered.`)

  // Each step waits for the one before it. A plan with a look asks to continue, because what was
  // read still has to be put into an answer.
  return wirePlan({
    reading: askOf(body),
    interpretation: interpretationOf(clauses, steps),
    steps: steps.map((step, index) => ({ ...step, after: index > 0 ? [steps[index - 1]!.id] : [] })),
    next: steps.some(({ tool }) => tool === 'look') ? 'continue' : 'done',
  })
}
