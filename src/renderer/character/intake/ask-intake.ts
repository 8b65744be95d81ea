import type { IslandState } from '../../../shared/island/state.ts'
import { plainReply } from '../../../shared/replies/plain-reply.ts'
import { isInterruptWord, isQuietAsk } from '../../../shared/replies/short-lines.ts'
import { isThanks } from '../../../shared/replies/small-talk.ts'
import { isSecretAsk } from '../../../shared/safety/secret-ask.ts'
import { looksEnglish } from '../../../shared/speech/forms/language.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { RecentConversation } from '../../shared/conversation/recent-conversation.ts'
import { interactionAbandon } from '../../shared/trace/interaction-clock.ts'
import type { GuideController } from '../controller/guide-controller.ts'
import { localKeyboardIntent } from '../local-asks/keyboard.ts'
import { mediaTransportIntent } from '../local-asks/media.ts'
import { refuseSecretAsk } from '../local-asks/secret-ask.ts'
import { asksToRepeat, isBackchannel } from '../spoken-turns/bind-bare-reply.ts'
import { asksForNothing, isClosing } from '../spoken-turns/passing-words.ts'
import { transcriptIsAnAsk } from '../spoken-turns/transcript-is-ask.ts'
import { type InputKind, ReplyClaims } from './reply-claims.ts'

export const NOTHING_HEARD_LINE = "Didn't catch that. Try again"
const HIDE_MS = 3000
const STILL_WORKING_LINE = "I'm still on it."
/** "ER" and "HM" in capitals are words. */
const HESITATION_RE = /^(?:(?:[Uu]+m+|[Uu]+h+m*|[Ee]rm?|[Hh]m+)(?! hu[hm]\b)(?:[\s,.…—–]+|$))+/
/** A "yes" after it is an answer. */
const OFFER_RE = phrase`\?(?=\W|$)|\bif you(?:'d| would)? (?:want|like)\b|\bsay the word\b`
const CAPTURE_OVER = {
  listening: false,
  review: false,
  targetApp: null,
  voiceNotice: '',
} satisfies IslandState

export interface LiveLine {
  /** Returns true when the line took the ask as conversation. */
  tryDirectRealtimeChat(ask: string, source: 'voice' | 'typed'): boolean
  /** Cuts speech. The running task goes on without it. */
  silence(): void
  /** The voice speaks, or is about to. */
  isAnswering(): boolean
  /**
   * Cuts speech when the ask is a workspace command, whose picker is silent, or the reply to its question. Returns
   * whether it is.
   */
  silenceForWorkspaceAsk(ask: string): boolean
  /** A typed ask has started; the line may open to speak its answer. */
  noteTypedAsk(): void
}

interface Vocabulary {
  correctTranscript(text: string): string
  fixTypedTypos(text: string): string
  learnVocabFrom(text: string, options: { spoken: boolean; heard?: string }): void
}

/** With a hesitation before them, "Um, stop" and "Uh, yes" would not be taken for a stop and a yes. */
function withoutHesitation(text: string): string {
  const rest = text.replace(HESITATION_RE, '')
  // "Hm, okay" is not the yes that "okay" is.
  if (plainReply(rest) === 'yes' && plainReply(text) !== 'yes') return text
  // "Um" and "er" are words of German and Portuguese.
  return looksEnglish(rest) ? rest : text
}

interface AskIntakeDeps {
  controller: GuideController
  jarn: Pick<Window['jarn'], 'islandShow' | 'islandUpdate' | 'islandHide' | 'platform'>
  liveLine: LiveLine
  vocabulary: Vocabulary
  recent: Pick<RecentConversation, 'recentTurns' | 'spokenOf'>
}

/** Screens every finished input of the window and decides, once, who answers it. */
export class AskIntake {
  readonly claims: ReplyClaims
  readonly #deps: AskIntakeDeps
  readonly #inputListeners = createListeners<[ask: string, source: string]>('new input')
  #hideTimer: ReturnType<typeof setTimeout> | undefined

  /** Calls back for every input that passed the screening, before it is routed. Returns an unsubscribe function. */
  readonly onInput = this.#inputListeners.add

  constructor(deps: AskIntakeDeps) {
    this.#deps = deps
    this.claims = new ReplyClaims(deps.controller)
  }

