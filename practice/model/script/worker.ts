/** The script's background worker: one call for each part of its goal, then a report. */
import { unfenced } from '../../../src/main/connectors/paging/fenced-text.ts'
import type { ModelReply, ToolCall } from '../replies.ts'
import { type Block, flatten, type MessagesBody, textsOf } from '../request.ts'
import { NEEDS_MODEL } from './forms.ts'
import { morningBrief } from './morning-brief.ts'
import { newIssueTurn } from './service-asks.ts'

interface Finished {
  call: Block
  output: string
  failed: boolean
}

/** `outputTokens` is what the turn with this call is said to have taken. */
type Step = (done: readonly Finished[]) => (ToolCall & Pick<ModelReply, 'outputTokens'>) | undefined

const call = (name: string, input: object): ToolCall => ({ name, input })
/**
 * Splits at each single space and knows no quotes: "npm test" becomes the command "npm" with the
 * args ["test"].
 */
const command = (line: string) => {
  const [program = '', ...args] = line.split(' ')
  return { command: program, args }
}

const openPage = (url: string): Step[] => [() => call('browser', { action: 'open', url })]

/** An act on the page that was opened last. `name` is the name of a control there. */
const inPage =
  (action: string, name = '', text?: string): Step =>
  (done) => {
    // Only browser results are read, so a call to another tool in between doesn't hide the page.
    const outputs = done.filter((each) => each.call.name === 'browser').map(({ output }) => output)
    // The page id comes from the latest output that mentions one, which may be older than the last
    // output.
    const [, pageId] =
      /"pageId":"([^"]+)"/.exec(outputs.findLast((output) => output.includes('pageId')) ?? '') ?? []
    // The page outline is a string inside JSON, so the quotes around the name are preceded by
    // backslashes: `\"Save\" [ref=e12]` gives the ref "e12". Only the last browser output is
    // searched, unlike for the page id.
    const ref = name && new RegExp(`\\\\"${name}\\\\".*?\\[ref=(\\w+)\\]`).exec(outputs.at(-1) ?? '')?.[1]
    const row = new RegExp(`"row":(\\d+),"label":"${name}"`).exec(outputs.at(-1) ?? '')?.[1]
    // A ref wins over a row. With neither, the call carries just the action, the page and the
    // text, as for "inspect".
    return call('browser', { action, pageId, text, ...(ref ? { ref } : row && { row: Number(row) }) })
  }

/** Types into the text field of the window that was handed over. */
const inWindow =
  (text: string): Step =>
  (done) => {
    // There is a last result, because the form for typing into a window puts a "look" call before
    // this step. An output that starts with "Look 7" and has a line "[12] textarea" leads to look
    // 7 and index 12.
    const { output } = done.at(-1)!
    const [, look] = /^Look (\d+)/.exec(output) ?? []
    const [, index] = /^\[(\d+)\] textarea/m.exec(output) ?? []
    return call('window', { action: 'insert_text', look: Number(look), index: Number(index), text })
  }

/** At the price that the service counts with. */
const OUTPUT_TOKENS_PER_DOLLAR = 40_000

/** A comment in the project that says what is wrong with the line below it. */
const MARKED_BUG = /^(\S+?):\d+:.*BUG: write `(.+?)` in place of `(.+?)`/m

/**
 * A constant of its own, since `scriptedWorkerTurn` recognises this step by identity: its failure
 * is expected and doesn't end the work. The second test run in `FIX` is a different function, so a
 * failure there is reported.
 */
const seeFailure: Step = () => call('run_command', command('npm test'))

/** "Fix the failing test" runs the tests, finds the marked bug, mends it and runs the tests again. */
const FIX: Step[] = [
  seeFailure,
  () => call('search', { pattern: 'BUG: write `' }),
  (done) => {
    // The path is what stands before the line number in the first search hit with a marker. The
    // marker names the right code first and the wrong code second.
    const [, path = '', right = '', wrong = ''] = MARKED_BUG.exec(done.at(-1)!.output) ?? []
    // The two leading spaces aim the edit at the indented line of code. In the marker itself the
    // wrong code follows a backtick, so it doesn't match. Without a marker the step gives no call,
    // and the turn answers `NEEDS_MODEL`.
    return path ? call('write_file', { path, edits: [{ old: `  ${wrong}`, new: `  ${right}` }] }) : undefined
  },
  () => call('run_command', command('npm test')),
]

