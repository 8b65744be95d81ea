/*
 * Runs the dialogue with the model, turn by turn, until something yields an ending. Each turn
 * shows the screen, sends it with the results of the previous turn, and carries out the tool calls
 * of the reply in order. The calls and their results are then reported, and the results lead the
 * next user message. Endings are told apart from ordinary values by their `status` field, which is
 * why the helpers can return either. The run object carries the turn number, the held question and
 * the waiting time between these steps.
 */
import { lastingMessageOf } from '../../../../shared/backend/lasting-refusal.ts'
import type { TurnMessage } from '../../../../shared/backend/protocol/computer-turn.ts'
import { LINES } from '../../../../shared/loop/wording/lines.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { ellipsize, trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { listOf, objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import { reportError } from '../../../logging/error-reports.ts'
import { openDraft } from '../../../safety/gate/facts/open-conversation.ts'
import { OBSERVE_MEMBERS } from '../toolset/members.ts'
import { APP_SCRIPT_TOOL, keepScripts } from './app-script.ts'
import type { ToolResult, ToolUse } from './bookkeeping.ts'
import { draftLeft } from './consent.ts'
import { createAppNotes } from './context/app-knowledge.ts'
import { defaultAppsLine, userBrowserLine } from './context/user-lines.ts'
import { actsOf, judgeFinish, unresolvedEnding } from './endings.ts'
import { stripLedgerMarkers } from './ledger-markers.ts'
import { reportTurn } from './report-turn.ts'
import type { Run } from './run.ts'
import { type Ending, needsUser, showScreen } from './show-screen.ts'
import { failed, runToolUse } from './tool-uses.ts'

const DEFAULT_TURNS = 25
const DIRECT_ACT_TURNS = 6
const TURNS_MAX = 40
const DRAFT_SHOWN_MAX = 120
/** How long a refused turn waits for its second try, by the status of the refusal. */
const RETRY_AFTER_MS = new Map([
  [429, 1000],
  [503, 500],
])
const RETRY_AFTER_MAX_MS = 10_000
/**
 * A call to one of these does not set off the preparation of input while the reply is still
 * streaming.
 */
const WITHOUT_INPUT = [...OBSERVE_MEMBERS, 'finish', 'ask_user', 'highlight']

type Blocks = TurnMessage['content']

const CUT_OFF =
  'Not executed: your reply was cut off while you wrote this call. Make it again in smaller pieces.'

interface Reply {
  content: JsonObject[]
  /** The ids of the calls that are only half there. */
  cutCalls: unknown[]
}

const textBlocks = (...texts: (string | undefined)[]): Blocks =>
  texts.flatMap((text) => (text ? [{ type: 'text', text }] : []))

async function openingLines({ deps, request, attempt, screen }: Run): Promise<Blocks> {
  const { apps, browsers } = deps
  const { session, brief, task } = request
  const offer = () => deps.savedScripts.offer({ app: screen.current().app, ask: task })
  const conversation = session && [
    'The recent conversation, for reference only:',
    session.subject && `Subject: ${session.subject}`,
    ...session.history,
    session.urls.length > 0 && `Links: ${session.urls.join(' ')}`,
  ]
  // A browser that is already open comes before the default one, which is asked for only when none
  // is found.
  const userBrowser = async () => (await apps.resolveOpenBrowser()) || browsers.defaultBrowser()
  return textBlocks(
    brief,
    conversation?.filter(Boolean).join('\n'),
    ...defaultAppsLine(browsers.defaultApps),
    await userBrowserLine(userBrowser, browsers.browserTabUrls, task),
    deps.runsScripts ? await attempt(offer, '') : '',
  )
}

