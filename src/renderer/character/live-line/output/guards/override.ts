import type { Line } from '../../line.ts'
import type { OverrideKind } from '../../parts/output.ts'
import { excerpt, masked } from '../../state/masked.ts'
import { isStallReply, type ReplyKind, replyKindOf } from './reply-kind.ts'

const DENIAL_REASON = 'denial override (the reply denied hands the task loop has)'
const INTERRUPT_REASONS: Record<OverrideKind, string> = {
  denial: DENIAL_REASON,
  'read-aloud': DENIAL_REASON,
  stall: 'stall override (an action ask answered by words that did nothing)',
  transcript: 'matched editing transcript handed to task engine',
  'show-me': '"show me" after a how-to handed to task engine',
  'do-insist': 'the user insisted the previous ask be done; handed to task engine',
}
const FROM_USER_WORDS: OverrideKind[] = ['transcript', 'show-me', 'do-insist']

interface ActionAsk {
  ask: string
  seq: number
  deliverable: boolean
}

interface JudgedReply {
  text: string
  seq: number
  kind: ReplyKind
}

const failsAsk = ({ text, kind }: JudgedReply, { ask, deliverable }: ActionAsk) =>
  kind === 'denial' || deliverable || (kind === 'stall' && isStallReply(text, ask))

type OverrideLine = Pick<Line, 'life' | 'owner' | 'channel' | 'asks' | 'slot' | 'interrupt'>

/**
 * Starts the task itself when the voice model answers an action ask with words alone. A turn's transcript and its
 * reply may arrive in either order, so whichever comes second decides.
 */
export class ReplyOverride {
  readonly #line: OverrideLine
  #ask: ActionAsk | null = null
  #reply: JudgedReply | null = null

  constructor(line: OverrideLine) {
    this.#line = line
  }

  arm(ask: ActionAsk | null): void {
    this.#ask = ask
    const reply = this.#reply
    if (ask && reply?.seq === ask.seq && failsAsk(reply, ask)) this.fire(ask.ask, reply.text, reply.kind)
  }

  dropReply(): void {
    this.#reply = null
  }

  /** Returns true when the reply was overridden. */
  noteReplyDone(text: string, seq: number, toolCalled: boolean): boolean {
    const ask = this.#ask?.seq === seq ? this.#ask : null
    const kind = toolCalled ? null : replyKindOf(text, ask?.ask)
    const reply = kind && { text, seq, kind }
    if (ask || toolCalled) this.#ask = null
    this.#reply = ask ? null : reply
    return ask !== null && reply !== null && failsAsk(reply, ask) && this.fire(ask.ask, text, reply.kind)
  }

  fire(ask: string, reply: string, kind: OverrideKind): boolean {
    const line = this.#line
    this.#ask = null
    this.#reply = null
    if (line.life.closed || !line.owner.runsTools || !line.channel.isOpen) return false
    const hard = FROM_USER_WORDS.includes(kind)
    if (!line.asks.userSpokeSinceLastTask) return skip('a task already started for this turn')
    if (!hard && line.slot.actionTaken) return skip('an action already ran this response')

    line.slot.actionTaken = true
    line.asks.userSpokeSinceLastTask = false
    line.interrupt({ reason: INTERRUPT_REASONS[kind], hard })
    console.log(
      `[jarn-realtime] ${kind} override → start_task "${masked(ask)}" (reply was: "${excerpt(reply, 80)}")`,
    )
    line.asks.startOverrideTask(ask)
    return true
  }
}

function skip(why: string): false {
  console.log(`[jarn-realtime] denial override skipped — ${why}`)
  return false
}
