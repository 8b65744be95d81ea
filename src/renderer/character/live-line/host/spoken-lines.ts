import { isPlayMusicAsk } from '../../../../shared/asks/ask-shapes.ts'
import { shouldSpeakConversationalOpener } from '../../../../shared/speech/delivery/opener.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import type { LineOptions } from '../../speaking/line-options.ts'
import { captionNeedsThePerson } from '../asks/captions.ts'
import type { RealtimeSession } from '../session.ts'
import { excerpt } from '../state/masked.ts'
import type { LineSlot } from './line-slot.ts'

/** An ask gets an opener only when the loop has said nothing for this long. */
export const OPENER_AFTER_MS = 1500
const OPENER_STALE_MS = 3800
const VOICE_PREVIEW_STALE_MS = 10_000
const VOICE_PREVIEW =
  'They just picked this voice for you in settings and want to hear it. Say one short line as yourself so they can judge how you sound. Do not mention settings or the voice itself.'

interface ParkedLine {
  text: string
  options?: LineOptions
  /** A typed ask's first line, which a later line of its task makes stale. */
  opening?: boolean
}

interface SpokenLinesDeps {
  slot: Pick<LineSlot, 'liveSession'>
  controller: Pick<GuideController, 'task' | 'coach' | 'questions'>
  isMuted(): boolean
  /** Returns whether a line is up or on its way. */
  attachAmbient(): boolean
  holdSpokenLine(line: string): void
  /** The page records or transcribes the user itself, so the line does not know to keep quiet. */
  pageListens(): boolean
}

const log = (line: string) => console.log(`[jarn-realtime] ${line}`)

/** Takes the lines that the page speaks to the live line, and parks them while there is none. */
export class SpokenLines {
  readonly #deps: SpokenLinesDeps
  #taskLines: ParkedLine[] = []
  #answer: ParkedLine | null = null
  #opener: { ask: string; at: number } | null = null
  #openerTimer: ReturnType<typeof setTimeout> | undefined
  #typedOpeningArmed = false
  /** When the typed ask was sent whose first line is still to be spoken. */
  #typedAskAt: number | undefined
  #silencedRun = -1
  /** When the user picked a voice that has not been heard yet. */
  #voicePickedAt: number | undefined

  constructor(deps: SpokenLinesDeps) {
    this.#deps = deps
  }