async function askModel(
  { deps: { backend, computerAct, runsScripts }, request }: Run,
  messages: TurnMessage[],
): Promise<Reply | Ending> {
  const { askId, task: ask, signal } = request
  const { turnClient } = backend
  if (!turnClient) return { status: 'failed', error: 'not_configured', summary: 'No backend is configured.' }
  const clientTools = runsScripts ? [APP_SCRIPT_TOOL] : []
  // This controller ends the input preparation and is separate from the run's own signal, so that
  // a finished reply does not stop the run.
  const streaming = new AbortController()
  let isPreparing = false
  function onBlock(_index: number, type: string, name = ''): void {
    // Preparation starts at the first call that may need input, while the rest of the reply is
    // still coming in. The flag holds across both tries, so it starts at most once for each
    // question to the model.
    if (isPreparing || type !== 'tool_use' || WITHOUT_INPUT.includes(name)) return
    isPreparing = true
    computerAct
      .prepareInput(streaming.signal)
      .catch((error) => reportError(error, { where: 'hands.prepareInput' }))
  }
  const takeTurn = () =>
    untilAborted(
      turnClient.stream({ messages, ask, askId, clientTools }, { signal, headers: { askId }, onBlock }),
      signal,
    )
  async function takeTurnTwice() {
    const first = await takeTurn()
    const pauseMs = RETRY_AFTER_MS.get(first.status ?? 0)
    // Only a status in the table is tried again, and only if the refusal is not a lasting one. A
    // 429 without a stated delay waits 1000 ms, and one that asks for 60000 ms waits 10000.
    if (pauseMs === undefined || lastingMessageOf(first)) return first
    await sleepAbortable(Math.min(first.retryAfterMs ?? pauseMs, RETRY_AFTER_MAX_MS), signal)
    // A stop during the pause must not lead to a second request.
    signal.throwIfAborted()
    return takeTurn()
  }
  const reply = await takeTurnTwice().finally(() => streaming.abort())
  // A reply that broke off may end in half a tool call.
  if (reply.success && !reply.streamFailed)
    return { content: objectsOf(reply.content), cutCalls: listOf(reply.cutCalls) }
  if (reply.kind === 'model_declined')
    return { status: 'failed', error: 'model_declined', summary: LINES.declined }
  const lasting = lastingMessageOf(reply)
  if (lasting) return { status: 'failed', error: 'model_failed', summary: lasting }
  const reason = reply.kind ?? (reply.timedOut ? 'timeout' : `status ${reply.status ?? 0}`)
  return { status: 'failed', error: 'model_failed', summary: `The model did not answer (${reason}).` }
}

/**
 * Missing or malformed fields become empty values here, so the code behind can rely on strings and
 * an object.
 */
const usesOf = (content: JsonObject[]): ToolUse[] =>
  content
    .filter(({ type }) => type === 'tool_use')
    .map(({ id, name, input, toolset_name }) => ({
      id: textOr(id, ''),
      name: textOr(name, ''),
      input: asObject(input) ?? {},
      ...presentFields({ toolset_name: textOr(toolset_name, '') }),
    }))

/** A message that the user refused earlier still stands in its box, and would be sent with the next one. */
function refusedDraftLine({ deps, screen }: Run): string {
  const { app, elements } = screen.current()
  const text = openDraft(elements)
  return text && deps.refusedDrafts.isRefused(app, text)
    ? `The text "${ellipsize(text, DRAFT_SHOWN_MAX)}" in the message box is Jarn's own, and the user did not want it sent. Delete it before you type there.`
    : ''
}

