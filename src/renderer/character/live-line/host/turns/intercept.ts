import { latestUserLine } from '../../../../../shared/asks/ask-turns.ts'
import { isThanks } from '../../../../../shared/replies/small-talk.ts'
import { wantsWebSearch } from '../../../ask-kinds/web-search.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import type { AskIntake } from '../../../intake/ask-intake.ts'
import type { PersonalContext } from '../../../personal/personal-context.ts'
import { isClosing } from '../../../spoken-turns/passing-words.ts'
import type { RealtimeSession } from '../../session.ts'
import { excerpt } from '../../state/masked.ts'
import type { LineSlot } from '../line-slot.ts'
import type { HostDeps } from '../parts.ts'
import type { HeardTurns } from './heard-turns.ts'
import { chordWantsAnswer, liveTurnGoesToLoop } from './turn-kinds.ts'

const CHAT_FOLLOW_UP_MS = 60_000
const SEARCH_FOLLOW_UP_MS = 180_000
const POINTING_CAPTION =
  '[pointing] The user circled part of their screen (the blue line in this image marks it) and asked about it. Answer about the circled thing from this image in one or two short sentences. A fuller explanation card is loading in the notch; do not mention it.'

/** What the window knows that bears on a turn. */
export interface TurnSources {
  intake: Pick<AskIntake, 'submitAsk' | 'refuseSecret' | 'isListeningOnly'>
  personal: {
    isPersonalMemoryAsk(ask: string): boolean
    personalContextForAsk(ask: string): Promise<PersonalContext>
    withPersonalContext(header: string, context: PersonalContext): string
  }
  /** The words answer, steer or start a background task. */
  concernsTasks(words: string): boolean
  /** Whether a background task, which asked something before the chat, took the words as its answer. */
  answersEarlierQuestion(words: string): boolean | Promise<boolean>
  tryHandleWinterSnow(words: string): boolean
  /** Resolves to a line about the saved home city, or to null. */
  learnHomeFromTurn(words: string): Promise<string | null>
}

interface InterceptDeps extends TurnSources {
  slot: Pick<LineSlot, 'liveSession'>
  controller: Pick<GuideController, 'task' | 'offers' | 'questions' | 'startExplain'>
  heard: Pick<HeardTurns, 'replyToQuestion' | 'leavesQuestionOpen'>
  writeCard: HostDeps['writeCard']
  pointingMarkPending(): Promise<string | null>
  /** Nothing that the current task says is to be spoken. */
  silenceTask(): void
  /** The voice answers a turn in place of whatever the island shows. */
  clearIsland(ask: string): void
  /** The voice is to answer this ask, unless it fails. */
  noteSpokenChat(ask: string): void
  /** What the voice answers would not be heard. */
  isMuted(): boolean
}

/** Decides, for every ask that the line hears, whether the window takes it or the voice answers it. */
export function createIntercept(deps: InterceptDeps) {
  const { slot, controller, heard, intake, personal } = deps
  let epoch = 0
  let chatUntil = 0
  let searched = { ask: '', at: 0 }

  /** Resolves to whether the window took the ask, or to null when nothing was circled. */
  async function answerAboutMark(ask: string, session: RealtimeSession, isCurrent: () => boolean) {
    const mark = await deps.pointingMarkPending().catch(() => null)
    if (!mark) return null
    const voiceSeesIt = isCurrent() && !deps.isMuted() && (await session.injectImage(mark, POINTING_CAPTION))
    if (!isCurrent()) return true
    void controller.startExplain(ask, { source: 'voice' })
    if (voiceSeesIt) deps.silenceTask()
    return !voiceSeesIt
  }

  /** Saves the home city that a turn names, and tells the voice. */
  async function learnHome(words: string): Promise<void> {
    const session = slot.liveSession()
    const home = await deps.learnHomeFromTurn(words).catch(() => null)
    if (!home || session !== slot.liveSession()) return
    console.log('[jarn-home] home city saved from a spoken turn')
    session?.injectContext(`[memory] ${home}`)
  }

  async function addWhatIsKnown(ask: string, session: RealtimeSession, isCurrent: () => boolean) {
    const [context] = await Promise.all([personal.personalContextForAsk(ask), learnHome(ask)])
    if (!isCurrent()) return
    const { memory, sessionStyle, skills, devTools } = context
    if (!memory && !sessionStyle && skills.length === 0 && !devTools) return
    const header = `[Reference for the current request: ${JSON.stringify(ask)}. Past context is not a new task; answer only what the user just asked.]`
    session.injectContext(personal.withPersonalContext(header, context))
  }

  const recentSearch = () => (Date.now() - searched.at < SEARCH_FOLLOW_UP_MS ? searched.ask : '')

  /** The voice has answered the last turn, a short while ago. */
  const isInChat = () => Date.now() < chatUntil

  const noteChat = () => {
    chatUntil = Date.now() + CHAT_FOLLOW_UP_MS
  }

  return {
    isInChat,
    noteChat,
    learnHome,

    /** The voice has begun a line, or has finished one. A story may take longer than the time for a follow-up. */
    noteVoice(isSpeaking: boolean): void {
      if (!isInChat()) return
      if (isSpeaking) chatUntil = Number.POSITIVE_INFINITY
      else noteChat()
    },

    /** Drops what is still being decided or loaded for an earlier turn. */
    supersede(): void {
      epoch += 1
    },

    endChat(): void {
      chatUntil = 0
    },

    /** Resolves to true when the voice must not answer. */
    async interceptUserAsk(ask: string): Promise<boolean> {
      const session = slot.liveSession()
      const own = ++epoch
      const isCurrent = () => own === epoch && session === slot.liveSession()
      const words = latestUserLine(ask) || ask
      if (!session || intake.refuseSecret(ask, 'voice')) return true
      if (heard.leavesQuestionOpen()) {
        controller.questions.askAgain()
        return true
      }
      const answers = heard.replyToQuestion() !== null
      if (answers && (await deps.writeCard.takeReply(words))) return true
      if (answers && controller.task.getState().question) {
        intake.submitAsk(words, { answering: true })
        return true
      }
      if (deps.concernsTasks(words)) {
        intake.submitAsk(words)
        return true
      }
      if (deps.tryHandleWinterSnow(words)) return true

      const taken = chordWantsAnswer(words) ? await answerAboutMark(ask, session, isCurrent) : null
      if (taken !== null || !isCurrent()) return taken ?? true

      // "Yes" in mid-task answers what the voice has asked, since the intake takes it for no ask.
      const isForVoice = intake.isListeningOnly(words)
      // "Great" may accept the offer on show, which the intake finds out.
      const mayAcceptOffer =
        controller.offers.pending.pending() && isClosing(words, false) && !isThanks(words)
      const isForLoop =
        deps.isMuted() ||
        mayAcceptOffer ||
        personal.isPersonalMemoryAsk(words) ||
        liveTurnGoesToLoop(words, isInChat(), recentSearch())
      if (isForLoop && !isForVoice) {
        if (wantsWebSearch(words)) searched = { ask: words, at: Date.now() }
        console.log(
          `[jarn-realtime] live turn → loop (same route as a hold with no line up): ${excerpt(words, 80)}`,
        )
        intake.submitAsk(words)
        return true
      }
      if ((await deps.answersEarlierQuestion(words)) || !isCurrent()) return true
      if (!controller.task.getState().active) {
        noteChat()
        deps.clearIsland(words)
        deps.noteSpokenChat(words)
      }
      await addWhatIsKnown(ask, session, isCurrent).catch(() => {})
      return !isCurrent()
    },
  }
}
