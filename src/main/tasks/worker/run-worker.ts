/*
 * Drives one background task as a loop of model turns: it builds a request from the conversation,
 * posts it with retries, appends the reply, runs the tool calls in it and goes round again. The
 * loop ends when the model's answer passes the checks, a question to the user is open, or the
 * budget stops it. The conversation, usage and the awaited command are variables of one closure
 * that the helpers share and replace, and save() writes them into a checkpoint that a later run
 * starts from. Late results and user messages enter between turns, so each request is built from
 * the conversation as it then stands.
 */
import { nowLine } from '../../../shared/asks/now-line.ts'
import type {
  WorkerBlock,
  WorkerTurnRequest,
  WorkerTurnResponse,
} from '../../../shared/backend/protocol/worker-turn.ts'
import { MEMORY_REFERENCE_HEAD } from '../../../shared/tasks/memory-reference.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import { grantHost } from '../../safety/commands/verdict.ts'
import { createApprovals } from '../contract/approvals.ts'
import type { WorkerCheckpoint, WorkerUsage } from '../contract/checkpoint.ts'
import { createExecutor } from './calls/execute-call.ts'
import { createTurnCalls, HEARTBEAT_MS } from './calls/turn-calls.ts'
import { createFinishChecks } from './finish/finish-checks.ts'
import type { BackgroundWorkerOptions, WorkerRunResult } from './options.ts'
import { createRepairs } from './repairs.ts'
import { clipResults } from './turns/clip-results.ts'
import { createInstructions } from './turns/instructions.ts'
import {
  appendUser,
  type Conversation,
  noteOf,
  resumedConversation,
  type ToolUse,
  textOfBlocks,
  toolResult,
  toolUsesOf,
  withoutOrphanServerToolUses,
  withReply,
  withUserBlocks,
} from './turns/messages.ts'
import { withRetries } from './turns/retries.ts'
import { BackgroundTurnError } from './turns/turn-error.ts'
import { allowsCommand, decisionNote } from './user-replies.ts'

/** Leaves the model room for its own words and for the tools' schemas. */
const CONTEXT_CHARS = 500_000
const SHORTEST_CONTEXT_CHARS = 50_000

/**
 * A 400 can have many causes that shortening would not cure, so it counts only when its message
 * speaks of length or context. A 413 counts whatever it says.
 */
const isTooLong = (error: unknown): boolean =>
  error instanceof BackgroundTurnError &&
  (error.status === 413 || (error.status === 400 && /too (?:long|large)|context/i.test(error.message)))

const NO_USAGE: WorkerUsage = { inputTokens: 0, outputTokens: 0, costUsd: 0 }
const CUT_OFF = 'Your reply was cut off at its length limit. Write all of it again, much shorter.'
const CALL_CUT_OFF =
  'Not run: your reply was cut off while you wrote this call. Make it again in smaller pieces.'
const NO_REPORT = 'You ended without a report. Tell the user now what you did and what came of it.'
const ENDED_SILENTLY = 'The task ended without a report.'

const quietly =
  <Args extends unknown[]>(inform: ((...args: Args) => void) | undefined) =>
  (...args: Args): void =>
    void attempt(() => inform?.(...args))

/**
 * Returns a new object, because a run starts with the shared NO_USAGE and adding in place would
 * carry its totals into the next run.
 */
const plus = (a: WorkerUsage, b: WorkerUsage): WorkerUsage => ({
  inputTokens: a.inputTokens + b.inputTokens,
  outputTokens: a.outputTokens + b.outputTokens,
  costUsd: a.costUsd + b.costUsd,
})

/**
 * Runs a task until the model has answered, the user must be asked, or the spending limit is near. Rejects when it was
 * canceled, when a turn failed for good, and when its checkpoint could not be stored.
 */
export async function runBackgroundWorker(given: BackgroundWorkerOptions): Promise<WorkerRunResult> {
  // The wrapped callbacks stand after the spread so that they replace the given ones. The rest of
  // the run can call them whether or not the caller passed them.
  const options: BackgroundWorkerOptions = {
    ...given,
    activity: quietly(given.activity),
    held: quietly(given.held),
    rememberHostGrant: quietly(given.rememberHostGrant),
  }
  const run = createRun(options)
  try {
    // The await matters: without it, finally would call end() while the loop is still running, and
    // later saves would be skipped.
    return await run.toEnd()
  } finally {
    run.end()
  }
}

