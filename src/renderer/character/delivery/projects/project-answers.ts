/*
 * Passes project asks to the task router and brings its replies to the island and the voice. An
 * ask is first checked for a claim; each reply then goes through report, which drops progress that
 * is out of date, and on to showing and speaking side by side. With the inbox on, the end of a
 * task is left to the inbox to say. With it off, the end is said here under a key of the task. A
 * router that throws still counts as having taken the ask.
 */
import { operationId } from '../../../../shared/daily/operations.ts'
import type { IslandState } from '../../../../shared/island/state.ts'
import { answerLeadForSpeech } from '../../../../shared/speech/answer-lead.ts'
import { backgroundSpeechTag } from '../../../../shared/speech/tasks/outcome.ts'
import { backgroundPeekLine } from '../../../../shared/speech/tasks/peek-line.ts'
import type { SpokenTask } from '../../../../shared/speech/tasks/spoken-task.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { SpeechContract } from '../../speaking/speech-contract.ts'
import type { CurrentTask } from '../../task/current-task.ts'
import type { BackgroundSpeech } from '../background-speech.ts'
import { projectAnswerSpeech } from './answer-speech.ts'

const CHECK_FAILED_LINE = 'I could not check that project. Please choose it in Live projects and try again.'

type ProjectTask = SpokenTask & { id: string; projectName?: string }

export interface ProjectReply {
  text: string
  /** Said in place of the text. */
  spokenText?: string
  task?: ProjectTask
  choices?: string[]
}

/** The background task router, as far as project asks need it. */
export interface ProjectRouter {
  claimsBeforeRouter(ask: string): boolean
  canHandle(ask: string): boolean
  cancelPending(): void
  /** Resolves to true when it took the ask. It may reply several times, also long afterwards. */
  handle(ask: string, reply: (reply: ProjectReply) => void, delegate?: boolean): Promise<boolean>
}

interface ProjectAnswersDeps {
  jarn: Pick<Window['jarn'], 'islandShow' | 'islandUpdate' | 'islandPeek'>
  task: Pick<CurrentTask, 'interactionMode' | 'getState'>
  router: ProjectRouter
  /** The controller's own route answers this ask. */
  seamOwnsProjectAsk(ask: string): boolean
  contract: Pick<SpeechContract, 'applySpeechContract' | 'commitSpeechCue'>
  background: Pick<
    BackgroundSpeech,
    'say' | 'openLineAndFlush' | 'inboxOn' | 'watchConversation' | 'clearBackgroundSpeech' | 'queued'
  >
  clearAnswering(): void
}

/**
 * A task that waits for input counts as ended here, because it stops until the user acts. A
 * canceled one does not count, so speak names that status separately.
 */
const hasEnded = (task: ProjectTask | undefined): boolean =>
  task?.status === 'completed' || task?.status === 'failed' || task?.status === 'waiting_for_input'

