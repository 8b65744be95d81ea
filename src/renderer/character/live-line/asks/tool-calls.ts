import { latestLineOf } from '../../../../shared/asks/envelope.ts'
import type { Line } from '../line.ts'
import type { AsksServices, LineAsks } from '../parts/asks.ts'
import { excerpt } from '../state/masked.ts'
import type { AskHistory } from './ask-history.ts'
import { authoritativeTaskArgs, NOOP_ARG, type TaskArgs } from './task-args/authority.ts'
import type { TaskState } from './task-state.ts'
import type { TurnWaiters } from './turn-waiters.ts'

const TRANSCRIPT_WAIT_MS = 2000
const CONVERSATION_TURNS = 12
const MODEL_TASK_ARGS = ['ask', 'task', 'app', 'url', 'confirm'] as const

/** "done" is an ask that the page carried out at once. */
const STARTED_RE = /^(?:started|done)\b/
/** A bare "noted" means that no task ran and none was started. */
const STEERED_RE = /^(?:noted,|no task was running)/
/** After these results the task speaks for itself, or nothing is to be said. */
const NEEDS_NO_REPLY_RE =
  /^(?:started|done|noop|refused|declined|stopped|passed along|lesson rendering|no task was running)\b/
const TURN_SPENT = 'noop: the user has asked for nothing new; start nothing'

interface ToolCallsDeps extends Pick<AsksServices, 'recent'> {
  history: AskHistory
  task: TaskState
  waiters: TurnWaiters
}

/** Only the line may say what the user said, or that a call is an acknowledgement. */
const taskArgsOf = (args: Record<string, unknown>): TaskArgs =>
  Object.fromEntries(
    MODEL_TASK_ARGS.flatMap((name) => (args[name] == null ? [] : [[name, String(args[name])]])),
  )

/** Passes the voice model's function calls to the owner, with the user's own words in place of the model's. */
export function createToolCalls(
  line: Pick<Line, 'owner' | 'turns' | 'goal' | 'record' | 'context' | 'output' | 'life'>,
  { recent, history, task, waiters }: ToolCallsDeps,
): Pick<LineAsks, 'runToolCall' | 'startOverrideTask'> {
  const { owner, turns, goal, record } = line
  let repliedSeq = -1

  function decideArgs(args: TaskArgs, seq: number): TaskArgs {
    const knownApps = line.context.screenApps
    const spoken = record.turns.slice(-CONVERSATION_TURNS).map(({ text }) => text)
    return authoritativeTaskArgs(args, turns.last, turns.commitSeq, seq, goal.context(seq), {
      resolution: goal.resolution(seq, Date.now(), { knownApps }),
      priorAsk: recent.priorUserAsk(turns.last?.text ?? ''),
      knownApps,
      conversation: [recent.priorConversation(), ...spoken].join('\n'),
    })
  }

  async function startTask(args: TaskArgs, seq: number): Promise<string> {
    const ask = latestLineOf(args.ask ?? '')
    task.spendTurn(seq)
    const output = await owner.callTool({ name: 'start_task', args })
    if (STARTED_RE.test(output)) {
      record.linkStartedAsk(ask)
      history.noteDispatched(ask)
      goal.consume(seq)
      if (output.startsWith('done')) goal.noteTaskEnded()
    } else {
      task.restoreTurn(seq)
      if (ask) history.noteNotStarted(ask)
    }
    return output
  }

  async function startModelTask(modelArgs: Record<string, unknown>, seq: number): Promise<string> {
    if (!task.mayStartFrom(seq)) return TURN_SPENT
    const args = decideArgs(taskArgsOf(modelArgs), seq)
    if (args[NOOP_ARG]) return `noop: ${args[NOOP_ARG]}`
    const output = await startTask(args, seq)
    if (output.startsWith('started') && !line.life.closed)
      line.output.acknowledgeStart(latestLineOf(args.ask ?? ''))
    return output
  }

  async function explain({ ask }: Record<string, unknown>, seq: number): Promise<string> {
    if (!task.mayStartFrom(seq)) return TURN_SPENT
    const said = turns.last?.commitSeq === seq ? turns.last.text : undefined
    task.spendTurn(seq)
    const output = await owner.callTool({ name: 'deep_explain', args: { ask, ...(said && { said }) } })
    if (output.startsWith('failed')) task.restoreTurn(seq)
    return output
  }

  /** Without a running task the owner starts one from the text, so the rules of a start apply. */
  async function nudge({ text }: Record<string, unknown>, seq: number): Promise<string> {
    if (!task.mayStartFrom(seq)) return TURN_SPENT
    const modelArgs = taskArgsOf({ ask: text })
    const args = task.active ? modelArgs : decideArgs(modelArgs, seq)
    if (args[NOOP_ARG]) return `noop: ${args[NOOP_ARG]}`
    task.spendTurn(seq)
    const output = await owner.callTool({ name: 'nudge_task', args: { text: args.said ?? args.ask } })
    if (!STEERED_RE.test(output)) task.restoreTurn(seq)
    return output
  }

  async function run(name: string, args: Record<string, unknown>, seq: number): Promise<string> {
    // A stop must not wait. The other tools depend on what the user said.
    if (name !== 'stop_task') {
      const itemId = turns.lastCommitItemId
      await waiters.waitForUserTurn(seq, TRANSCRIPT_WAIT_MS)
      if (turns.wasInterrupted(itemId)) return 'noop: the user has stopped this turn'
    }
    if (line.life.closed) return 'noop: the conversation has ended'
    if (name === 'start_task') return startModelTask(args, seq)
    if (name === 'nudge_task') return nudge(args, seq)
    return name === 'deep_explain' ? explain(args, seq) : owner.callTool({ name, args })
  }

  return {
    async runToolCall(name, args, turnSeq) {
      const output = await run(name, args, turnSeq)
      console.log(`[jarn-realtime] tool ${excerpt(name, 40)} → ${excerpt(output, 100)}`)
      // One reply for each turn, or a model that repeats a failing call would never stop.
      const reply = !NEEDS_NO_REPLY_RE.test(output) && repliedSeq !== turnSeq
      if (reply) repliedSeq = turnSeq
      return { output, reply }
    },

    startOverrideTask(ask) {
      void startTask({ ask }, turns.commitSeq)
    },
  }
}
