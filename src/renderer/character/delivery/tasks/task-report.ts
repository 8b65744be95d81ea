import { crewChoicesOf } from '../../../../shared/crews/crew-task.ts'
import { operationId } from '../../../../shared/daily/operations.ts'
import type { IslandState } from '../../../../shared/island/state.ts'
import { answerLeadForSpeech } from '../../../../shared/speech/answer-lead.ts'
import { resultSpeech } from '../../../../shared/speech/result-speech.ts'
import { backgroundTaskJobName } from '../../../../shared/speech/tasks/check-in.ts'
import { backgroundOutcomeSpeech, backgroundSpeechTag } from '../../../../shared/speech/tasks/outcome.ts'
import { backgroundPeekLine, pasteLine } from '../../../../shared/speech/tasks/peek-line.ts'
import { signInChoices } from '../../../../shared/speech/tasks/sign-in.ts'
import { isFinished, isOfAsk } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { SpeechContract } from '../../speaking/speech-contract.ts'
import type { GuideSession } from '../../task/guide-session.ts'
import type { IslandMirror } from '../../task/island/mirror.ts'
import { NO_ANSWER, NO_TASK } from '../../task/island/patches.ts'
import type { BackgroundSpeech } from '../background-speech.ts'

interface TaskReportDeps {
  jarn: Pick<Window['jarn'], 'islandShow' | 'islandUpdate' | 'islandPeek'>
  /** An ask runs, or its question is up. */
  isBusy(): boolean
  session: Pick<GuideSession, 'clearFinishTimer'>
  island: Pick<IslandMirror, 'showNotice'>
  contract: Pick<SpeechContract, 'applySpeechContract' | 'commitSpeechCue'>
  background: Pick<BackgroundSpeech, 'say' | 'openLineAndFlush' | 'inboxOn' | 'queued'>
}

interface TaskQuestions {
  /** Another task's question is up. The island clears its card for a moment when the user has typed below it. */
  isOtherUp(task: BackgroundTask): boolean
  /** Asks in a question of its own. Returns false when it can't show that. */
  askAboutCommand(task: BackgroundTask): boolean
  /** The task's card is on show, with its question. */
  onShown(task: BackgroundTask): void
  /** The task asks, but its question would take the place of what the user reads, types or has asked for. */
  onHeldBack(task: BackgroundTask): void
}

function textOf(task: BackgroundTask): string {
  const { status, heldCommand, question, spokenSummary, summary } = task
  // The spoken form of a command is hard to read: "N P M publish".
  const written =
    (status === 'waiting_for_input' && heldCommand && question) ||
    (status === 'completed' && !spokenSummary && summary)
  return [written || lineOf(task), pasteLine(task)].filter(Boolean).join('\n\n')
}

const lineOf = (task: BackgroundTask): string =>
  task.status === 'paused'
    ? `${backgroundTaskJobName(task)} is paused. ${task.summary}`
    : backgroundOutcomeSpeech(task).spoken

/** Tells the user that a background task has ended, stopped or asks something. */
export function createTaskReport({ jarn, isBusy, session, island, contract, background }: TaskReportDeps) {
  /**
   * A closed island shows a question, and of everything else only one line. An open one keeps what the user asked for, reads
   * or has a page of, but not the receipt of the ask that began the task: the task's card tells the rest.
   */
  async function show(
    task: BackgroundTask,
    { isOtherUp, askAboutCommand, onShown, onHeldBack }: TaskQuestions,
  ): Promise<void> {
    const line = backgroundPeekLine(task)
    const asks = task.status === 'waiting_for_input'
    // Two tasks may end with the same line, and each is news.
    const peek = asks ? jarn.islandPeek('') : jarn.islandPeek(line, `${task.id}: ${line}`)
    const { closed, showsPage, showsAnswer, hasKeyboard } = (await peek.catch(() => null)) ?? {}
    if (closed && !asks) return
    const asksAboutCommand = asks && task.heldCommand
    const isTaken = showsPage || isBusy()
    const { taskId, receiptOf } = showsAnswer ?? {}
    const showsOwn = taskId === task.id || (receiptOf !== undefined && isOfAsk(task, receiptOf))
    const showsOther = isOtherUp(task) || (showsAnswer && !showsOwn)
    // The question about a command would take the place of the field in which the user types.
    const isInUse = !closed && (showsOther || (asksAboutCommand && hasKeyboard))
    if (isTaken || isInUse) {
      if (asks) onHeldBack(task)
      if (!isTaken) island.showNotice(line)
      return
    }
    // That question takes the keyboard, and goes after a minute in which nobody may have been there.
    if (asksAboutCommand && !closed && askAboutCommand(task)) return
    showCard(task)
    onShown(task)
  }

  function showCard(task: BackgroundTask): void {
    const answer = textOf(task)
    // The end of an ask that has just been answered would clear this card too.
    session.clearFinishTimer()
    const patch: IslandState = {
      ...NO_TASK,
      ...NO_ANSWER,
      answer,
      answerTitle: backgroundTaskJobName(task),
      answerVia: { answer, source: 'background' },
      backgroundResult: task,
      answerChips:
        task.signIn && task.status === 'waiting_for_input' ? signInChoices(task.signIn) : crewChoicesOf(task),
      contextChips: [],
    }
    withoutWaiting(jarn.islandShow)
    withoutWaiting(() => jarn.islandUpdate(patch))
  }

  function say(task: BackgroundTask, line: string): void {
    if (task.status !== 'waiting_for_input') background.queued.retireQuestions(`bg:${task.id}`)
    // The hub has an outcome of its own for each task that has ended or asks.
    if (background.inboxOn() && task.status !== 'paused') {
      background.openLineAndFlush()
      return
    }
    const tag = backgroundSpeechTag(task)
    const spoken = contract.applySpeechContract(answerLeadForSpeech(resultSpeech(line)), tag)
    if (spoken === null) return
    contract.commitSpeechCue(tag)
    background.say({
      kind: 'outcome',
      text: spoken,
      key: `bg:${task.id}`,
      ...(task.status !== 'paused' && { operationId: operationId('background', task.id) }),
      ...(task.status === 'waiting_for_input' && { asks: true }),
    })
  }

  return {
    showCard,
    reportTask(task: BackgroundTask, questions: TaskQuestions): void {
      // A notice of the scheduled job tells what came of its run.
      if (task.job && isFinished(task)) return
      void show(task, questions)
      say(task, lineOf(task))
    },
  }
}