/** Offers asks about the user's live projects to the router, and shows and speaks its replies. */
export function createProjectAnswers(deps: ProjectAnswersDeps) {
  const { jarn, router, contract, background } = deps

  function show({ text, spokenText, task, choices = [] }: ProjectReply, source: string): void {
    const answer = spokenText ?? text
    // The empty lists and strings wipe what an earlier answer left on the island. The thinking
    // state and the transcript are reset only when no task is active, since they would otherwise
    // belong to that task.
    const patch: IslandState = {
      answer,
      answerVia: { answer: answer.trim(), source },
      answerTitle: 'Live project check',
      backgroundResult: task ?? null,
      answerChips: choices,
      answerTimeline: [],
      contextChips: [],
      answerSections: [],
      answerDefinitions: [],
      answerLinks: [],
      answerDemoAsk: '',
      answerHasMore: false,
      ...(!deps.task.getState().active && { thinking: false, transcript: '' }),
    }
    withoutWaiting(jarn.islandShow)
    withoutWaiting(() => jarn.islandUpdate(patch))
  }

  /** A closed island only peeks with one line when a task ends. */
  async function showOrPeek(reply: ProjectReply, source: string): Promise<void> {
    const { task } = reply
    const peek =
      task && hasEnded(task) ? await jarn.islandPeek(backgroundPeekLine(task)).catch(() => null) : null
    // A failed peek gives null and leads to the full answer, as does an open island or a reply
    // whose task has not ended.
    if (!peek?.closed) show(reply, source)
  }

  // Chooses between the inbox, a plain reply and a keyed outcome. With the inbox off, task 7 that
  // failed becomes an outcome with the key "bg:7", while a running one is said as a reply without
  // a key.
  function speak({ text, spokenText, task }: ProjectReply): void {
    // Once the task no longer waits for input, its earlier questions need no answer.
    if (task && task.status !== 'waiting_for_input') background.queued.retireQuestions(`bg:${task.id}`)
    // The inbox says the hub's outcome of an ended task.
    if (background.inboxOn() && hasEnded(task)) {
      // Returning here keeps the same end from being said twice, once by the inbox and once as
      // this reply.
      background.openLineAndFlush()
      return
    }
    const tag = backgroundSpeechTag(task)
    // With a task, even a given spokenText goes through projectAnswerSpeech. Without one,
    // spokenText is taken as it is.
    const speakable = task
      ? projectAnswerSpeech(spokenText ?? text)
      : (spokenText ?? projectAnswerSpeech(text))
    const line = contract.applySpeechContract(answerLeadForSpeech(speakable), tag)
    // Null means that the contract allows no speech for this tag. The cue is committed below,
    // after this check, so that only a line which goes on to be said is recorded.
    if (line === null) return
    contract.commitSpeechCue(tag)
    if (!task || !(hasEnded(task) || task.status === 'canceled'))
      background.say({ kind: 'reply', text: line })
    else
      background.say({
        kind: 'outcome',
        text: line,
        key: `bg:${task.id}`,
        operationId: operationId('background', task.id),
        ...(task.status === 'waiting_for_input' && { asks: true }),
      })
  }

  function reportProjectAnswer(reply: ProjectReply, source: string): void {
    deps.clearAnswering()
    void showOrPeek(reply, source)
    console.log('[jarn-background] project answer delivered', {
      length: reply.text.length,
      source,
      status: reply.task?.status,
    })
    // A typed ask whose reply has no task is shown but not spoken.
    if (source === 'voice' || reply.task) speak(reply)
  }

  /** Resolves to true when the router took the ask. With `afterSeam`, the controller has already passed over it. */
  async function handleProjectAsk(
    ask: string,
    source: string,
    { afterSeam = false, delegate }: { afterSeam?: boolean; delegate?: boolean } = {},
  ): Promise<boolean> {
    // Both cases decline without touching the router, so a choice that is open there stays open.
    if (deps.task.interactionMode === 'guide' || (!afterSeam && deps.seamOwnsProjectAsk(ask))) return false
    if (!(afterSeam ? router.canHandle(ask) : router.claimsBeforeRouter(ask))) {
      // An ask about something else ends the router's open choice, so that a later ask is not
      // taken as its answer.
      router.cancelPending()
      return false
    }
    background.clearBackgroundSpeech()
    // The watch starts before the router runs, so a turn taken while the check is under way makes
    // its progress replies out of date.
    const isCurrent = background.watchConversation()
    const report = (reply: ProjectReply) => {
      // The end of a task is reported however late it comes. Other replies, the failure line
      // included, need the conversation to be where it was.
      if (hasEnded(reply.task) || isCurrent()) reportProjectAnswer(reply, source)
    }
    try {
      return await router.handle(ask, report, delegate)
    } catch (error) {
      console.warn('[jarn-background] the project check failed:', error)
      report({ text: CHECK_FAILED_LINE })
      // True keeps the caller from offering the ask elsewhere after the failure was reported.
      return true
    }
  }

  return { handleProjectAsk, reportProjectAnswer }
}
