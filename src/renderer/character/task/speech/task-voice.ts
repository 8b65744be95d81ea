/*
 * Decides whether a line may be said and passes it to the speech output. Both ways of speaking go
 * through one gate, which refuses lines while muted or after a stop, as well as recent repeats,
 * and remembers what it admits. That memory also serves to recognise Jarn's own voice in the
 * microphone, and a separate list of loop lines tells whether an answer has already been spoken.
 */
import { speakable } from '../../../../shared/loop/wording/speakable.ts'
import { toSpokenText } from '../../../../shared/speech/audio-tags.ts'
import { isShortAckPhrase, normalizeSpeechKey } from '../../../../shared/speech/delivery/speech-key.ts'
import { spokenFullAnswer } from '../../../../shared/speech/full-answer.ts'
import type { SpeechTag } from '../../../../shared/speech/speech-tag.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { CurrentTask } from '../current-task.ts'
import type { SpeechOutput } from '../neighbours.ts'

const DUPLICATE_UTTERANCE_WINDOW_MS = 8000
const ECHO_WINDOW_MS = 15_000
const RECENT_LINES = 8
const ECHO_MIN_CHARS = 12
const ECHO_MIN_OVERLAP = 0.8
const PREFIX_MATCH_MIN_CHARS = 20

interface SpokenBeat {
  norm: string
  ack: boolean
  taskId: string
  at: number
}

/** Everything that the controller says goes through here, so that nothing is said twice or after a stop. */
export class TaskVoice {
  muted = false
  voiceStyle: string | undefined
  readonly #task: CurrentTask
  readonly #speech: SpeechOutput
  #recentVoiceBeats: SpokenBeat[] = []
  #recentSpoken: { text: string; at: number }[] = []
  #loopSpokenForAsk = { askId: '', keys: [] as string[] }

  constructor(task: CurrentTask, speech: SpeechOutput) {
    this.#task = task
    this.#speech = speech
  }

  /**
   * The line counts as said once it is admitted, before the speech output gets it.
   */
  voice(line: string, tag?: SpeechTag): void {
    const speech = this.#speech
    const spoken = this.#admit(line, tag?.kind === 'ack')
    if (!spoken) return
    const fullTag = tag ?? (speech.speechContractOn() ? this.defaultSpeechTag() : undefined)
    withoutWaiting(() => speech.speak(spoken.text, this.voiceStyle, fullTag))
  }

  /** Speaks a line that may have been said just before. */
  voiceAgain(line: string, tag: SpeechTag): void {
    // Only the memory of repeats is cleared, so a mute or a stop still holds the line back.
    this.#recentVoiceBeats = []
    this.voice(line, tag)
  }

  /** Speaks through the loop's speaker, which has its own length budgets. */
  voiceLoopLine(line: string, ack = false): void {
    const spoken = this.#admit(line, ack)
    if (!spoken) return
    const { loopAskId, ask } = this.#task
    // Acknowledgements are left out, because they are no part of an answer and would break up the
    // joined text that `loopAlreadySpokeLine` compares. Only the latest ask keeps its lines.
    if (loopAskId && spoken.norm && !spoken.ack) {
      if (this.#loopSpokenForAsk.askId !== loopAskId) this.#loopSpokenForAsk = { askId: loopAskId, keys: [] }
      this.#loopSpokenForAsk.keys.push(spoken.norm)
    }
    withoutWaiting(() => this.#speech.speakLoopLine(spoken.text, { ack, ask: ask || undefined }))
  }

  defaultSpeechTag(): SpeechTag {
    // `getState` is called apart from its task, so it must work without `this`.
    const { interactionMode, timelineTaskId: taskId, getState } = this.#task
    if (interactionMode === 'guide' || this.#speech.taskNarrationEnabled())
      return { route: 'coach-narration', kind: 'narration', taskId }
    if (getState().active)
      return { route: 'task-progress', kind: 'progress', taskState: 'dispatched', taskId }
    return { route: 'local-answer', kind: 'answer' }
  }

  /** The loop speaks an answer in its spoken form, and often as several lines. */
  loopAlreadySpokeLine(askId: string, text: string): boolean {
    const { askId: spokenAskId, keys } = this.#loopSpokenForAsk
    if (spokenAskId !== askId) return false
    // Joins the lines from each starting point to the end: a, b, c give "a b c", "b c" and "c". An
    // answer is thus found even when progress lines came before it.
    const runs = keys.map((_, at) => keys.slice(at).join(' '))
    return [text, speakable(spokenFullAnswer(text))].some((form) => {
      const key = normalizeSpeechKey(toSpokenText(form))
      // A beginning in common is enough only if the spoken text has at least 20 characters.
      // Shorter ones must be equal.
      const isSaid = (said: string) =>
        said === key ||
        (said.length >= PREFIX_MATCH_MIN_CHARS && (said.startsWith(key) || key.startsWith(said)))
      return key !== '' && runs.some(isSaid)
    })
  }

  /** Whether the microphone only picked up what Jarn itself just said. */
  isOwnEcho(ask: string): boolean {
    const heard = normalizeSpeechKey(ask)
    if (heard.length < ECHO_MIN_CHARS) return false
    return this.#recentSpoken.some(({ text, at }) => {
      // One text must contain the other and be nearly as long. Against a spoken line of 25
      // characters, 20 heard ones count as an echo and 19 do not, so a longer ask that merely
      // quotes Jarn gets through.
      const [shorter, longer] = heard.length < text.length ? [heard, text] : [text, heard]
      return (
        Date.now() - at < ECHO_WINDOW_MS &&
        longer.includes(shorter) &&
        shorter.length >= longer.length * ECHO_MIN_OVERLAP
      )
    })
  }

  /** Remembers the line and returns its spoken form, or returns null when it must not be said. */
  #admit(line: string, isAck: boolean): { text: string; norm: string; ack: boolean } | null {
    const text = toSpokenText(line)
    // Returns before anything is remembered, so a line refused while muted can be said right
    // after.
    if (this.#task.stoppedReceipt || this.muted || !text) return null
    const at = Date.now()
    const taskId = this.#task.timelineTaskId
    const norm = normalizeSpeechKey(text)
    const ack = isAck || isShortAckPhrase(text)
    if (norm) {
      const beats = this.#recentVoiceBeats.filter((beat) => at - beat.at <= DUPLICATE_UTTERANCE_WINDOW_MS)
      // Within one task, any two acknowledgements count as repeats, whatever their words. A
      // refused line is not stored, so repeating it does not lengthen the eight seconds.
      if (beats.some((beat) => beat.taskId === taskId && (beat.norm === norm || (beat.ack && ack))))
        return null
      this.#recentVoiceBeats = [...beats, { norm, ack, taskId, at }].slice(-RECENT_LINES)
    }
    // This list outlives `voiceAgain` and has the longer window, since an echo may be heard well
    // after the line began.
    this.#recentSpoken = [...this.#recentSpoken, { text: norm, at }].slice(-RECENT_LINES)
    return { text, norm, ack }
  }
}