/** Takes turns with the model until the run ends. A stop makes it throw. */
export async function converse(run: Run): Promise<Ending> {
  const { deps, request, screen } = run
  const { maxSteps, directScreenAct, budgetMs = Number.POSITIVE_INFINITY } = request
  // A limit of 0 becomes 1 and a limit of 100 becomes 40. Without one, the run gets 6 turns for a
  // direct screen act and 25 otherwise.
  const turnLimit = clamp(maxSteps ?? (directScreenAct ? DIRECT_ACT_TURNS : DEFAULT_TURNS), 1, TURNS_MAX)
  const startedAt = deps.now()
  const appNotes = createAppNotes(deps.atlasKnowledge, request.task)
  const messages: TurnMessage[] = []
  // The opening lines are started here and awaited only when the first message is built, so they
  // load while the screen is being captured. From the second turn on, this holds the tool results.
  let lead: Blocks | Promise<Blocks> = openingLines(run)
  let rowsAtStart = screen.current().elements
  /** The rows that the last turn with an act began with. */
  let rowsBeforeActs = rowsAtStart
  let turnBegan = { acts: 0, rows: rowsAtStart }
  let finishWasRefused = false

  async function answer(use: ToolUse): Promise<ToolResult | Ending> {
    const { name, input } = use
    if (name === 'ask_user') return needsUser(trimmedText(input.question), listOf(input.choices).map(String))
    if (name !== 'finish') return runToolUse(run, use)
    // A finish can follow acts of the same turn, before the loop has had a chance to move these
    // rows on, so the same update is made here.
    if (actsOf(run) > turnBegan.acts) rowsBeforeActs = turnBegan.rows
    const { ending, missed, isVerified } = await judgeFinish(run, input, [rowsAtStart, rowsBeforeActs])
    // Scripts are kept only after a verified finish. `attempt` keeps a failure to store them from
    // changing the ending.
    if (isVerified && run.scripts.length > 0) await run.attempt(() => keepScripts(run), undefined)
    // A finish with failed checks is sent back once per run. The second one stands, and so does
    // one on the last turn, since no turn is left to act on the complaint.
    if (!missed || finishWasRefused || run.turn === turnLimit) return ending
    finishWasRefused = true
    return failed(
      `The checks did not hold: ${missed}. Look at the screen, and do not repeat an act that may have worked.`,
    )
  }

  /** The uses after a failed one were written for a screen that did not come about, so they do not run. */
  async function answerAll(
    uses: ToolUse[],
    cutCalls: unknown[],
    results: ToolResult[],
  ): Promise<Ending | undefined> {
    for (const use of uses) {
      // A skipped call is itself recorded as failed, so one failure carries through to the end of
      // the list. Every use still gets a result at its own position.
      const result = results.at(-1)?.is_error
        ? failed('Not executed: an earlier call of this turn failed.')
        : cutCalls.includes(use.id)
          ? failed(CUT_OFF)
          : await answer(use)
      // An ending is stored as a result too, so that the report of the turn includes the call that
      // ended it.
      results.push('status' in result ? { content: result.summary } : result)
      if ('status' in result) return result
      // A call can return an ordinary result and still leave a question for the user, so this is
      // checked after each one. Only a held post looks for a message left in its box.
      if (run.held) {
        const draft = run.held.kind === 'post' ? await draftLeft(run) : undefined
        return {
          status: 'needs_user',
          summary: run.held.question,
          heldQuestion: run.held,
          ...presentFields({ draft }),
        }
      }
    }
    return undefined
  }

  while (++run.turn <= turnLimit) {
    const turnStartedAt = deps.now()
    // Time spent waiting for the user does not count. With a budget of 60000 ms, a run that is
    // 70000 ms old and waited 15000 goes on, because it has used 55000. The first turn runs
    // whatever the budget.
    if (run.turn > 1 && turnStartedAt - startedAt - run.waitedMs >= budgetMs)
      return {
        status: 'stopped',
        error: 'out_of_time',
        summary: 'The time for this step ran out before the task was finished.',
      }
    const shown = await showScreen(run)
    if ('status' in shown) return shown
    // `turnBegan` still describes the previous turn here, so this must come before the next line
    // replaces it.
    if (actsOf(run) > turnBegan.acts) rowsBeforeActs = turnBegan.rows
    turnBegan = { acts: actsOf(run), rows: screen.current().elements }
    if (run.turn === 1) rowsAtStart = rowsBeforeActs = turnBegan.rows
    const refused = run.turn === 1 ? refusedDraftLine(run) : ''
    // The notes are looked up after the screen is shown, so they fit the app and page that the
    // model sees in this message.
    const notes = await run.attempt(() => appNotes(screen.current()), '')
    messages.push({ role: 'user', content: [...(await lead), ...textBlocks(notes, refused), ...shown] })

    const reply = await askModel(run, messages)
    if ('status' in reply) return reply
    const { content, cutCalls } = reply
    const uses = usesOf(content)
    const say = stripLedgerMarkers(content.map(({ text }) => textOr(text, '')).join(' '))
    const results: ToolResult[] = []
    // `results` is filled in place, so the report gets whatever was done even when a stop or an
    // error breaks the turn off.
    const ending = await answerAll(uses, cutCalls, results).finally(() =>
      reportTurn(run, turnStartedAt, uses, results, say),
    )
    if (ending) return ending
    // What the model saw is as old as its turn, even when no act has changed it.
    if (screen.current() === run.shown?.observation) screen.outdate()
    // A reply without a tool call leaves nothing to answer, so its text becomes the basis of the
    // ending.
    if (uses.length === 0) return unresolvedEnding(run, say || 'The model stopped without finishing.')
    messages.push({
      role: 'assistant',
      content: content.filter(({ type, text }) => type !== 'text' || trimmedText(text)) as Blocks,
    })
    // Each result is paired with its call by position, which works because the loop gets here only
    // after `answerAll` has gone through all the uses.
    lead = uses.map(({ id, toolset_name }, place) => ({
      type: 'tool_result',
      tool_use_id: id,
      ...presentFields({ toolset_name }),
      ...results[place],
    }))
  }
  return { status: 'stopped', summary: `Stopped after ${turnLimit} turns without finishing the task.` }
}
