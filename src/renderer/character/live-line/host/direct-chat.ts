import { isThanks } from '../../../../shared/replies/small-talk.ts'
import { isDirectRealtimeChatAsk } from '../../../../shared/speech/delivery/direct-chat.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import { diagLaneAsk } from '../../diagnostics/ask-diagnostics.ts'
import { NO_ANSWER } from '../../task/island/patches.ts'
import type { RealtimeSession } from '../session.ts'
import { excerpt } from '../state/masked.ts'
import type { LineSlot } from './line-slot.ts'
import type { Answering } from './turns/answering.ts'
import { goesOn } from './turns/turn-kinds.ts'
import type { LineView } from './view/line-view.ts'

/** A connect that takes longer goes on, but the ask does not wait for it. */
export const DIRECT_CHAT_CONNECT_MS = 4000

interface Chat {
  ask: string
  source: 'voice' | 'typed'
  /**
   * "parked" until a line is live, and "asked" until that line has the user's turn. A "spoken" one was never handed
   * over: the line heard it itself.
   */
  stage: 'parked' | 'asked' | 'heard' | 'spoken'
  at: number
  diagnostics: ReturnType<typeof diagLaneAsk>
}

interface DirectChatDeps {
  slot: Pick<LineSlot, 'liveSession'>
  view: Pick<LineView, 'show' | 'hide' | 'send'>
  answering: Answering
  controller: Pick<GuideController, 'task' | 'start'>
  isMuted(): boolean
  /** Only the voice knows what "go on" refers to. */
  isInChat(): boolean
  /** Returns whether a line is up or on its way. */
  attachAmbient(): boolean
  /** Called when an ask is taken, before it is shown. */
  onTaken(ask: string): void
}

/** Lets the voice answer plain chat itself. Whenever it cannot, the ask runs through the controller after all. */
export function createDirectChat(deps: DirectChatDeps) {
  const { slot, view, answering, controller, isMuted } = deps
  let chat: Chat | null = null
  let connectTimer: ReturnType<typeof setTimeout> | undefined
  const guideIsBusy = () => controller.task.getState().active

  const begin = (ask: string, source: Chat['source'], stage: Chat['stage']): Chat => {
    const diagnostics = diagLaneAsk(source, ask, 'chat', 'direct-chat')
    return { ask, source, stage, at: Date.now(), diagnostics }
  }

  function take(outcome: 'done' | 'superseded' = 'superseded'): Chat | null {
    const taken = chat
    taken?.diagnostics?.end(outcome)
    chat = null
    clearTimeout(connectTimer)
    return taken
  }

  function fallBack(): void {
    const left = take()
    if (!left || guideIsBusy()) return
    // Not a warning: those are sent to analytics, and this one quotes the user.
    console.log(
      `[jarn-realtime] direct chat connect failed, falling back to controller (${left.source}): ${excerpt(left.ask, 60)}`,
    )
    if (left.source === 'typed') view.hide()
    void controller.start(left.ask, { source: left.source })
  }

  function dispatch(session: RealtimeSession, own: Chat): void {
    clearTimeout(connectTimer)
    if (session.speaking) session.interrupt({ reason: 'new-direct-ask' })
    own.stage = 'asked'
    view.show()
    answering.beginAnswering()
    const result = session.answerTurn(own.ask)
    if (result === 'heard') own.stage = 'heard'
    if (result) return
    answering.clearAnswering()
    fallBack()
  }

  return {
    fallBack,

    /** Returns true when the ask was taken. */
    tryDirectRealtimeChat(ask: string, source: Chat['source']): boolean {
      const isChat = isDirectRealtimeChatAsk(ask) || (deps.isInChat() && goesOn(ask) && !isThanks(ask))
      if (!isChat || isMuted() || guideIsBusy() || !deps.attachAmbient()) return false
      const session = slot.liveSession()
      console.log(
        `[jarn-realtime] direct chat fast-path (${source}, ${session ? 'live' : 'cold connect'}): ${excerpt(ask, 80)}`,
      )
      take()
      deps.onTaken(ask)
      view.send({ thinking: true, transcript: ask, transcriptBy: 'user', listening: false, review: false })
      chat = begin(ask, source, 'parked')
      if (session) dispatch(session, chat)
      else connectTimer = setTimeout(fallBack, DIRECT_CHAT_CONNECT_MS)
      return true
    },

    flushPendingDirectAsk(session: RealtimeSession): void {
      if (chat?.stage !== 'parked') return
      if (isMuted() || guideIsBusy()) {
        fallBack()
        return
      }
      console.log(`[jarn-realtime] direct chat parked ask -> live session (${Date.now() - chat.at}ms wait)`)
      dispatch(session, chat)
    },

    /** The voice is about to answer a turn that the line heard. */
    noteSpokenChat(ask: string): void {
      take()
      chat = begin(ask, 'voice', 'spoken')
    },

    /** The voice speaks, so a spoken turn is no longer without an answer. */
    noteVoice(): void {
      if (chat?.stage === 'spoken') take('done')
    },

    /** Returns true when the turn is the chat's own ask. */
    noteUserTurn(): boolean {
      if (chat?.stage !== 'asked') return false
      chat.stage = 'heard'
      return true
    },

    noteReply(reply: string): void {
      const answer = reply.trim()
      if (chat?.stage !== 'heard' || !answer) return
      const answerVia = { answer, source: chat.source }
      take('done')
      if (!guideIsBusy()) view.send({ ...NO_ANSWER, answer, answerVia, thinking: false, transcript: '' })
      // A typed ask's card takes the place of the captions.
      if (answerVia.source === 'typed') view.hide()
    },

    /** Drops the ask, because the user or the voice has gone on to something else. */
    cancel(): void {
      const dropped = take()
      if (dropped && dropped.stage !== 'spoken' && !guideIsBusy())
        view.send({ thinking: false, transcript: '' })
    },
  }
}