  /** `own` is what the user typed or accepted, where the text holds more than that. */
  submitTypedAsk(text: string, source = 'typed', own?: string): void {
    const { controller, liveLine, vocabulary } = this.#deps
    if (this.#refuseSecretAsk(text, source)) return
    const ask = vocabulary.fixTypedTypos(text.trim())
    if (!ask) return
    this.#noteInput(ask, source)
    controller.ownWords.note(ask, own)
    const stopsVoice = isInterruptWord(ask) && liveLine.isAnswering() && !controller.task.getState().active
    if (stopsVoice || isQuietAsk(ask)) liveLine.silence()
    if (isQuietAsk(ask)) {
      this.#endWithoutAnswer()
      return
    }
    // "Cancel" may also answer the question that the voice reads out. But "stop that" is meant for the voice then, and not
    // for a background task.
    this.#offer(ask, 'typed', () => (stopsVoice ? this.#endWithoutAnswer() : this.#routeTyped(ask, source)))
  }

  /** For typed words that get no answer: the island has cleared the last one for them, and shows that Jarn thinks. */
  #endWithoutAnswer(): void {
    const { questions, session, task } = this.#deps.controller
    // The page has dropped the last peek, because the user has opened the island since. One that comes up from now on stays.
    this.#show({ thinking: false, sessionPeek: null })
    if (task.getState().active || questions.isUp) return
    session.endGuideSession()
    // The field of the panel that is left looks ready, but the user's app has the keyboard.
    this.#hideIslandLater({ ifEmpty: true })
  }

  #routeTyped(ask: string, source: string): void {
    const { controller, liveLine } = this.#deps
    if (controller.askClaims.offerBesideTask(ask, 'typed') || this.#takeDuringAsk(ask, 'typed')) return
    if (source === 'typed' && liveLine.tryDirectRealtimeChat(ask, 'typed')) return
    if (this.#endsExchange(ask)) {
      this.#endWithoutAnswer()
      return
    }
    const staysSilent = liveLine.silenceForWorkspaceAsk(ask)
    this.#learnVocabFrom(ask, { spoken: false })
    void controller.start(ask, { source })
    if (!staysSilent) liveLine.noteTypedAsk()
  }

  /** A reply that was picked or typed on the island's question. */
  submitReply(text: string): void {
    if (!this.refuseSecret(text, 'typed')) this.#deps.controller.answer(text)
  }

  /** Returns true, and shows the refusal, when the text holds a key. */
  refuseSecret(text: string, source: 'voice' | 'typed'): boolean {
    const { controller } = this.#deps
    // The question would cover the refusal.
    if (controller.questions.isUp && isSecretAsk(text)) controller.stop()
    return this.#refuseSecretAsk(text, source)
  }

  /** Calls off the hiding that follows "Didn't catch that". */
  keepIslandUp(): void {
    clearTimeout(this.#hideTimer)
  }

  /**
   * `heard` is the transcript before the user edited it. `answering` is set when the capture was opened to answer the
   * question on show.
   */
  submitAsk(
    finalText: string,
    { heard, answering = false }: { heard?: string; answering?: boolean } = {},
  ): void {
    const { liveLine, vocabulary } = this.#deps
    if (this.refuseSecret(finalText, 'voice')) return
    this.#learnVocabFrom(finalText.trim(), { spoken: true, heard })
    const ask = vocabulary.correctTranscript(withoutHesitation(finalText.trim()))
    if (!transcriptIsAnAsk(ask)) {
      this.#showNothingHeard()
      return
    }
    this.#noteInput(ask, 'voice')
    this.#deps.controller.ownWords.note(ask)
    liveLine.silenceForWorkspaceAsk(ask)
    this.#show(CAPTURE_OVER)
    if (isQuietAsk(ask)) {
      liveLine.silence()
      this.#show({ transcript: '', thinking: false })
      return
    }
    this.#offer(ask, answering ? 'spoken-answer' : 'spoken', () => this.#routeSpoken(ask))
  }

  #routeSpoken(ask: string): void {
    const { controller, jarn, liveLine } = this.#deps
    // First, because an answer may be shown at once.
    this.#show({ transcript: '', thinking: false })
    if (controller.askClaims.offerBesideTask(ask, 'voice') || this.#takeDuringAsk(ask, 'voice')) return
    if (this.#endsExchange(ask)) {
      controller.session.endGuideSession()
      return
    }
    const isImmediate = mediaTransportIntent(ask) || localKeyboardIntent(ask, jarn.platform)
    this.#show({ transcript: ask, transcriptBy: 'user', thinking: !isImmediate })
    if (!liveLine.tryDirectRealtimeChat(ask, 'voice')) void controller.start(ask, { source: 'voice' })
  }

  /** Whether the words are a listener's "Great", "Thanks" or "Say that again", which want nothing of the running ask. */
  isListeningOnly(ask: string): boolean {
    const { task, questions, coach } = this.#deps.controller
    if (!task.getState().active || questions.isUp || coach.claims(ask) || isInterruptWord(ask)) return false
    const meaning = plainReply(ask)
    if (meaning === 'wait' || isThanks(ask) || asksToRepeat(ask)) return true
    return (meaning === 'yes' || isBackchannel(ask) || asksForNothing(ask)) && !this.jarnAsked()
  }

  dispose(): void {
    clearTimeout(this.#hideTimer)
  }

  #refuseSecretAsk(text: string, source: string): boolean {
    const { controller, jarn } = this.#deps
    if (!refuseSecretAsk(text, source, jarn)) return false
    // The end of an ask that has just been answered would clear the refusal too.
    controller.session.clearFinishTimer()
    if (!controller.task.getState().active) this.#show({ active: false })
    return true
  }

  #repeatLastLine(): string {
    const last = this.#deps.recent.recentTurns().findLast(({ role }) => role === 'jarn')
    return last?.text.replace(/^(?:I said: )?/, 'I said: ') ?? STILL_WORKING_LINE
  }

