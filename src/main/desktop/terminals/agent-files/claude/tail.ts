import type { EditStats } from '../../../../../shared/coding/live-work.ts'
import { asObject, type JsonObject, textOr } from '../../../../../shared/util/json.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import type { TrailEvent } from '../trail.ts'
import { claudeEditStats } from './edits.ts'
import { askOf, isInterruption, partsOf, promptOrigin, rowTime } from './rows.ts'
import { type ToolCall, toolCallsOf, toolLine } from './tool-calls.ts'

const MESSAGE_CHARS = 2000

/** What the end of a transcript shows of the session's main conversation. */
export interface TailFacts {
  /** The working folder; empty when no row names it. */
  cwd: string
  /** The user's latest message. */
  ask: string
  lastAssistantText: string
  /** The newest text of the current turn; empty when it has none or was interrupted. */
  turnText: string
  /** Oldest first. */
  toolUses: ToolCall[]
  /** The calls that have a result, or whose turn is over. */
  resolvedToolIds: Set<string>
  /** The calls that began after a permission prompt. Those that change nothing are not noted. */
  startedToolIds: Set<string>
  /** The time of the last activity of a turn; 0 when unknown. */
  lastTurnAt: number
  model: string
  turnEnded: boolean
  /** Background agents work on, and the end of one starts another turn. */
  awaitsAgents: boolean
  /** Who wrote the prompt of the current turn. Undefined when the prompt is not in the rows. */
  turnPrompt?: string
  headless: boolean
  editStats?: EditStats
  trail: TrailEvent[]
}

const proseOf = (row: JsonObject): string =>
  partsOf(row)
    .filter(({ type }) => type === 'text')
    .map(({ text }) => textOr(text, '').trim())
    .filter(Boolean)
    .join('\n')
    .slice(0, MESSAGE_CHARS)

/** A message that was typed while the agent worked, and that it got within its turn. */
function queuedAsk({ type, attachment }: JsonObject): string {
  const { type: kind, prompt } = asObject(attachment) ?? {}
  return type === 'attachment' && kind === 'queued_command' ? oneLine(textOr(prompt, ''), 300) : ''
}

export const isMainRow = ({ type, isSidechain }: JsonObject): boolean =>
  (type === 'user' || type === 'assistant') && isSidechain !== true

export function readTail(rows: readonly JsonObject[]): TailFacts {
  const tail: TailFacts = {
    cwd: textOr(rows.findLast(({ cwd }) => typeof cwd === 'string' && cwd)?.cwd, ''),
    ask: '',
    lastAssistantText: '',
    turnText: '',
    toolUses: [],
    resolvedToolIds: new Set(),
    startedToolIds: new Set(),
    lastTurnAt: 0,
    model: '',
    turnEnded: false,
    awaitsAgents: false,
    headless: rows.some(({ entrypoint }) => textOr(entrypoint, '').startsWith('sdk')),
    editStats: claudeEditStats(rows.filter(isMainRow)),
    trail: [],
  }
  // A call without a result stays in the transcript when its turn was cut short.
  const closeCalls = () => {
    for (const { id } of tail.toolUses) tail.resolvedToolIds.add(id)
  }
  const noteTime = (row: JsonObject) => {
    tail.lastTurnAt = Math.max(tail.lastTurnAt, rowTime(row))
  }

  for (const row of rows) {
    if (row.type === 'system' && row.subtype === 'turn_duration') {
      tail.awaitsAgents = !!row.pendingBackgroundAgentCount
      tail.turnEnded = !tail.awaitsAgents
    }
    if (row.type === 'call-started') tail.startedToolIds.add(textOr(row.toolUseId, ''))
    tail.ask = queuedAsk(row) || tail.ask
    if (!isMainRow(row)) continue

    if (row.type === 'user') {
      const origin = promptOrigin(row)
      const interrupts = isInterruption(row)
      const results = partsOf(row).filter(({ type }) => type === 'tool_result')
      // The output of a local command, such as "/cost", belongs to no turn.
      if (!origin && !interrupts && results.length === 0) continue
      noteTime(row)
      if (origin || interrupts) {
        closeCalls()
        tail.turnText = ''
      }
      if (origin) Object.assign(tail, { turnPrompt: origin, awaitsAgents: false })
      tail.ask = askOf(row) || tail.ask
      for (const { tool_use_id } of results) tail.resolvedToolIds.add(textOr(tool_use_id, ''))
      tail.turnEnded = interrupts
      continue
    }
    noteTime(row)

    const { model, stop_reason } = asObject(row.message) ?? {}
    // The rows of an API error name no real model.
    if (typeof model === 'string' && !model.startsWith('<')) tail.model = model
    tail.turnText = proseOf(row) || tail.turnText
    tail.lastAssistantText = tail.turnText || tail.lastAssistantText
    tail.turnEnded = typeof stop_reason === 'string' && !['tool_use', 'pause_turn'].includes(stop_reason)
    for (const call of toolCallsOf(row)) {
      tail.toolUses.push(call)
      tail.trail.push({ at: rowTime(row), line: toolLine(call), toolUseId: call.id, kind: 'tool' })
    }
  }
  return tail
}
