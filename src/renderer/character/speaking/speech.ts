import { PAGE_KEYS } from '../../../shared/kept/page-keys.ts'
import { stripAudioTags, toSpokenText } from '../../../shared/speech/audio-tags.ts'
import { shouldDeliverConversationally } from '../../../shared/speech/delivery/conversational.ts'
import { stripInjectedContext } from '../../../shared/speech/delivery/injected-context.ts'
import { spokenFullAnswer } from '../../../shared/speech/full-answer.ts'
import { sentencesOf } from '../../../shared/speech/sentences.ts'
import type { SpeechTag } from '../../../shared/speech/speech-tag.ts'
import { spokenBudget } from '../../../shared/speech/spoken-budget.ts'
import type { RecentConversation } from '../../shared/conversation/recent-conversation.ts'
import type { SpeechOutput } from '../task/neighbours.ts'
import { type LineOptions, spokenLineOptions } from './line-options.ts'
import { logExcerpt } from './log-excerpt.ts'
import { MutedOutput, type MutedOutputDeps } from './muted-output.ts'
import { type DeferredSpeaker, type LiveSpeaker, Speakers } from './speakers.ts'
import { SpeechContract } from './speech-contract.ts'
import { SpokenBeats } from './spoken-beats.ts'

export const VOICE_DEDUPE_WINDOW_MS = 8000
/** "1" mutes Jarn's voice. */
export const SPEECH_MUTED_KEY = PAGE_KEYS.speechMuted.at
/** "0" switches the speech contract off. */
export const SPEECH_CONTRACT_KEY = PAGE_KEYS.speechContract.at

/** The part of the live line's session that tells and stops what is audible. */
interface SpeechProbe {
  readonly speaking: boolean
  interrupt(options: { reason: string }): void
  retireVoiceGoal(): void
}

interface SpeechDeps extends MutedOutputDeps {
  recent: Pick<RecentConversation, 'recordJarnTurn'>
  storage: Pick<Storage, 'getItem'>
}

interface LoopLineOptions {
  ack?: boolean
  ask?: string
  readInFull?: boolean
}

function withinLoopBudget(line: string, ack: boolean): string {
  if (ack) return spokenBudget(line, 'ack')
  // An answer may end with a question, whose budget would leave only that question.
  const onlyAsks = sentencesOf(line).every((sentence) => sentence.endsWith('?'))
  return onlyAsks ? spokenBudget(line, 'question') : spokenFullAnswer(line)
}

/**
 * Every line that the character page speaks goes through here: it is shaped, recorded as a turn, checked for being
 * a repeat, and handed to the live line.
 */
export class Speech implements SpeechOutput {
  readonly contract: SpeechContract
  readonly #deps: SpeechDeps
  readonly #speakers = new Speakers()
  readonly #output: MutedOutput
  readonly #beats = new SpokenBeats(VOICE_DEDUPE_WINDOW_MS, () => this.#askStartedAt)
  #probe: SpeechProbe | null = null
  #askStartedAt = 0
  #taskNarration = false
  /** Raised by a stop, which also drops the lines that still wait for the output's state. */
  #epoch = 0

  constructor(deps: SpeechDeps) {
    this.#deps = deps
    this.#output = new MutedOutput(deps)
    this.contract = new SpeechContract(this.speechContractOn)
  }

  readonly isMuted = (): boolean => this.#deps.storage.getItem(SPEECH_MUTED_KEY) === '1'
  readonly speechContractOn = (): boolean => this.#deps.storage.getItem(SPEECH_CONTRACT_KEY) !== '0'
  readonly taskNarrationEnabled = (): boolean => this.#taskNarration
  /** Returns 0 before the page's first ask. */
  readonly lastAskStartedAt = (): number => this.#askStartedAt
  readonly voiceSpeaking = (): boolean => this.#probe?.speaking ?? false

  /** Resolves to whether the computer is muted. */
  outputIsSilent(): Promise<boolean> {
    return this.#output.outputIsSilent()
  }

  noteAskStarted(): void {
    this.#askStartedAt = Date.now()
  }

  setTaskNarration(on: boolean): void {
    this.#taskNarration = on
  }

  registerRealtimeSpeaker(speaker: LiveSpeaker | null): void {
    this.#speakers.live = speaker
  }

  setDeferredSpeaker(speaker: DeferredSpeaker | null): void {
    this.#speakers.deferred = speaker
  }

  registerSpeechProbe(probe: SpeechProbe | null): void {
    this.#probe = probe
  }

  /** Resolves to whether the live line took the line. */
  speak(text: string, _voiceStyle?: string, tag?: SpeechTag): Promise<boolean> {
    const line = this.contract.applySpeechContract(toSpokenText(text), tag) ?? ''
    // Before the first ask, a repeated line is a new notice.
    const check = { ack: tag?.kind === 'ack', exact: this.#askStartedAt > 0 }
    return this.#say(line, 'speech', check, spokenLineOptions(tag))
  }

  /** A loop line is shaped by its word budget, not by the contract. */
  speakLoopLine(text: string, { ack = false, ask, readInFull }: LoopLineOptions = {}): Promise<boolean> {
    const line = withinLoopBudget(toSpokenText(text), ack)
    const options = {
      loopLine: true,
      ...(ack && { loopAck: true }),
      ...(shouldDeliverConversationally(line, { ack, readInFull }) && { conversational: true }),
      ...(readInFull && { readInFull }),
      ...(ask && { ask }),
    }
    return this.#say(line, 'loop speech', { ack, exact: true }, options)
  }

  /** Speaks the last line once more after a dropped connection cut it. Returns whether it did. */
  respeakLostLine(line: string): boolean {
    const respoken = this.#speakers.respeakLostLine(line, this.#askStartedAt)
    if (respoken) this.#beats.clear()
    return respoken
  }

  stopVoice(): void {
    this.#epoch += 1
    this.#speakers.forgetLastLine()
    this.#probe?.interrupt({ reason: 'stop-voice' })
  }

  retireVoiceGoalOnStop(): void {
    this.#probe?.retireVoiceGoal()
  }

  resetForAccount(): void {
    this.#beats.clear()
    this.contract.reset()
  }

  async #say(
    line: string,
    what: string,
    check: { ack: boolean; exact: boolean },
    options?: LineOptions,
  ): Promise<boolean> {
    if (!line) return false
    this.#deps.recent.recordJarnTurn(stripInjectedContext(stripAudioTags(line)), 'voice')
    if (this.isMuted()) return false

    const epoch = this.#epoch
    const isSilent = await this.#output.outputIsSilent()
    if (epoch !== this.#epoch) return false
    // Checked after the wait, so that two equal lines that waited together are spoken once.
    if (this.#beats.isDuplicate(line, check.ack, { exact: check.exact })) {
      console.log(`[jarn-voice] duplicate ${what} suppressed: "${logExcerpt(line)}"`)
      return false
    }
    if (isSilent) return this.#output.shownNotSpoken()

    console.log(`[jarn-voice] speaking: "${logExcerpt(line)}"`)
    const handOver = this.#speakers.realtimeSpeakLine(line, options)
    if (handOver !== 'refused') this.#beats.record(line, check.ack)
    return handOver === 'taken'
  }
}
