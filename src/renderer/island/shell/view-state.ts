import type { IslandSafeArea } from '../../../shared/island/sizes.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { answerFacts } from '../answer/answer-facts.ts'
import { LIVE_TAB, TOUR_REVEALS_TAB } from '../panel/tabs.ts'

export type Presence = 'hidden' | 'entering' | 'shown' | 'leaving'

/** The page's copy of the island's state, and what the page itself adds to it. */
export interface ViewState {
  mirror: IslandState
  safeArea: IslandSafeArea
  presence: Presence
  /** The current leave keeps the view for the next show. */
  preserveView: boolean
  /** Null until it is known. */
  signedIn: boolean | null
  /** The sign-in form is open, if the user turns out to be signed out. */
  signInWanted: boolean
  /** The island was summoned with its tabs, which stay until it is at rest again. */
  expanded: boolean
  tab: string | null
  /** The item that the live tab shows in detail. */
  liveOpenId: string | undefined
  /** The control that the product tour points at. */
  tour: string | null
  tourDemo: boolean
  /** Counts the shows and summonses, after each of which the main process needs the mode again. */
  shows: number
  composingReply: boolean
  /** What happened during an exit, in which the view stays as it is. */
  missed: ViewEvent[]
  /** The user has summoned the island or used it by a key or a press, and has not turned to another app since. */
  inUse: boolean
  /** The user has summoned the island during a task, which they may have a word on. */
  typing: boolean
  /** Counts the requests to put the keyboard into the ask field. */
  focusRequests: number
  summonses: number
  /** Counts the summonses that found the island on screen already. */
  taps: number
  /** Count the questions and answers received, so that a repeated text still gets a fresh card. */
  questionCount: number
  answerCount: number
  answerChangedSincePeek: boolean
  /** The reply that closed by itself, until the next ask. */
  closedReply: IslandState | null
}

export type ViewEvent =
  | { kind: 'update'; patch: IslandState }
  | { kind: 'safe area'; safeArea: IslandSafeArea }
  | { kind: 'session'; signedIn: boolean }
  | { kind: 'leaving'; preserveView: boolean }
  | { kind: 'tab'; tab: string | null }
  | { kind: 'open live'; id: string | undefined }
  | { kind: 'tour'; target: string | null }
  | { kind: 'tour demo'; on: boolean }
  | { kind: 'composing'; composing: boolean }
  | { kind: 'turned to' | 'turned away' }
  | { kind: 'reply closed' | 'history cleared' }
  | { kind: 'opened' | 'entered' | 'shown' | 'left' | 'expand' | 'slim' }
  | { kind: 'compose'; toPanel?: boolean | undefined }

export const INITIAL_VIEW: ViewState = {
  mirror: {},
  safeArea: { top: 0, halfWidth: 0, fit: null },
  presence: 'hidden',
  preserveView: false,
  signedIn: null,
  signInWanted: false,
  expanded: false,
  tab: null,
  liveOpenId: undefined,
  tour: null,
  tourDemo: false,
  shows: 0,
  composingReply: false,
  missed: [],
  inUse: false,
  typing: false,
  focusRequests: 0,
  summonses: 0,
  taps: 0,
  questionCount: 0,
  answerCount: 0,
  answerChangedSincePeek: false,
  closedReply: null,
}

export const CLEARED_ANSWER: IslandState = {
  answer: '',
  answerTitle: '',
  answerCopiedLabel: '',
  answerTimeline: [],
  answerSections: [],
  answerDefinitions: [],
  answerLinks: [],
  answerCards: [],
  answerEmbeds: [],
  answerServiceCard: null,
  answerServiceSource: null,
  answerFiles: [],
  answerCopyTargets: [],
  answerCopied: false,
}

/** The reset state leaves these set. Without this they would show up under the next answer. */
const ANSWER_LEFTOVERS: IslandState = {
  ...CLEARED_ANSWER,
  answerChips: [],
  answerDemoAsk: '',
  answerHasMore: false,
  answerAction: null,
  answerPromptDoc: null,
}

/** The reset state leaves these set too, and the next ask would begin with the last one's narration. */
const WORK_LEFTOVERS: IslandState = {
  intent: '',
  intentApp: null,
  workingLabel: '',
  contextChips: [],
  contextLoading: false,
}

const replyOf = ({ mirror }: ViewState): IslandState =>
  Object.fromEntries(
    Object.entries(mirror).filter(
      ([key]) => key === 'task' || key === 'backgroundResult' || key.startsWith('answer'),
    ),
  )

