import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { IslandPeek } from '../../../shared/island/records.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { guideActive, type IslandModel, visibleWindow } from './model.ts'

/** The same reason may not summon the island again within this time. */
export const ATTENTION_REPEAT_MS = 120_000
/** The least time between two summons of any reasons. */
export const ATTENTION_MIN_GAP_MS = 8000

interface AttentionDeps {
  showIsland(options: { reason: string }): boolean
  enterRestingMode(): void
  updateIsland(patch: IslandState): void
  sealed(): boolean
}

const FINDINGS = ['answerSections', 'answerLinks', 'answerCards', 'answerEmbeds', 'answerFiles'] as const

function answerOnShow({ view: { mode }, content }: IslandModel): Pick<IslandPeek, 'showsAnswer'> {
  const { answer, backgroundResult, taskReceipt } = content
  if (!answer || (mode !== 'answer' && mode !== 'realtime')) return {}
  // An answer that also reports changes begins with its own text, or brings what it found.
  const isReceipt =
    taskReceipt && answer.startsWith(taskReceipt.text) && !FINDINGS.some((key) => content[key]?.length)
  return { showsAnswer: { taskId: backgroundResult?.id, ...(isReceipt && { receiptOf: taskReceipt.askId }) } }
}

const keyOf = (reason: string) => reason.trim().toLowerCase()

/** Brings the island forward when something needs the user, with cool-downs against repeated summons. */
export function createAttention(model: IslandModel, deps: AttentionDeps) {
  const { island } = IPC_DOMAIN
  const summonedAt = new Map<string, number>()
  let lastSummonAt = Number.NEGATIVE_INFINITY
  let loggedKey: string | null = null
  let deferred: { key: string; timer: NodeJS.Timeout } | null = null

  function attentionSummonVerdict(reason: string, now: number): 'ok' | 'same' | 'gap' {
    const key = keyOf(reason)
    const same = now - (summonedAt.get(key) ?? Number.NEGATIVE_INFINITY) < ATTENTION_REPEAT_MS
    if (!same && now - lastSummonAt >= ATTENTION_MIN_GAP_MS) return 'ok'
    if (key !== loggedKey) {
      const why = same ? 'held (same line recently)' : 'deferred (another peek just now)'
      console.log(`[jarn-island] session peek ${why}: ${reason}`)
    }
    loggedKey = key
    return same ? 'same' : 'gap'
  }

  function dropDeferred(): void {
    clearTimeout(deferred?.timer)
    deferred = null
  }

  function noteAttentionSummon(reason: string, now: number): void {
    loggedKey = null
    for (const [key, at] of summonedAt) if (now - at >= ATTENTION_REPEAT_MS) summonedAt.delete(key)
    summonedAt.set(keyOf(reason), now)
    lastSummonAt = now
    if (deferred?.key === keyOf(reason)) dropDeferred()
  }

  /** Only the newest deferred summon is replayed. */
  function deferAttentionSummon(reason: string, now: number, replay: (now: number) => void): void {
    dropDeferred()
    const replayAt = lastSummonAt + ATTENTION_MIN_GAP_MS
    const timer = setTimeout(() => {
      deferred = null
      replay(replayAt)
    }, replayAt - now).unref()
    deferred = { key: keyOf(reason), timer }
  }

  function mayProceed(reason: string, now: number, replay: (now: number) => void): boolean {
    const verdict = attentionSummonVerdict(reason, now)
    if (verdict === 'gap') deferAttentionSummon(reason, now, replay)
    return verdict === 'ok'
  }

  /** Returns true when it opened the island. */
  function summonIslandForAttention(reason: string, now = Date.now(), sessionIds: string[] = []): boolean {
    if (guideActive(model)) return false
    if (visibleWindow(model)) {
      emitDomainEvent(model.window, island, 'island:attention', sessionIds)
      return false
    }
    if (!mayProceed(reason, now, (at) => summonIslandForAttention(reason, at, sessionIds))) return false
    const sealed = deps.sealed()
    const shown = deps.showIsland({ reason: `attention: ${reason}` })
    if (shown || sealed) noteAttentionSummon(reason, now)
    if (!shown) return false
    deps.enterRestingMode()
    emitDomainEvent(model.window, island, 'island:attention', sessionIds)
    emitDomainEvent(model.window, island, 'island:expand')
    console.log(`[jarn-island] summoned for attention: ${reason}`)
    return true
  }

  /**
   * Shows one line on the closed notch. An open island gets no line, and an empty line only tells what is on show. `reason`
   * tells two events apart that have the same line.
   */
  function peekIslandForAttention(line: string, reason = line, now = Date.now()): IslandPeek {
    const { phase, expanded } = model.phase
    if (guideActive(model) || visibleWindow(model))
      return { closed: false, showsPage: phase === 'panel' && expanded, ...answerOnShow(model) }
    if (!line) return { closed: true }
    const allowed =
      !deps.sealed() && mayProceed(reason, now, (at) => peekIslandForAttention(line, reason, at))
    if (!allowed || !model.pageListening) return { closed: true }
    deps.updateIsland({ sessionPeek: line })
    if (deps.showIsland({ reason: `attention: ${line}` })) {
      noteAttentionSummon(reason, now)
      console.log(`[jarn-island] session peek: ${line}`)
    } else {
      deps.updateIsland({ sessionPeek: null })
    }
    return { closed: true }
  }

  return { summonIslandForAttention, peekIslandForAttention }
}