/** The forms of a part of a goal. */
const FORMS: [pattern: RegExp, steps: (...groups: string[]) => Step[]][] = [
  [/^fix the failing test/i, () => FIX],
  [/^read (\S+)$/i, (path) => [() => call('read_file', { path })]],
  [/^list (\S+)$/i, (path) => [() => call('list_files', { path })]],
  [/^search for (.+)$/i, (pattern) => [() => call('search', { pattern, fixed: true })]],
  [/^write (.+) to (\S+)$/is, (content, path) => [() => call('write_file', { path, content })]],
  [
    /^replace (.+) with (.+) in (\S+)$/is,
    (old, text, path) => [() => call('write_file', { path, edits: [{ old, new: text }] })],
  ],
  [/^run (.+)$/i, (line) => [() => call('run_command', command(line))]],
  [/^look at (https?:\S+|file:\S+)$/i, (url) => [...openPage(url), inPage('inspect')]],
  [/^look up (.+)$/i, (query) => openPage(`https://www.google.com/search?q=${encodeURIComponent(query)}`)],
  [/^press "(.+)" on the page$/i, (name) => [inPage('inspect'), inPage('click', name)]],
  [/^type (.+) into "(.+)" on the page$/i, (text, name) => [inPage('inspect'), inPage('type', name, text)]],
  [/^type (.+) into \w+$/i, (text) => [() => call('window', { action: 'look' }), inWindow(text)]],
  [/^start (.+)$/i, (line) => [() => call('terminal', { action: 'start', ...command(line) })]],
  [
    /^use the iPhone to (\w+)(?: (.+))?$/i,
    (action, text) => [() => call('simulator', { action, ...(text && { text }) })],
  ],
  [
    /^think for \$(\d+)$/i,
    (dollars) => [
      () => ({ ...call('list_files', {}), outputTokens: Number(dollars) * OUTPUT_TOKENS_PER_DOLLAR }),
    ],
  ],
  [/^ask for the sign-in: (.+)$/is, (question) => [() => call('ask_user', { question, signIn: true })]],
  [/^ask (.+)$/is, (question) => [() => call('ask_user', { question })]],
]

/**
 * "Read a.txt, then run npm test." becomes "Read a.txt" and "run npm test". The final mark has to
 * go, or it would end up in the last argument.
 */
const partsOf = (text: string): string[] =>
  text
    .trim()
    .replace(/[.!]$/, '')
    .split(/,? (?:and )?then /i)

/**
 * The first form that matches wins, so a narrow form must stand before a wider one: "ask for the
 * sign-in: …" would also match "ask …". Undefined means that no form fits.
 */
function stepsOf(part: string): Step[] | undefined {
  for (const [pattern, steps] of FORMS) {
    const match = pattern.exec(part)
    if (match) return steps(...match.slice(1))
  }
  return undefined
}

/** The results of the calls that really ran, oldest first. */
function finishedCalls({ messages }: MessagesBody): Finished[] {
  // Results are indexed by the id of their call first, since they stand in a later message than
  // the call.
  const results = new Map(
    messages.flatMap(({ content }) =>
      content
        .filter(({ type }) => type === 'tool_result')
        .map((block) => [block.tool_use_id, block] as const),
    ),
  )
  return messages
    .flatMap(({ content }) => content.filter(({ type }) => type === 'tool_use'))
    .flatMap((use) => {
      const result = results.get(use.id)
      const output = result ? unfenced(textsOf(flatten([result])).join('\n')) : ''
      // A held or interrupted call is dropped, so it doesn't count as a step done and its step is
      // taken again. A call without a result stays, with an empty output.
      return /^(?:Held before it ran|Interrupted)/.test(output)
        ? []
        : [{ call: use, output, failed: result?.is_error === true }]
    })
}

const REPORT_LINE_MAX = 200
const lastLine = (text: string): string => text.trim().split('\n').at(-1)!.slice(0, REPORT_LINE_MAX)

/**
 * Keeps no state between requests: the whole plan is worked out anew from the goal each time, and
 * the number of finished calls tells which step is next. The steps of a goal must therefore come
 * out the same on each turn. Needs at least one user text, whose first line is the goal.
 */
export function scriptedWorkerTurn(body: MessagesBody): ModelReply {
  const texts = textsOf(body.messages.flatMap(({ role, content }) => (role === 'user' ? content : [])))
  const goal = texts[0]!.split('\n')[0]!
  // Only the last three texts are searched, so an older refusal doesn't end the work.
  const latest = texts.slice(-3).join('\n')
  if (/did not approve/.test(latest)) return { text: 'I left that out, because you did not allow it.' }

  const done = finishedCalls(body)
  // These two are asked before the forms, and a reply from either one settles the turn.
  const reply = morningBrief(goal, body, done) ?? newIssueTurn(goal, done)
  if (reply) return reply
  const parts = partsOf(goal)
  const known = parts.map(stepsOf)
  // One unknown part refuses the whole goal, before a call for any other part is made.
  if (known.some((each) => !each)) return { text: NEEDS_MODEL }
  const steps = known.flatMap((each) => each!)
  const last = done.at(-1)
  // The step at `done.length - 1` is the one that made the last call. Its failure ends the work
  // unless it was the expected one of `seeFailure`.
  if (last?.failed && steps[done.length - 1] !== seeFailure)
    return { text: `That did not work: ${lastLine(last.output)}` }
  // A command that still runs has a result already, so without this check the next step would
  // start too early. The work goes on once a recent text brings the later result.
  if (last?.output.startsWith('Still running') && !latest.includes('Result of the earlier'))
    return { text: 'Waiting for it to end.' }
  // With two calls finished this takes `steps[2]`. Past the last step it is undefined, which leads
  // to the final report.
  const next = steps[done.length]?.(done)
  // Nothing in the project says what the bug is.
  if (!next && done.length < steps.length) return { text: NEEDS_MODEL }
  // The token count belongs to the reply, so it is taken out of the call.
  const { outputTokens, ...nextCall } = next ?? {}
  return next
    ? { calls: [nextCall as ToolCall], outputTokens }
    : {
        text: `Finished: ${parts.join(', then ')}.${last ? ` The last result was: ${lastLine(last.output)}` : ''}`,
      }
}