  /** Whether Jarn's last line asks or offers something. */
  jarnAsked(): boolean {
    const { controller, recent } = this.#deps
    // A background task gets the replies to its own question first.
    const last = recent.recentTurns().findLast(({ route, about }) => !(route === 'question' && about))
    // A question that quotes a saved note is on show, but not recorded.
    const line = last?.role === 'user' ? controller.task.getState().finished?.message : last?.text
    return OFFER_RE.test(line ?? '')
  }

  /** Hands the words to whoever waits for a reply, and routes them when nobody takes them. */
  #offer(ask: string, input: InputKind, route: () => unknown): void {
    const taken = this.claims.offer(ask, input)
    if (typeof taken !== 'boolean') withoutWaiting(async () => (await taken) || route())
    else if (!taken) route()
    // Nothing follows, and the island would go on showing that Jarn thinks.
    else if (plainReply(ask) === 'wait') this.#show({ transcript: '', thinking: false })
  }

  #takeDuringAsk(ask: string, source: 'voice' | 'typed'): boolean {
    const { island, speaker, steering, task } = this.#deps.controller
    if (!task.active) return false
    if (!this.isListeningOnly(ask)) {
      if (source === 'voice') this.#show({ transcript: ask, transcriptBy: 'user' })
      steering.takeWords(ask, source)
    } else if (asksToRepeat(ask)) {
      const line = this.#repeatLastLine()
      island.narrate(line)
      if (source === 'voice') speaker.voice(line)
    }
    return true
  }

  /** Whether the words only close the exchange after an ask. */
  #endsExchange(ask: string): boolean {
    const { task } = this.#deps.controller
    if (task.getState().phase !== 'finished' || !isClosing(ask, this.jarnAsked())) return false
    // "Forget it" takes back the timer or note that was just made.
    return !(isInterruptWord(ask) && this.#deps.recent.spokenOf(ask)?.isNew)
  }

  #noteInput(ask: string, source: string): void {
    // The user has turned to something else, whose answer is to be shown. A stop may come twice.
    if (!isInterruptWord(ask) && !isQuietAsk(ask)) this.#deps.controller.task.stoppedReceipt = null
    clearTimeout(this.#hideTimer)
    this.#inputListeners.emit(ask, source)
  }

  #learnVocabFrom(text: string, options: { spoken: boolean; heard?: string }): void {
    // The text may be the password.
    if (this.#deps.controller.questions.asksForSecret) return
    try {
      this.#deps.vocabulary.learnVocabFrom(text, options)
    } catch (error) {
      console.warn('[jarn-vocab] learning skipped', error)
    }
  }

  #showNothingHeard(): void {
    interactionAbandon('no-speech')
    const line = NOTHING_HEARD_LINE
    this.#show({ ...CAPTURE_OVER, transcript: line, voiceNotice: line, thinking: false })
    this.#hideIslandLater()
  }

  #hideIslandLater(options: { ifEmpty?: true } = {}): void {
    const { controller, jarn } = this.#deps
    clearTimeout(this.#hideTimer)
    this.#hideTimer = setTimeout(() => {
      // Hiding resets the island, which would take a running task or its question off the screen.
      if (controller.task.getState().active) this.#show({ voiceNotice: '' })
      // The user may be typing what was not understood.
      else withoutWaiting(() => jarn.islandHide({ unlessTyping: true, ...options }))
    }, HIDE_MS)
  }

  /** Bypasses the controller's mirror, which is silent after a stop. */
  #show(patch: IslandState): void {
    withoutWaiting(() => this.#deps.jarn.islandUpdate(patch))
  }
}