function merge(view: ViewState, patch: IslandState): ViewState {
  const answerChanged = patch.answer !== undefined && patch.answer !== (view.mirror.answer ?? '')
  const answerEnded = answerChanged && !patch.answer
  const leftovers = {
    ...(answerEnded && ANSWER_LEFTOVERS),
    ...(patch.active === false && patch.thinking === false && WORK_LEFTOVERS),
    ...(patch.transcript === '' && { review: false }),
  }
  const mirror = { ...view.mirror, ...leftovers, ...patch }
  return {
    ...view,
    mirror,
    typing: view.typing && isBusy(mirror),
    questionCount: view.questionCount + (patch.question ? 1 : 0),
    answerCount: view.answerCount + (answerChanged ? 1 : 0),
    answerChangedSincePeek: !patch.sessionPeek && (view.answerChangedSincePeek || answerChanged),
    composingReply: view.composingReply && !answerChanged,
    closedReply: patch.thinking || patch.active || patch.answer ? null : view.closedReply,
    // The user goes on typing in the field that replaces the answer's.
    focusRequests: view.focusRequests + (view.composingReply && answerChanged ? 1 : 0),
  }
}

/** Whoever opens the island wants more than the one line of a peek. */
const withoutPeek = (view: ViewState): ViewState => ({
  ...view,
  mirror: { ...view.mirror, sessionPeek: null },
})

const AT_REST = { expanded: false, tab: null, composingReply: false, signInWanted: false, typing: false }

const caughtUp = (view: ViewState): ViewState =>
  view.missed.reduce(nextView, { ...view, missed: [], presence: 'shown' })

const isBusy = ({ active, thinking }: IslandState) => Boolean(active || thinking)

export function nextView(view: ViewState, event: ViewEvent): ViewState {
  const staysAsItIs = view.presence === 'leaving' && !view.preserveView
  if (staysAsItIs && (event.kind === 'update' || event.kind === 'turned away'))
    return { ...view, missed: [...view.missed, event] }
  switch (event.kind) {
    case 'update': {
      const { answer, answerVia, ...others } = event.patch
      const { replaces } = answerVia ?? {}
      const isLate = replaces !== undefined && (!replaces || replaces !== view.mirror.answer)
      return merge(view, isLate ? others : event.patch)
    }
    case 'safe area':
      return { ...view, safeArea: event.safeArea }
    case 'session':
      return {
        ...view,
        signedIn: event.signedIn,
        signInWanted: view.signInWanted && !event.signedIn,
        closedReply: null,
      }
    case 'opened':
      return { ...caughtUp(view), presence: 'entering', shows: view.shows + 1 }
    case 'entered':
      return view.presence === 'entering' ? { ...view, presence: 'shown' } : view
    case 'shown':
      return { ...caughtUp(view), presence: 'shown', shows: view.shows + 1 }
    case 'leaving':
      return { ...view, presence: 'leaving', preserveView: event.preserveView }
    case 'left': {
      // A leave that was called off has been followed by "shown" or "opened" already.
      if (view.presence !== 'leaving') return view
      const left = withoutPeek(caughtUp(view))
      return { ...left, ...(!view.preserveView && AT_REST), inUse: false, presence: 'hidden' }
    }
    case 'expand':
      return {
        ...withoutPeek(view),
        expanded: true,
        signInWanted: view.signedIn !== true,
        shows: view.shows + 1,
      }
    case 'compose':
      // Behind the answer waits a card without a text field.
      if (event.toPanel && view.mirror.answer && !view.mirror.permission) {
        const closed = {
          closedReply: replyOf(view),
          mirror: { ...view.mirror, ...CLEARED_ANSWER, transcript: '' },
        }
        return nextView({ ...view, ...closed }, event)
      }
      return {
        ...withoutPeek(view),
        focusRequests: view.focusRequests + 1,
        summonses: view.summonses + 1,
        inUse: true,
        typing: isBusy(view.mirror),
        // The view of a spoken reply has no text field, so it gives way to the panel.
        composingReply: view.composingReply || answerFacts(view.mirror).ordinaryAnswer,
        taps: view.taps + (view.presence === 'shown' ? 1 : 0),
        signInWanted: view.signedIn !== true,
      }
    case 'slim':
      return { ...view, ...AT_REST, shows: view.shows + 1 }
    case 'turned to':
      return { ...view, inUse: true }
    case 'turned away':
      return { ...view, signInWanted: false, inUse: false, typing: false }
    case 'reply closed':
      return { ...view, closedReply: replyOf(view) }
    case 'history cleared':
      return { ...view, closedReply: null, mirror: { ...view.mirror, taskReceipt: null } }
    case 'tab':
      return { ...view, tab: event.tab, liveOpenId: undefined }
    case 'open live':
      return { ...view, tab: LIVE_TAB, liveOpenId: event.id }
    case 'tour': {
      const tab = TOUR_REVEALS_TAB.find((id) => id === event.target) ?? null
      return { ...view, tour: event.target, tab }
    }
    case 'tour demo':
      return { ...view, tourDemo: event.on }
    case 'composing':
      return { ...view, composingReply: event.composing }
  }
}