/**
 * Sets up the state of one run, from the checkpoint if there is one, and returns the loop and its
 * shutdown.
 */
function createRun(options: BackgroundWorkerOptions) {
  const { taskId, goal, signal, checkpoint, connected, tools, question } = options
  const approvals = options.approvals ?? createApprovals()
  const instructions = createInstructions(options.instructions, checkpoint?.instructionDirectories)
  const repairs = createRepairs(options, checkpoint?.repairs)
  const finish = createFinishChecks(goal, options.classifyText, {
    nudged: checkpoint?.finishNudged === true,
    handBack: checkpoint?.finishHandBackNudged === true,
  })

  // Calls that outlivingCalls still holds are handed to createTurnCalls below and go on. The
  // others are passed on as the running calls of the conversation that is resumed. Without
  // outlivingCalls that is all of them.
  const cutOff = checkpoint?.running?.filter(({ id }) => !options.outlivingCalls?.has(id))
  let messages: Conversation = checkpoint
    ? appendUser(resumedConversation({ ...checkpoint, running: cutOff }), nowLine())
    : appendUser([], `${options.opening}\n\n${nowLine()}`)
  // Usage and turns go on from the checkpoint, so the spending limit covers the whole task and not
  // just this run.
  let usage = checkpoint?.usage ?? NO_USAGE
  let turns = checkpoint?.turns ?? 0
  // Not stored in the checkpoint: with 0, a resumed run stops for its budget before its first turn
  // only if the limit is already reached.
  let lastTurnCostUsd = 0
  // The command that waits for the user's decision. hold() sets it, the next replies that drain()
  // takes settle it, and the checkpoint carries it across runs.
  let awaiting = checkpoint?.awaitingCommand
  // Replies that were taken while waiting for running calls, kept until the next takeReplies().
  let heldReplies: string[] = []
  let contextChars = CONTEXT_CHARS
  // Wrapped in an object so that even a thrown undefined counts as a failure.
  let saveFailure: { error: unknown } | undefined
  let isReportMissing = false
  let ended = false

  const execute = createExecutor({
    options,
    approvals,
    beforeChange: instructions.requireCurrentInstructions,
    hold(command) {
      awaiting = command
    },
  })
  const calls = createTurnCalls({
    execute,
    outliving: options.outlivingCalls,
    signal,
    heartbeatMs: options.heartbeatMs ?? HEARTBEAT_MS,
    // Object.hasOwn keeps a name such as "constructor" from finding something inherited instead of
    // a tool. A name that matches no tool counts as one that changes things.
    isReadOnly: ({ name, input }) => {
      const tool = connected?.tool(name) ?? (Object.hasOwn(tools, name) ? tools[name] : undefined)
      return tool?.isReadOnly(input) ?? false
    },
    save: (results) => save(results),
    onLateResult() {
      // Nothing awaits this save, so its error is kept and thrown at the top of the loop in
      // toEnd(), before another turn is paid for.
      save().catch((error) => {
        saveFailure = { error }
      })
    },
  })

  /** `results` are those of the latest turn's calls that are not in the conversation yet. */
  async function save(results: readonly WorkerBlock[] = []): Promise<void> {
    // A result that arrives after the end must not overwrite the checkpoint with this run's state.
    if (ended) return
    const running = calls.running()
    const directories = instructions.directories()
    const repairCounts = repairs.counts()
    // The results go into the stored conversation while the variable messages stays as it is.
    // runCalls() adds the full set once the calls are through, so adding them here as well would
    // double them.
    await options.save?.({
      messages: results.length > 0 ? withUserBlocks(messages, results) : messages,
      usage,
      turns,
      pending: calls.pending(),
      ...(running.length > 0 && { running }),
      ...(awaiting && { awaitingCommand: awaiting }),
      ...(repairCounts && { repairs: repairCounts }),
      ...(directories.length > 0 && { instructionDirectories: directories }),
      ...(finish.state.nudged && { finishNudged: true }),
      ...(finish.state.handBack && { finishHandBackNudged: true }),
    } satisfies WorkerCheckpoint)
  }

  function takeReplies(): string[] {
    // Held replies were taken earlier, so they come first to keep the order in which the user
    // wrote.
    const replies = [...heldReplies, ...(options.takeMessages?.() ?? [])]
    heldReplies = []
    return replies
  }

  /** Adds late results and what the user wrote. Returns whether there was anything. */
  function drain(): boolean {
    const notes = calls.takeNotes()
    const replies = takeReplies()
    if (replies.length > 0) {
      repairs.reset()
      // Any reply settles the command, one way or the other. If it does not allow it, awaiting is
      // cleared all the same, so a later "yes" no longer refers to this command.
      if (awaiting) {
        const allowed = allowsCommand(replies, awaiting)
        if (allowed) {
          approvals.add(awaiting.key)
          const host = grantHost(awaiting.key)
          if (host) options.rememberHostGrant?.(host)
        }
        notes.push(decisionNote(awaiting, allowed))
        awaiting = undefined
        options.held?.()
      }
    }
    return tell(notes, replies)
  }

  /** Returns whether there was anything to tell the model. */
  function tell(notes: readonly string[], replies: readonly string[]): boolean {
    if (notes.length > 0) messages = appendUser(messages, notes.join('\n\n'))
    if (replies.length > 0)
      messages = appendUser(messages, `User follow-up instructions:\n${replies.join('\n\n')}`)
    return notes.length + replies.length > 0
  }

  /** What the user wrote before the question is no answer to it, so it must not allow a command. */
  async function endAsked(): Promise<{ end: 'asked' }> {
    // Uses tell() and not drain(), which would read these replies as the decision on the command.
    if (tell(calls.takeNotes(), takeReplies())) await save()
    return { end: 'asked' }
  }

  async function requestOf(): Promise<WorkerTurnRequest> {
    if (options.authorize) await untilAborted(options.authorize(), signal)
    const reference = options.context && (await untilAborted(options.context(), signal))
    const instructionBundle = await instructions.forTurn()
    // forTurn() is not raced against the signal as the two calls before it are, so a cancellation
    // during it is noticed here.
    signal.throwIfAborted()
    // Clipping is kept in the conversation and so reaches the next checkpoint. What follows
    // changes just the copy that is sent: a memory reference added to messages itself would pile
    // up with each turn.
    messages = clipResults(messages, contextChars)
    const sent = withoutOrphanServerToolUses(messages)
    const crew = options.crewTurn?.()
    return {
      taskId,
      goal,
      messages: [...(reference ? appendUser(sent, `${MEMORY_REFERENCE_HEAD}\n${reference}`) : sent)],
      tools: [...Object.keys(tools), ...(question ? ['ask_user'] : [])],
      ...(instructionBundle && { instructionBundle }),
      ...(options.deadlineAt && { deadlineAt: options.deadlineAt }),
      ...(options.resourceTools && { resourceTools: true }),
      ...connected?.offered(),
      ...(crew && { crew }),
      ...(!crew && options.userBrowser?.() && { browserMode: 'user' }),
    }
  }

  /** How many characters fit depends on the language, so a conversation that is too long is shortened further. */
  async function attemptTurn(): Promise<WorkerTurnResponse> {
    for (;;) {
      try {
        // The await lets the catch below see a failed turn. Each round builds the request anew,
        // which applies the smaller contextChars.
        return await options.turn(await requestOf(), signal)
      } catch (error) {
        // The size is checked before it is cut, so the last try lies below the minimum: 500,000,
        // 300,000, 180,000, 108,000, 64,800, then 38,880 characters, after which the error is
        // thrown. The reduced size stays for later turns.
        if (!isTooLong(error) || contextChars < SHORTEST_CONTEXT_CHARS) throw error
        contextChars *= 0.6
      }
    }
  }

  async function post(): Promise<WorkerTurnResponse> {
    let hasWaited = false
    const response = await withRetries(attemptTurn, {
      signal,
      turn: turns + 1,
      onWait(line) {
        hasWaited = true
        options.activity?.(line)
      },
      // The retry builds its request again through attemptTurn(), so whatever is drained here is
      // already part of it.
      async beforeRetry() {
        drain()
        await save()
      },
      sleep: options.sleep,
    })
    if (hasWaited) options.activity?.('')
    return response
  }

  // Takes the last turn's cost as the estimate for the next. With a limit of 1.00 and 0.90 spent,
  // a last turn of 0.15 gives "near" (1.05) and one of 0.05 lets the run go on (0.95). At 1.00
  // spent it is "paused". Without a limit neither can happen.
  function budgetEnd(): 'paused' | 'near' | undefined {
    const { maxCostUsd = Number.POSITIVE_INFINITY } = options
    if (usage.costUsd >= maxCostUsd) return 'paused'
    return usage.costUsd + lastTurnCostUsd > maxCostUsd ? 'near' : undefined
  }

  /** Runs the calls of a reply. Returns whether the user was asked. */
  async function runCalls(uses: readonly ToolUse[], response: WorkerTurnResponse): Promise<boolean> {
    const note = noteOf(response.content)
    if (note) options.note?.(note)
    // Only the last call can be incomplete.
    const cut = response.stopReason === 'max_tokens' ? uses.at(-1) : undefined
    const { results, asked, observations } = await calls.run(cut ? uses.slice(0, -1) : uses)
    // Shown while the model works on its next turn.
    options.activity?.(note)
    for (const use of uses) instructions.noteFolderOf(use)
    const notes = [...repairs.observe(observations), options.planNudge?.(uses.length)].filter(Boolean)
    // The cut call gets an error as its result, so no call of the reply stays unanswered. Notes
    // follow the results in the same user message.
    messages = withUserBlocks(messages, [
      ...results,
      ...(cut ? [toolResult(cut.id, CALL_CUT_OFF, true)] : []),
      ...notes.map((note) => ({ type: 'text', text: note })),
    ])
    await save()
    return asked
  }

  /** Returns what the model must still do before its answer counts, or null. */
  function nudgeFor(answer: string, { stopReason, success, left }: WorkerTurnResponse): string | null {
    if (stopReason === 'max_tokens') return CUT_OFF
    // Asked once per run. A second empty answer passes here, and if no other check objects,
    // toEnd() reports ENDED_SILENTLY in its place.
    if (!answer.trim() && !isReportMissing) {
      isReportMissing = true
      return NO_REPORT
    }
    // Open points with the connected services come first. The finish checks apply just where the
    // run can ask the user.
    return connected?.nudge() ?? (question ? finish.nudge({ answer, success, left, messages }) : null)
  }

  return {
    async toEnd(): Promise<WorkerRunResult> {
      const result = <End extends object>(end: End) => ({ ...end, usage, turns })
      // Takes in what was written before the start, such as the reply that decides a command held
      // by the previous run.
      drain()
      for (;;) {
        if (saveFailure) throw saveFailure.error
        const kind = budgetEnd()
        if (kind) {
          await save()
          return result({ end: 'budget', kind })
        }
        const response = await post()
        // Counted after post() has returned, so retries within it do not add turns.
        turns++
        usage = plus(usage, response.usage)
        lastTurnCostUsd = response.usage.costUsd
        messages = withReply(messages, response.content)

        const uses = toolUsesOf(messages.at(-1)!)
        if (uses.length > 0) {
          // The calls run first in either case. askedLate() then covers a question that came from
          // a call of an earlier turn.
          if ((await runCalls(uses, response)) || calls.askedLate()) return result(await endAsked())
          drain()
          continue
        }
        if (calls.askedLate()) return result(await endAsked())
        // A worker that has reached its goal needs nothing of what still runs, such as the server that it tested.
        if (!calls.isIdle() && response.success !== 'done') {
          // Taking messages while polling would lose them for drain(), so they are put into
          // heldReplies.
          const hasReplies = () => {
            heldReplies.push(...(options.takeMessages?.() ?? []))
            return heldReplies.length > 0
          }
          // Saved before the wait, which can last as long as the calls do.
          await save()
          await calls.wait(hasReplies, (line) => options.activity?.(line))
          if (calls.askedLate()) return result(await endAsked())
          drain()
          continue
        }
        // What the user wrote during the last turn still belongs to this run.
        if (drain()) continue
        const answer = textOfBlocks(response.content)
        const nudge = nudgeFor(answer, response)
        if (nudge) {
          messages = appendUser(messages, nudge)
          continue
        }
        // Dropped before the save, which reads the pending and running calls.
        calls.drop()
        await save()
        // The model's reply is in the checkpoint now, so a message that came meanwhile continues from it.
        if (drain()) continue
        const text = finish.cleaned(answer, instructions.latest()) || ENDED_SILENTLY
        const { success, left } = response
        const failedCheck = question && finish.failedCheck({ success, left, messages })
        return result({
          end: 'answered',
          answer: connected?.finish(text) ?? text,
          ...(response.spoken && { spoken: response.spoken }),
          ...(success && { success }),
          ...(left && { left }),
          ...(failedCheck && { failedCheck }),
        })
      }
    },
    // Sets the flag before it ends the calls, so a result that this sets off is no longer saved.
    end(): void {
      ended = true
      calls.end()
    },
  }
}
