import { interactionEnd } from '../../../../shared/trace/interaction-clock.ts'
import { transcriptIsAnAsk } from '../../../spoken-turns/transcript-is-ask.ts'
import type { Line } from '../../line.ts'
import { excerpt } from '../../state/masked.ts'
import type { DuplexMetricsTracker } from '../turn-taking/duplex-metrics.ts'
import type { EarlyTurnMerger } from '../turn-taking/early-turn-merger.ts'
import type { PressCutLine } from './cut-line.ts'

type TurnLine = Pick<Line, 'turns' | 'owner' | 'output' | 'input' | 'life'>

interface SettleDeps {
  cutLine: PressCutLine
  merger: EarlyTurnMerger
  metrics: DuplexMetricsTracker
}

/** Offers the ask to the owner. The voice answers what the owner leaves, unless something newer has replaced it. */
async function interceptCommittedUserAsk(line: TurnLine, ask: string, reason: string): Promise<void> {
  const { turns, owner } = line
  const isSameTurn = turns.watch()
  const taken = await owner.interceptUserAsk(ask)
  if (!isSameTurn() || line.life.closed) return
  // An ask that is being carried out must not be joined with the next words and run again.
  if (taken) turns.thinkingAbout = ''
  else if (!line.input.capturing) line.output.requestResponse(reason)
}

/** Decides what follows a committed turn once its words are known. `reason` is why its capture ended. */
export function settleTurn(
  line: TurnLine,
  { cutLine, merger, metrics }: SettleDeps,
  text: string,
  reason: string,
): void {
  if (transcriptIsAnAsk(text)) {
    // During a newer hold, the cut line is that hold's.
    if (!line.input.capturing) cutLine.forget()
    const { text: ask, merged } = merger.mergeWith(text)
    if (merged) {
      metrics.markMergedEarlyTurn()
      line.turns.land(ask)
    }
    void interceptCommittedUserAsk(line, ask, reason)
    return
  }

  console.log(
    `[jarn-latency] ptt-turn NOT ANSWERED (${reason}) — the transcript carried no ask ("${excerpt(text, 40)}"); no response, no speech`,
  )
  line.turns.thinkingAbout = ''
  // The notice, the open interaction and the cut line all belong to a newer hold, when there is one.
  if (line.input.capturing) return
  line.owner.notify('onCaptureEnd', { committed: false, reason: 'no-ask' })
  interactionEnd('no-ask')
  // The press has cancelled the reply to the turn before.
  const { text: unanswered } = merger.mergeWith('')
  if (unanswered) {
    line.turns.thinkingAbout = unanswered
    line.output.requestResponse('the hold carried no ask')
  } else cutLine.respeak('the hold carried no ask')
}
