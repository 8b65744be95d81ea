/*
 * Connects the personal memory to the controller. Each begun ask starts the gathering of its
 * personal context; asks about notes or style are claimed before the loop, either as a task of
 * their own or beside the one that runs. Both paths get their reply from the same resolver but
 * show it differently: as a finished answer on the island, or as a line next to the running task.
 * A changed memory makes the gathered context outdated, so each path drops it after a reply.
 */
import { latestUserLine } from '../../../../../shared/asks/ask-turns.ts'
import type { ReadEvidence } from '../../../../../shared/memory/evidence.ts'
import type { SavedSkill } from '../../../../../shared/ranking/relevant-skills.ts'
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import { settledWithin } from '../../../../../shared/util/settled-within.ts'
import { StyleCommands } from '../../../../shared/answer-style/style-commands.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import type { RecentConversation } from '../../../../shared/conversation/recent-conversation.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { unheardAnswerLine } from '../../../outcomes/closing-lines.ts'
import { MemoryCommands } from '../../../personal/commands/memory-commands.ts'
import { createPersonalAsks } from '../../../personal/personal-asks.ts'
import { createPersonalContext } from '../../../personal/personal-context.ts'
import type { AskContext } from '../../../personal/questions/project-of-ask.ts'
import type { PersonalMemoryReply } from '../../../personal/replies.ts'
import { finished } from '../../../task/guide-state.ts'
import { NO_ANSWER, NO_TASK } from '../../../task/island/patches.ts'
import { answerBesideTask, isAskBesideTask } from '../beside-task.ts'
import { mountStyleKeepQuestion } from '../questions/style-question.ts'
import type { CharacterMemory } from './character-memory.ts'

const MEMORY_LOAD_WAIT_MS = 2000
/** How long "more detail" can follow an answer. */
const REWORD_MAX_AGE_MS = 5 * 60_000
/**
 * "what did we decide" and "the status of this project" match, while "what is a project" does not.
 */
const ABOUT_CURRENT_PROJECT_RE = /\b(?:we|our|(?:this|the current) (?:project|repo))\b/i

interface PersonalDeps {
  controller: GuideController
  memory: CharacterMemory
  recent: Pick<RecentConversation, 'recentTurns' | 'recordConversationTurn' | 'recordJarnTurn' | 'spokenOf'>
  evidence?: ReadEvidence
  getSkills(): Promise<SavedSkill[]>
  getDevToolsState: Window['jarn']['getDevToolsState']
}

export type Personal = ReturnType<typeof mountPersonal>

