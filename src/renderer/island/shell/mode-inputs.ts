/*
 * Flattens the view state and the facts about the answer into the flags that `pickIslandMode`
 * ranks, so that the ranking itself never reads the view state.
 */
import type { AnswerFacts } from '../answer/answer-facts.ts'
import type { IslandModeInputs } from './mode-choice.ts'
import { isVoiceOpened } from './session-peek.ts'
import type { ViewState } from './view-state.ts'

export function modeInputsOf(view: ViewState, facts: AnswerFacts): IslandModeInputs {
  const { mirror } = view
  const { realtime, review } = mirror
  // A review counts as listening too, so it also reaches the checks that look at `listening`
  // alone.
  const listening = Boolean(mirror.listening || review)
  // Sign-in needs an exact `false`: a `signedIn` that is still undefined does not bring it up.
  return {
    signInFirst: view.signedIn === false && view.signInWanted && !view.tourDemo,
    question: Boolean(mirror.question || mirror.writeConfirm),
    permission: mirror.permission,
    realtime,
    sessionPeek: mirror.sessionPeek,
    listening,
    review,
    composingReply: view.composingReply,
    hasAnswer: facts.hasAnswer,
    ordinaryAnswer: facts.ordinaryAnswer,
    answerCardUp: facts.answerCardUp,
    answerVoiceOwned: facts.answerCardUp && (listening || Boolean(realtime?.pttTurnOpen)),
    realtimeActive: isVoiceOpened(realtime),
    realtimeTurnOwns: realtime?.status === 'live' && Boolean(realtime.userPartial),
    busy: Boolean(mirror.active || mirror.thinking),
  }
}
