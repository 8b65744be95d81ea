/*
 * Takes asks as text, screens them like spoken turns and requests the voice's reply. Words that
 * match the last turn are not sent again: only the reply is requested. In both functions the
 * refusals come before the line is reopened, so a declined ask leaves it as it was.
 */
import {
  splitInjectedContext,
  stripInjectedContext,
} from '../../../../shared/speech/delivery/injected-context.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { textItemEvent } from '../../../../shared/voice/realtime/client-events.ts'
import type { Line } from '../line.ts'
import type { AsksServices, LineAsks } from '../parts/asks.ts'
import type { TaskState } from './task-state.ts'
import type { TurnScreen } from './turn-screen.ts'

const ANSWER_TURN_HELD_MS = 30_000

interface TypedTurnsDeps extends Pick<AsksServices, 'refuseSecret'> {
  screen: TurnScreen
  task: TaskState
}

const comparable = (text: string) => oneLine(text).toLowerCase()

/** Puts asks that the owner has as text on the line. */
export function createTypedTurns(
  line: Pick<Line, 'channel' | 'turns' | 'record' | 'closing' | 'context' | 'output' | 'life'>,
  { screen, task, refuseSecret }: TypedTurnsDeps,
): Pick<LineAsks, 'askText' | 'answerTurn'> {
  const { channel, turns, record } = line

  function askText(text: string): boolean {
    if (line.closing.handleConversationClosing(text)) return true
    const { spoken, context } = splitInjectedContext(text)
    // False tells the caller that the ask was not taken, while true covers turns that end without
    // a reply.
    if (!spoken || !channel.isOpen || task.active) return false
    if (refuseSecret(spoken)) return true
    line.closing.reopen()

    const seq = turns.commit()
    // Landing must precede screening, which works on the newest turn and its goal.
    screen.land(spoken, seq)
    line.output.dropDenial()
    if (screen.screen(spoken, seq) === 'handled') return true

    if (context) line.context.injectContext(context)
    if (!channel.send(textItemEvent('user', spoken))) return false
    // Recorded only after the send has succeeded, so a lost event leaves no turn in the record.
    record.pushTurn({ role: 'user', text: spoken, at: Date.now() })
    line.output.requestResponse('text-ask')
    return true
  }

  function answerTurn(text: string): 'asked' | 'heard' | null {
    const ask = comparable(stripInjectedContext(text))
    const { last } = turns
    // An empty ask never matches, and neither does the same question repeated 30 seconds or more
    // after the turn.
    const isHeld = ask && last && Date.now() - last.at < ANSWER_TURN_HELD_MS && comparable(last.text) === ask
    if (!isHeld) return askText(text) ? 'asked' : null
    // The words are on the line already, so there is no fallback to sending them as a new ask.
    if (!channel.isOpen || task.active || line.life.closed) return null
    line.closing.reopen()
    line.output.requestResponse('loop-chat')
    return 'heard'
  }

  return { askText, answerTurn }
}