/** Answers asks about memory and answer style in the page, and gathers the personal context of every ask. */
export function mountPersonal({ controller, memory, recent, evidence, ...sources }: PersonalDeps) {
  const { task, island, speaker, sessions, telemetry } = controller
  const { style, userModel, work } = memory
  // The last argument tells whether Jarn has said anything in the past five minutes. If so, a bare
  // "more detail" can mean that answer and is left to the loop.
  const styleCommands = new StyleCommands(style, memory.memoryEnabled, () =>
    recent.recentTurns({ maxAgeMs: REWORD_MAX_AGE_MS }).some(({ role }) => role === 'jarn'),
  )
  const memoryCommands = new MemoryCommands(memory, userModel, (ask) => recent.spokenOf(ask))
  const asks = createPersonalAsks({ memory, styleCommands, memoryCommands, evidence })
  const { isPersonalMemoryAsk } = asks
  const loader = createPersonalContext({ memory, style, currentProject, isPersonalMemoryAsk, ...sources })

  // Names a project only when there is no doubt. Two sessions with the same path give that
  // project; sessions with different paths, or none at all, give an empty object.
  function currentProject(): AskContext {
    const [first, ...others] = work.workMirror()?.sessions ?? []
    const isOnly = first && others.every(({ projectPath }) => projectPath === first.projectPath)
    return isOnly ? { project: first.projectName, projectPath: first.projectPath } : {}
  }

  /** Only a line that quotes no note is recorded. */
  function noteAbout({ text, about }: PersonalMemoryReply): void {
    if (about) recent.recordJarnTurn(text, 'local-answer', about)
  }

  /** The ask is not recorded as a turn: that record would repeat a note after the note has been forgotten. */
  function present(reply: PersonalMemoryReply): void {
    const { title, text, timeline, chips, followUps = [] } = reply
    noteAbout(reply)
    task.active = false
    island.islandUpdate({
      ...NO_TASK,
      ...NO_ANSWER,
      answer: text,
      answerTitle: title,
      answerTimeline: timeline,
      answerChips: followUps,
      contextChips: chips,
      contextLoading: false,
    })
    task.setState(finished(text, true))
    speaker.voice(
      unheardAnswerLine({ message: text, route: task.routeOf(), source: task.source, muted: speaker.muted }),
    )
  }

  // The load is given at most two seconds, so that a slow bridge delays an answer but does not
  // block it.
  const memoryLoaded = () => settledWithin(memory.memoryReady, MEMORY_LOAD_WAIT_MS, undefined)

  function replyTo(ask: string): Promise<PersonalMemoryReply | undefined> {
    const project = ABOUT_CURRENT_PROJECT_RE.test(ask) ? currentProject() : {}
    return asks.resolvePersonalMemoryAsk(ask, { ...project, threadId: sessions.session?.id })
  }

  // Returning true claims the ask, and the reply follows later from `saveBesideTask`, which nobody
  // waits for.
  function takeBesideTask(ask: string, source: string): boolean {
    if (isAskBesideTask(controller) && asks.isSavedBesideTask(ask)) {
      void saveBesideTask(ask, source)
      return true
    }
    // Any other ask made during a task ends the open questions. Without this, a "yes" after "no
    // emojis" and "2 plus 2" would still keep the emoji style.
    if (task.active) asks.dropQuestions()
    return false
  }

  async function saveBesideTask(ask: string, source: string): Promise<void> {
    // Taken before the wait and asked after it. If the memory has changed hands meanwhile, the ask
    // is dropped and not saved into the wrong memory.
    const isOwned = memory.memoryMutationOwnership()
    recent.recordConversationTurn('user', ask, source)
    await memoryLoaded()
    if (!isOwned()) return
    const reply = await replyTo(ask).catch(() => undefined)
    // A failure counts as no reply. The ask has been claimed already, so it must be started here
    // or it would get no answer at all.
    if (!reply) {
      void controller.start(ask, { source })
      return
    }
    loader.dropPersonalContext()
    if (reply.forgot) controller.forgetPageAnswers()
    noteAbout(reply)
    answerBesideTask(controller, { line: reply.text })
  }

  async function answerFromMemory(run: number): Promise<boolean> {
    const { userAsk } = task
    const ask = latestUserLine(task.ask)
    if (isPersonalMemoryAsk(ask)) await memoryLoaded()
    if (task.stale(run)) return true
    const isSavedAtOnce = asks.isSavedAtOnce(ask)
    // Noted before the wait for the reply, because a newer ask can begin during that wait while
    // this save still goes through.
    if (isSavedAtOnce) task.noteFinishesAnyway(run, userAsk)
    const reply = await replyTo(ask)
    // A newer task has taken over the island, but the save was made. It is reported beside that
    // task, since `present` would overwrite it.
    if (reply && isSavedAtOnce && task.stale(run) && task.active) {
      noteAbout(reply)
      answerBesideTask(controller, { line: reply.text })
    }
    if (!reply || task.stale(run)) return false
    loader.dropPersonalContext()
    telemetry.routeLog('local', reply.routeReason ?? 'personal-memory')
    sessions.discardIfEmpty()
    if (reply.forgot) controller.forgetPageAnswers()
    // A reply can pass on a different ask. That one starts afresh and brings its own answer, so
    // nothing is presented for this one.
    if (reply.handoffAsk) void controller.start(reply.handoffAsk, { source: task.source })
    else {
      present(reply)
      telemetry.finalizeTask('local', 'done')
    }
    return true
  }

  // Runs on an account reset and on a wipe. Styles meant just for now, open questions and gathered
  // context are not on the disk, so they would otherwise outlive the memory they came from.
  function forgetUnsaved(): void {
    styleCommands.reset()
    memoryCommands.dropPending()
    loader.dropPersonalContext()
    controller.forgetPageAnswers()
  }

  const release = releaseAll(
    task.onBegin((ask) => {
      // Kept from the start of the ask: context that arrives after a newer ask has begun is then
      // stale and does not touch the island.
      const run = task.runId
      // Done for each ask, not just for style commands, so that "no emojis, open Notes" sets the
      // style while the task goes its normal way.
      styleCommands.noteStyleInAsk(latestUserLine(ask))
      withoutWaiting(() =>
        loader.beginPersonalContext(ask, (patch) => task.stale(run) || island.islandUpdate(patch)),
      )
    }),
    controller.askClaims.register('memory', { besideTask: takeBesideTask, asTask: answerFromMemory }),
    controller.onAccountReset(forgetUnsaved),
    memory.onMemoryWiped(forgetUnsaved),
    mountStyleKeepQuestion({ controller, styleCommands }),
  )
  const { personalContextForAsk, withPersonalContext } = loader
  return { personalContextForAsk, withPersonalContext, isPersonalMemoryAsk, release }
}