  /** The speech module's speaker while a line is live. */
  readonly speak = (text: string, options?: LineOptions): boolean => {
    const { slot, pageListens, holdSpokenLine } = this.#deps
    if (!this.#admit()) return false
    if (!pageListens()) return slot.liveSession()?.speak(text, options) ?? false
    if (!options?.loopAck) holdSpokenLine(text)
    return false
  }

  /** The speech module's speaker while no line is live. */
  readonly parkSpokenLineForAmbientSession = (text: string, options?: LineOptions): void => {
    const { controller, attachAmbient, holdSpokenLine } = this.#deps
    const { task, coach } = controller
    const { active, finished } = task.getState()
    const taskRuns = active && !coach.narratingWalkthrough() && task.interactionMode !== 'guide'
    // The first sentence of an answer is no opening, although it may be the task's first line.
    const acknowledges = options?.loopLine ? options.loopAck : taskRuns
    const opening = acknowledges && this.#typedOpeningArmed && task.source !== 'voice' && !text.endsWith('?')
    if (!this.#admit()) return

    // The loop speaks an answer as several lines, and its task may have ended by the time that they arrive.
    if (options?.loopLine || opening) {
      if (!attachAmbient()) return
      console.log(
        `[jarn-voice] ${opening ? 'typed task opening' : 'loop line'}, no live session yet: parked for the realtime voice (${text.length} chars)`,
      )
      this.#taskLines.push({ text, options, opening })
    } else if (finished?.ok && isPlayMusicAsk(task.userAsk)) {
      log(`wrap-up left unspoken over an audio result (no session): ${excerpt(text, 60)}`)
    } else if (!taskRuns) {
      if (!attachAmbient()) return
      log(`spoken line parked — attaching ambient session to voice it (${text.length} chars)`)
      this.#answer = { text, options }
    } else if (options?.needsThePerson || captionNeedsThePerson(text)) {
      holdSpokenLine(text)
    } else {
      log(`task caption left unspoken (no session to carry it): ${excerpt(text, 60)}`)
    }
  }

  /** Lets the user hear the voice that they have just picked, on the next line. */
  parkVoicePreview(): void {
    if (!this.#deps.isMuted() && this.#deps.attachAmbient()) this.#voicePickedAt = Date.now()
  }

  /** Drops what an earlier ask left parked, and times the opener of the new one. */
  noteTaskBegan(): void {
    const { task } = this.#deps.controller
    const { runId } = task
    this.drop()
    if (!shouldSpeakConversationalOpener(task.userAsk)) return
    this.#openerTimer = setTimeout(() => {
      if (!task.stale(runId) && task.loopAskId && runId !== this.#silencedRun) this.#sayOpener(task.userAsk)
    }, OPENER_AFTER_MS)
  }

  armTypedOpening(): void {
    this.#typedOpeningArmed = true
    this.#typedAskAt = Date.now()
  }

  /** The voice answers the current task's ask itself. Only the task's questions are spoken. */
  silenceTask(): void {
    this.#silencedRun = this.#deps.controller.task.runId
  }

  flushPendingAnswerLine(session: RealtimeSession): void {
    const lines = this.#taskLines.filter(({ opening }, index, all) => !opening || index === all.length - 1)
    if (lines.length < this.#taskLines.length)
      log("parked ack dropped — the task's next line is already here")
    const answer = this.#answer
    if (answer) lines.push(answer)
    const opener = this.#opener
    this.#clearParked()
    for (const line of lines) {
      const size = `(${line.text.length} chars)`
      if (this.#typedAskAt)
        console.log(
          `[jarn-latency] typed ack → realtime voice ${Date.now() - this.#typedAskAt}ms after submit ${size}`,
        )
      this.#typedAskAt = undefined
      log(`${line === answer ? 'answer lead → freshly-live' : 'parked line → live'} session ${size}`)
      this.speak(line.text, line.options)
    }
    this.#flushPendingVoicePreview(session)
    const ageMs = Date.now() - (opener?.at ?? 0)
    if (!opener || ageMs > OPENER_STALE_MS || session.capturing || this.#deps.pageListens()) return
    log(`parked opener -> live session (${ageMs}ms old)`)
    session.narrate('opener', opener.ask)
  }

  drop(): void {
    clearTimeout(this.#openerTimer)
    this.#voicePickedAt = undefined
    this.#typedOpeningArmed = false
    this.#typedAskAt = undefined
    this.#clearParked()
  }

  #flushPendingVoicePreview(session: RealtimeSession): void {
    const pickedAt = this.#voicePickedAt
    this.#voicePickedAt = undefined
    if (pickedAt === undefined) return
    if (Date.now() - pickedAt > VOICE_PREVIEW_STALE_MS) {
      log('voice preview dropped — the connect outlived the moment')
      return
    }
    log('voice preview → speaking in the newly picked voice')
    session.narrate('greeting', VOICE_PREVIEW)
  }

  #clearParked(): void {
    this.#taskLines = []
    this.#answer = null
    this.#opener = null
  }

  /** Any line of a task takes the place of its opener. Returns false when the line is not to be spoken. */
  #admit(): boolean {
    const { task, questions } = this.#deps.controller
    clearTimeout(this.#openerTimer)
    this.#opener = null
    this.#typedOpeningArmed = false
    return task.runId !== this.#silencedRun || questions.isUp
  }

  #sayOpener(ask: string): void {
    const { slot, isMuted, pageListens, attachAmbient } = this.#deps
    if (isMuted() || pageListens() || !attachAmbient()) return
    const session = slot.liveSession()
    if (!session) this.#opener = { ask, at: Date.now() }
    else if (!session.capturing && !session.speaking) session.narrate('opener', ask)
  }
}
