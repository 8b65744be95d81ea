import { operationId } from '../../../../shared/daily/operations.ts'
import { mailboxTaskId } from '../../../../shared/mailbox/messages.ts'
import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import { ANSWERS_THIS, answersOther, NEEDS_A_MOMENT } from '../../../../shared/replies/read-choices.ts'
import { isInterruptWord } from '../../../../shared/replies/short-lines.ts'
import { jobInSentence, taskCheckInLine } from '../../../../shared/speech/tasks/check-in.ts'
import { windowHandoffMissLine } from '../../../../shared/speech/tasks/hand-off.ts'
import { SIGN_IN_CHOICES } from '../../../../shared/speech/tasks/sign-in.ts'
import { backgroundAckLine } from '../../../../shared/speech/tasks/start-lines.ts'
import { taskStanding } from '../../../../shared/tasks/standing.ts'
import type { HandoffOffer } from '../../../../shared/tasks/start-input.ts'
import { awaitsPaste } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import { isBrowserApp } from '../../../shared/ask-routing/browser-app.ts'
import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import { forgetMachineAsk } from '../../ask-kinds/background/machines.ts'
import { backgroundGoalIsDeictic, backgroundMarkerSplit } from '../../ask-kinds/background/marker.ts'
import { startBrowserHandoffTask, stepsSoFar } from '../../background/hand-off.ts'
import { forgetMachines } from '../../background/machine-talk.ts'
import { createBackgroundTaskRouter, type RouterAnswer } from '../../background/router.ts'
import {
  answersQuestion,
  askingTask,
  asksForWords,
  isWaiting,
  mayAnswerInOtherWords,
  saysSignedIn,
  stopsAsking,
  taskQuestionOf,
  toldTask,
} from '../../background/task-replies.ts'
import { TaskReports } from '../../background/task-reports.ts'
import { ownTasks, type TaskTalk, tasksCalled, taskTalkOf } from '../../background/task-talk.ts'
import { createWorkBridge } from '../../background/work-bridge.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import type { Delivery } from '../../delivery/delivery.ts'
import type { AskIntake } from '../../intake/ask-intake.ts'
import { isClosing, takesAskBack } from '../../spoken-turns/passing-words.ts'
import { type HeldQuestion, NEEDS_YES_LINE, QUESTION_MAX } from '../../task/questions/held-questions.ts'
import {
  type ReplyReading,
  readByModel,
  readPlainly,
  withoutQuotes,
} from '../../task/questions/reply-reader.ts'
import { answerBesideTask } from './beside-task.ts'

const QUESTION_HOLD_MS = 60_000
const ALL = 'All of them'
/** Beside the choice of all, as many as a question can offer. */
const SHOWN_TASKS = 3
const FORGET_FAILED_LINE = 'I could not change that permission. Try again in a moment.'
const START_TITLE = 'Live project check'

interface BackgroundTasksDeps {
  jarn: Pick<
    Window['jarn'],
    | 'startBackgroundTask'
    | 'findHandoffWindow'
    | 'getBackgroundTasks'
    | 'onBackgroundTasksUpdate'
    | 'controlBackgroundTask'
    | 'cancelBackgroundTask'
    | 'mailboxAnswer'
    | 'userFocusTarget'
    | 'lastUserFrontmostApp'
    | 'getBackgroundHostGrants'
    | 'forgetBackgroundHostGrant'
    | 'getConfiguredBackgroundHosts'
    | 'worldProjects'
    | 'getBackgroundProjects'
    | 'crewStart'
    | 'findBackgroundProjects'
    | 'crewList'
    | 'crewControl'
    | 'onCrewUpdate'
    | 'onIslandDismissed'
  >
  controller: GuideController
  intake: Pick<AskIntake, 'claims' | 'jarnAsked'>
  recent: Pick<
    RecentConversation,
    'spokenOf' | 'priorUserAsk' | 'recentTurns' | 'recordConversationTurn' | 'recordJarnTurn'
  >
  delivery: Pick<Delivery, 'reportTask' | 'showTaskCard' | 'resultChecks' | 'onOutcomeSpoken'>
  goalNeedsProject(ask: string): Promise<boolean>
}

/** What the page tells the user, and the task that it is about. */
interface Told {
  line: string
  /** Said in place of the line. */
  spoken?: string
  title?: string
  ok?: boolean
  task?: BackgroundTask
  /** The task that the line names, when its card is not shown. */
  about?: BackgroundTask
}

const stoppedClause = (task: BackgroundTask) =>
  awaitsPaste(task) ? `this won't go into ${task.deliver!.display}` : 'I stopped this'

/** Starts background tasks, and takes what the user says of them and to them. */
export function mountBackgroundTasks(deps: BackgroundTasksDeps) {
  const { jarn, controller, recent, delivery } = deps
  const { task, questions, local, session, telemetry, offers } = controller
  const reports = new TaskReports()
  const router = createBackgroundTaskRouter({
    startBackgroundTask(input) {
      const own = controller.ownWords.of(task.ask)
      return jarn.startBackgroundTask({ ...input, ...(own && { said: [own] }) })
    },
    crewStart: jarn.crewStart,
    goalNeedsProject: deps.goalNeedsProject,
    async hasOtherMachine() {
      const lists = await Promise.all([
        jarn.getBackgroundHostGrants().catch(() => []),
        jarn.getConfiguredBackgroundHosts().catch(() => []),
      ])
      return lists.some(({ length }) => length > 0)
    },
    findProjects: jarn.findBackgroundProjects,
    /** Those that were used last, and the folders that the user has added. */
    async getProjects() {
      const [known, added] = await Promise.all([
        jarn.worldProjects().catch(() => []),
        jarn.getBackgroundProjects().catch(() => []),
      ])
      const isKnown = (path: string) => known.some(({ projectPath }) => projectPath === path)
      return [...known, ...added.filter(({ projectPath }) => !isKnown(projectPath))]
    },
  })
  const work = createWorkBridge(jarn)
  let tasks: readonly BackgroundTask[] = []
  let toCheck = ''
  /** The question of each task that the user has seen or heard last. */
  const known = new Map<string, string>()
  /** The task whose card is up. */
  let shownId: string | undefined
  /** The task whose card about a command the user has neither answered nor closed, and whether an ask took its place. */
  let openCommand: { asking: BackgroundTask; isCovered: boolean } | undefined
  /** The tasks whose questions the user has neither answered nor closed, by their ids. */
  const openCards = new Map<string, BackgroundTask>()
  /** Where the user was when the running ask began. */
  let askedIn = Promise.resolve('')

  /** Lists arrive several times a second, and mostly change nothing here. */
  function remindOfChecks(list: readonly BackgroundTask[]): void {
    const rows = ownTasks(list).map((each) => ({
      id: each.id,
      ...(taskStanding(each) === 'to be checked' && { outcome: 'uncertain' }),
    }))
    const unclear = rows.flatMap(({ id, outcome }) => (outcome ? id : [])).join()
    if (unclear === toCheck) return
    toCheck = unclear
    delivery.resultChecks.updateSource('background', rows)
  }

  function sync(list: readonly BackgroundTask[]): void {
    remindOfChecks(list)
    // It was answered elsewhere, such as on the phone. Its card may now leave like any other answer.
    const shown = list.find(({ id }) => id === shownId)
    if (shown && shown.status !== 'waiting_for_input' && openCards.delete(shown.id))
      controller.island.islandUpdate({ backgroundResult: shown })
    const news = reports.newsIn(list)
    tasks = list
    for (const each of news)
      delivery.reportTask(each, {
        isOtherUp: ({ id }) => (shownAsking()?.id ?? id) !== id,
        askAboutCommand,
        onShown: noteCard,
        onHeldBack: (asking) => openCards.set(asking.id, asking),
      })
  }

  function noteCard(shown: BackgroundTask): void {
    // The offer is older, and no longer on show.
    offers.dropNextStep()
    // This card comes up by itself, and a yes may be meant for what Jarn has said last.
    if (shown.heldCommand && shown.question) known.set(shown.id, shown.question)
    else noteQuestion(shown)
    noteShown(shown)
  }

  function noteShown(shown: BackgroundTask | undefined): void {
    shownId = shown?.id
    if (shown?.status === 'waiting_for_input') openCards.set(shown.id, shown)
  }

  /** The user has closed the task's question. Words typed elsewhere may still answer it, but allow no command. */
  function noteClosed(id = ''): void {
    openCards.delete(id)
    if (tasks.find((each) => each.id === id)?.heldCommand) known.delete(id)
  }

  /** From now on the user's words may answer the task. */
  function noteQuestion({ id, status, question }: BackgroundTask): void {
    if (status !== 'waiting_for_input' || !question) return
    known.set(id, question)
    questions.hasSaidMore = false
    recent.recordJarnTurn(question, 'question', { kind: 'task', id })
  }

  /** The task that Jarn spoke of last. Undefined also when it spoke of something else. */
  const spokenOf = (ask: string): BackgroundTask | undefined => {
    const about = recent.spokenOf(ask)
    return about?.kind === 'task' ? tasks.find(({ id }) => id === about.id) : undefined
  }

  /** "It" after a silence. An order may then also mean what an earlier ask began, such as music. */
  function talkAfterSilence(ask: string): TaskTalk | null {
    const about = recent.spokenOf(ask)
    if (about === null || (about && !about.isOld)) return null
    const it = spokenOf(ask)
    const talk = (it && taskTalkOf(ask, tasks, [it])) ?? taskTalkOf(ask, tasks)
    const isFirst = !about && recent.priorUserAsk(ask, { maxAgeMs: Number.POSITIVE_INFINITY }) === undefined
    return talk?.kind === 'check-in' || isFirst ? talk : null
  }

  /**
   * While another ask runs, "stop that" and "how is it going?" are about that one, unless Jarn has just spoken of a task. After
   * a notice such as the end of a timer, "stop it" means no task.
   */
  function talkOf(ask: string, besideAsk: boolean): TaskTalk | null {
    const isForLater = questions.hasSaidMore && isInterruptWord(ask)
    const it = isForLater || recent.spokenOf(ask)?.isOld ? undefined : spokenOf(ask)
    const talk = taskTalkOf(ask, tasks, it ? [it] : [])
    if (besideAsk) return talk && (talk.isNamed || it) ? talk : null
    return talk ?? (isForLater ? null : talkAfterSilence(ask))
  }

  function tell(
    { line, spoken = line, ok = true, task: shown, about: named = shown, title }: Told,
    run?: number,
  ) {
    const about = named && ({ kind: 'task', id: named.id } as const)
    if (named?.question) known.set(named.id, named.question)
    if (run !== undefined && !task.stale(run)) {
      local.finishLocal(line, {
        ok,
        say: spoken,
        standing: true,
        nextStep: null,
        about,
        shown: { backgroundResult: shown ?? null, ...(title && { answerTitle: title }) },
      })
      noteShown(shown)
      return
    }
    recent.recordJarnTurn(line, 'local-answer', about)
    // What the user stopped says nothing more, unlike the background task that this is about.
    if (run === undefined) task.stoppedReceipt = null
    const asking = shownAsking()
    if (task.active) answerBesideTask(controller, { line, spoken })
    else if (asking && asking.id !== named?.id) showBelowCard(line)
    else local.acknowledge(line, true)
  }

  /** The card of the task that asks stays up. */
  function showBelowCard(line: string): void {
    controller.island.showNotice(line)
    keepCard()
    controller.speaker.voice(line)
  }

  /** The island has cleared the card for what was typed below it. */
  function keepCard(): void {
    controller.island.islandUpdate({ transcript: '', thinking: false })
    const asking = shownAsking()
    if (asking) delivery.showTaskCard(asking)
  }

  /** `line` is what the user is told then, when `act` returns no text itself, and `failure` stands for its error. */
  async function attempt(
    act: () => Promise<unknown>,
    { line = '', failure = '', about }: { line?: string; failure?: string; about?: BackgroundTask },
  ): Promise<Told> {
    try {
      return { line: textOr(await act(), line), about }
    } catch (error) {
      return { line: failure || messageOf(error), ok: false, about }
    }
  }

  async function stop(stopped: readonly BackgroundTask[]): Promise<Told> {
    const ended = await Promise.all(stopped.map(({ id }) => work.cancel(id)))
    if (!ended.some(Boolean)) return { line: 'That had already ended.' }
    const [only, ...others] = stopped
    return others.length > 0
      ? { line: 'Okay, I stopped them all.' }
      : { line: `Okay, ${stoppedClause(only!)}: ${jobInSentence(only!)}.`, about: only }
  }

  /** Stops the task that asked last, if the words mean it. A bare "stop" means it only below its question. */
  function stopAsking(ask: string, source: 'voice' | 'typed'): boolean {
    const isBelowCard = source === 'typed' && shownAsking() !== undefined
    if (!isBelowCard && !talkOf(ask, false)) return false
    const asked = askedLast(ask, source)
    if (asked?.status !== 'waiting_for_input' || !stopsAsking(ask, asked)) return false
    recent.recordConversationTurn('user', ask, source)
    void stop([asked]).then((told) => tell(told))
    return true
  }

  /** `answer` gets the choice or the words, and returns null for a reply that answers something else. */
  function askUser(
    asked: Pick<
      HeldQuestion,
      'question' | 'choices' | 'also' | 'asked' | 'plainYes' | 'spoken' | 'operationId' | 'onExpired'
    >,
    answer: (choice: string, reply: string) => Promise<Told | null> | null,
  ): void {
    questions.presentHeldQuestion({
      apart: true,
      spoken: asked.question,
      holdMs: QUESTION_HOLD_MS,
      ...asked,
      onReply(reply, source, choice = reply) {
        const answered = answer(choice, reply)
        if (answered !== null) void answered.then((told) => told && tell(told))
        else if (!takesAskBack(reply)) void controller.start(reply, { source })
        else if (!task.active) local.acknowledge('Okay.')
      },
    })
  }

  function askWhichToStop(running: readonly BackgroundTask[]): void {
    const names = running.slice(0, SHOWN_TASKS).map(({ title }) => title)
    askUser({ question: 'Which one should I stop?', choices: [...names, ALL] }, (reply) => {
      const picked = reply === ALL ? running : running.filter(({ title }) => title === reply)
      const meant = picked.length > 0 ? picked : tasksCalled(reply, running)
      return meant.length > 0 ? stop(meant) : null
    })
  }

  /** Returns null when a question took the place of an answer. */
  async function answerTalk({ kind, tasks: meant, stopsAll, text = '' }: TaskTalk): Promise<Told | null> {
    const [first] = meant as [BackgroundTask, ...BackgroundTask[]]
    const job = jobInSentence(first)
    switch (kind) {
      case 'check-in': {
        const shown = meant.find(({ status }) => status === 'waiting_for_input') ?? first
        const others = tasks.filter(
          (each) => each.status === 'running' && !each.crew && each !== shown,
        ).length
        return { line: taskCheckInLine(shown, { others }), task: shown }
      }
      case 'stop':
        if (meant.length === 1 || stopsAll) return stop(meant)
        askWhichToStop(meant)
        return null
      case 'pause':
        return attempt(
          () => Promise.all(meant.map(({ id }) => work.control(id, 'pause'))),
          meant.length > 1
            ? { line: 'Okay, I paused them all.' }
            : { line: `Okay, paused: ${job}.`, about: first },
        )
      case 'resume':
        return attempt(
          () => Promise.all(meant.map(({ id }) => work.control(id, 'resume'))),
          meant.length > 1 ? { line: 'Okay, they all go on.' } : { line: `Going on: ${job}.`, about: first },
        )
      case 'tell':
        return attempt(() => work.control(first.id, 'message', { text }), {
          line: `I passed that on to this task: ${job}.`,
          about: first,
        })
    }
  }

  /** Returns null when a question took the place of an answer. */
  function answerStart(answer: RouterAnswer): Told | null {
    if (answer.kind === 'started') {
      void answer.later?.then((next) => {
        const told = answerStart(next)
        if (told) tell(told)
      })
      return { line: answer.line, spoken: answer.spoken, task: answer.task, title: START_TITLE }
    }
    if (answer.kind === 'failed') return { line: answer.line, ok: false, title: START_TITLE }
    const { question, choices, choose } = answer
    askUser({ question, choices }, (reply) => choose(reply)?.then(answerStart) ?? null)
    return null
  }

  /** `askId` is absent beside another ask. Resolves to undefined when the ask is about no background task. */
  async function answerAsk(ask: string, askId?: string): Promise<Told | null | undefined> {
    const talk = talkOf(ask, askId === undefined)
    if (talk) return answerTalk(talk)
    const machine = forgetMachineAsk(ask)
    if (machine) return attempt(() => forgetMachines(jarn, machine), { failure: FORGET_FAILED_LINE })
    const answer = await router.handle(ask, askId)
    return answer ? answerStart(answer) : undefined
  }

  async function answerBeside(ask: string, source: 'voice' | 'typed'): Promise<void> {
    recent.recordConversationTurn('user', ask, source)
    const told = await answerAsk(ask)
    if (told) tell(told)
    else if (told === undefined) void controller.start(ask, { source })
  }

  /** Lets a background task go on with the running ask, in the browser or window where it works, so that the user can use it again. */
  async function handOver(words: string, source: 'voice' | 'typed'): Promise<void> {
    const goal = task.userAsk
    const [place, began] = await Promise.all([jarn.userFocusTarget().catch(() => null), askedIn])
    const window = await jarn
      .findHandoffWindow(began)
      .catch((): HandoffOffer => ({ ok: false, app: began, reason: 'no-window-list' }))
    // Otherwise the user may have gone on to another application already.
    const browser = !window.isAtWork && place && isBrowserApp(place.name) ? place : undefined
    const app = browser?.name ?? window.app
    if (!task.active || task.userAsk !== goal || !app) {
      void controller.start(words, { source })
      return
    }
    recent.recordConversationTurn('user', words, source)
    if (!isBrowserApp(app) && !window.ok) {
      // The ask goes on where it is, and shows this beside its own line, which has room for a few words only.
      const line = windowHandoffMissLine(app, window.reason)
      recent.recordJarnTurn(line, 'local-answer')
      controller.island.showNotice(line)
      controller.speaker.voice(line)
      return
    }
    const askId = task.taskAskId
    const said = [controller.ownWords.of(task.ask) ?? goal]
    const learned = stepsSoFar(await controller.stopForOutcome())
    const started = await startBrowserHandoffTask(
      {
        goal,
        app,
        url: place?.name === app ? place.url : '',
        front: app,
        learned,
        ...(window.ok && { observationId: window.observationId }),
      },
      { startBackgroundTask: (input) => jarn.startBackgroundTask({ ...input, said }) },
    )
    if (started) tell({ line: backgroundAckLine('', goal), task: started })
    else {
      tell({ line: 'I could not move that to the background, so I go on here.', ok: false })
      if (!task.active) void controller.start(goal, { source, follows: askId })
    }
  }

  /** The task as it is now, if it still asks the same. */
  const stillAsking = ({ id, question }: BackgroundTask) =>
    tasks.find((each) => each.id === id && each.question === question)

  async function passOn(asking: BackgroundTask, [told = '', ...more]: string[]): Promise<string> {
    const { id } = asking
    if (!stillAsking(asking)) throw new Error('That task no longer waits for this answer.')
    const { delivered, detail } = await work.answer(mailboxTaskId('background', id), id, told)
    console.log(`[jarn-question] answered background task ${id.slice(0, 8)}: ${delivered}`)
    if (!delivered) throw new Error(detail)
    for (const text of more) await work.control(id, 'message', { text })
    return detail
  }

  const isSilence = () => recent.recentTurns({ maxTurns: 1 }).length === 0

  /** Jarn may have spoken of the task before it asked, and the question may have come while nobody could hear it. */
  const isKnown = ({ id, question, signIn }: BackgroundTask) =>
    !question || signIn !== undefined || known.get(id) === question

  /** The task whose question is on show. */
  const shownAsking = () => tasks.find((each) => each.id === shownId && isWaiting(each) && isKnown(each))

  /**
   * Words are typed below the card that is up, though another task may have asked aloud since. After a silence, a question
   * takes an answer only while its card is up.
   */
  function askedLast(words: string, source: 'voice' | 'typed'): BackgroundTask | undefined {
    const last = (source === 'typed' && shownAsking()) || spokenOf(words)
    return last && isKnown(last) && (!isSilence() || last.id === shownId) ? last : undefined
  }

  /**
   * The task that asked last. When Jarn has only spoken of another one since, it is the one on show, which gets no "okay" or
   * "stop it" that is said to that. A command gets only what is typed below its card, or said after it was read out.
   */
  function askedOrShown(words: string, source: 'voice' | 'typed'): BackgroundTask | undefined {
    const last = askedLast(words, source)
    const isToLast = (last && isWaiting(last)) || isInterruptWord(words) || isClosing(words, false)
    const shown = shownAsking()
    return isToLast || shown?.heldCommand ? last : (shown ?? last)
  }

  function askingNow(words: string, source: 'voice' | 'typed'): BackgroundTask | undefined {
    const asked = askedOrShown(words, source)
    // A walkthrough takes "done" for its step.
    return !asked && controller.coach.claims(words) ? undefined : askingTask(words, tasks, asked)
  }

  /** Then, spoken words are more often a new ask, as typed ones are. */
  const answersFreely = (text: string, asking: BackgroundTask, source: 'voice' | 'typed') =>
    answersQuestion(text, asking, isSilence() ? 'typed' : source)

  const waitsForWords = (each: BackgroundTask) =>
    isWaiting(each) && isKnown(each) && !taskQuestionOf(each) && asksForWords(each)

  /**
   * The task that has asked for words last, when something else was said since. An order is then an ask of its own, unless
   * Jarn has only spoken of another task.
   */
  function askedEarlier(words: string): BackgroundTask | undefined {
    const open = tasks.filter(waitsForWords)
    const turns = recent.recentTurns({ maxTurns: Number.POSITIVE_INFINITY })
    const turn = turns.findLast(({ about }) => open.some(({ id }) => id === about?.id))
    const asking = open.find(({ id }) => id === turn?.about?.id)
    const mayAnswer = spokenOf(words) || open.some((each) => answersQuestion(words, each, 'voice'))
    return mayAnswer ? asking : undefined
  }

  /** The other tasks that the user's words may answer, by the choice that says so. */
  function othersAsking({ id, question }: BackgroundTask): Map<string, BackgroundTask> {
    const others = tasks.filter((each) => each.id !== id && each.question !== question && waitsForWords(each))
    return new Map(others.map((each) => [answersOther(withoutQuotes(each.question ?? '')), each]))
  }

  /** Whether the model has to tell if the words answer a task's question without choices. */
  function needsReading(text: string, asking: BackgroundTask, source: 'voice' | 'typed'): boolean {
    const isNext = shownId === asking.id || askedLast(text, source) === asking
    return (isNext || asksForWords(asking)) && mayAnswerInOtherWords(text, asking)
  }

  /** Whether the words are typed below a task's question, or said after the user has heard it last. */
  const followsQuestion = (text: string, source: 'voice' | 'typed') =>
    source === 'typed' ? shownAsking() !== undefined : askedLast(text, source)?.status === 'waiting_for_input'

  /** Takes words as the answer to the question that a task has asked, unless they are `isForLater`, which leaves it open. */
  function takeReply(
    text: string,
    source: 'voice' | 'typed',
    isForLater = false,
  ): boolean | Promise<boolean> {
    if (questions.isUp) return false
    const leaveOpen = () => {
      keepCard()
      return true
    }
    // "Great" and "thanks" ask for nothing that would take the place of the card.
    const isRemark = shownAsking() !== undefined && isClosing(text, false)
    const asking = askingNow(text, source) ?? askedEarlier(text)
    if (!asking) {
      const command = commandMeant(text)
      return isRemark ? leaveOpen() : command !== undefined && askAgain(command)
    }
    // "Stop it" is meant for what Jarn has said since. "Never mind" and "no, stop" still answer.
    if (source === 'voice' && questions.hasSaidMore && stopsAsking(text, asking)) return false
    const others = othersAsking(asking)
    const isLast = askedOrShown(text, source) === asking
    const answer = (told: string[], about = asking) => {
      controller.island.islandUpdate({ voiceNotice: '' })
      recent.recordConversationTurn('user', text, source)
      void attempt(() => passOn(about, told), { about }).then((result) => {
        tell(result)
        const next = about !== asking && isLast && stillAsking(asking)
        if (!next) return
        noteQuestion(next)
        // An "okay" may be meant for what came of the other answer.
        questions.hasSaidMore = true
      })
      return true
    }
    // Who has signed in says so with an "okay", too, and the task looks for itself.
    if (isForLater && isLast && asking.signIn?.state !== 'showing') {
      // The next "okay" answers this task, so its card takes the place of another one's.
      const isOtherUp = (shownAsking()?.id ?? asking.id) !== asking.id
      if (isOtherUp && asking.heldCommand && askAgain(asking)) return true
      if (isOtherUp) noteShown(asking)
      return leaveOpen()
    }
    const open = taskQuestionOf(asking)
    if (!open) {
      if (plainReply(text) === 'wait') return true
      const isAnswer = isLast && answersFreely(text, asking, source)
      if (!needsReading(text, asking, source)) return isAnswer ? answer([text]) : isRemark && leaveOpen()
      const choices = [ANSWERS_THIS, NEEDS_A_MOMENT, ...others.keys()]
      const asked = { question: asking.question ?? '', choices, said: text }
      return controller.readChoice(asked).then((choice) => {
        if (choice === 1) return leaveOpen()
        const isTaken = choice === undefined ? isAnswer : choice !== null
        return isTaken ? answer([text], others.get(choices[choice ?? 0]!)) : isRemark && leaveOpen()
      })
    }
    if (saysSignedIn(text, asking)) return answer([SIGN_IN_CHOICES.done])
    const take = (reading: ReplyReading): boolean => {
      const other = reading.kind === 'choice' && others.get(reading.choice)
      if (other) return answer([text], other)
      if (reading.kind === 'choice') return answer(toldTask(asking, reading.choice, text))
      if (reading.kind === 'needs-yes') showBelowCard(NEEDS_YES_LINE)
      return (reading.kind !== 'other' || isRemark) && leaveOpen()
    }
    const plain = readPlainly(text, open)
    if (plain) return take(plain)
    const choices = [...open.choices, ...others.keys()]
    return (
      !stopsAsking(text, asking) && readByModel(text, { ...open, choices }, controller.readChoice).then(take)
    )
  }

  /** The end of a longer question would be cut off, and with it the end of the command. */
  const canAskAboutCommand = ({ question = '', dismissedAt, crew }: BackgroundTask) =>
    !questions.isUp && !task.active && !dismissedAt && !crew && question.length <= QUESTION_MAX

  /** Shows the question about a command as a card that only its own reply answers. Returns false when it can't be shown. */
  function askAboutCommand(asking: BackgroundTask): boolean {
    const open = asking.heldCommand && canAskAboutCommand(asking) ? taskQuestionOf(asking) : null
    if (!open) return false
    const [yes, no, ...also] = open.choices as [string, string, ...string[]]
    let others = othersAsking(asking)
    /** Another task may have asked since the card came up. */
    const alsoMeant = () => {
      others = othersAsking(asking)
      return [...also, ...others.keys()]
    }
    const onExpired = () => {
      openCommand = undefined
      session.endGuideSession()
    }
    const card = {
      ...open,
      choices: [yes, no],
      also: alsoMeant,
      spoken: '',
      operationId: operationId('background', asking.id),
      onExpired,
    }
    askUser(card, (choice, reply) => {
      const signedIn = tasks.find((each) => isWaiting(each) && saysSignedIn(reply, each))
      const other = signedIn ?? others.get(choice)
      openCommand = other && { asking, isCovered: true }
      if (other)
        return attempt(() => passOn(other, [signedIn ? SIGN_IN_CHOICES.done : reply]), { about: other })
      if (!readPlainly(reply, open) && stopsAsking(reply, asking)) return stop([asking])
      if (open.choices.includes(choice))
        return attempt(() => passOn(asking, toldTask(asking, choice, reply)), { about: asking })
      openCommand = { asking, isCovered: true }
      // "Great" and "thanks" ask for nothing that would take the place of the card.
      if (isClosing(reply, false) && askAgain(asking)) return Promise.resolve(null)
      if (takesAskBack(reply)) openCommand = undefined
      return null
    })
    openCommand = { asking, isCovered: false }
    return true
  }

  /** Shows the card about a command again, such as once the answer that took its place has closed. */
  function askAgain(command = openCommand?.isCovered ? openCommand.asking : undefined): boolean {
    const asking = command && stillAsking(command)
    return asking !== undefined && askAboutCommand(asking)
  }

  /** Shows the question that has waited longest. */
  function showNextQuestion(): boolean {
    if (questions.isUp || task.getState().active || shownAsking()) return false
    for (const [id, asking] of openCards) {
      const next = stillAsking(asking)
      if (next && isWaiting(next)) {
        delivery.showTaskCard(next)
        // It may still tell that the task waits.
        controller.island.islandUpdate({ voiceNotice: '' })
        noteCard(next)
        return true
      }
      openCards.delete(id)
    }
    return false
  }

  const askWhenFree = () => askAgain() || showNextQuestion()

  /**
   * The command that a plain yes or no may mean: its card is up, but nobody has read it out. The reply settles nothing,
   * because it may mean something else, but it brings up the question. So does a yes after an answer that took its place.
   */
  function commandMeant(words: string): BackgroundTask | undefined {
    const shown = shownAsking()
    const covered =
      openCommand?.isCovered && task.getState().phase === 'finished' ? openCommand.asking : undefined
    const asking = shown?.heldCommand ? shown : covered
    const open = asking && !deps.intake.jarnAsked() ? taskQuestionOf(asking) : null
    const reading = open && readPlainly(words, open)
    const isMeant = reading?.kind === 'choice' && (asking === shown || reading.choice === open?.choices[0])
    return isMeant ? asking : undefined
  }

  function mayAnswer(words: string): boolean {
    const asking = askingNow(words, 'voice')
    if (!asking) return false
    const isAnswer = taskQuestionOf(asking) !== null || answersFreely(words, asking, 'voice')
    return isAnswer || needsReading(words, asking, 'voice')
  }

  const isAboutTasks = (ask: string) =>
    talkOf(ask, task.active) !== null || forgetMachineAsk(ask) !== null || router.canHandle(ask)

  offers.backgroundDelegation = {
    hintBackgroundTrigger: router.hintTrigger,
    showsQuestion: () => shownAsking() !== undefined,
  }
  const release = releaseAll(
    // Whatever takes the place of the card changes the state.
    task.onStateChange(() => {
      shownId = undefined
    }),
    task.onBegin(() => {
      if (openCommand) openCommand.isCovered = true
      askedIn = jarn.lastUserFrontmostApp().catch(() => '')
    }),
    controller.onTeardown(() => {
      noteClosed(shownId)
      if (openCommand?.isCovered) return
      noteClosed(openCommand?.asking.id)
      openCommand = undefined
    }),
    session.addQueuedQuestion(askWhenFree),
    jarn.onIslandDismissed(() => {
      noteClosed(shownId)
      shownId = undefined
      if (!session.promisedAnswer?.()) askWhenFree()
    }),
    work.follow(sync),
    deps.intake.claims.register(
      'latest-question',
      (text, source, isForLater) => followsQuestion(text, source) && takeReply(text, source, isForLater),
    ),
    deps.intake.claims.register(
      'task-question',
      (text, source, isForLater) => !followsQuestion(text, source) && takeReply(text, source, isForLater),
    ),
    delivery.onOutcomeSpoken((spoken) => {
      const about = tasks.find(({ id }) => operationId('background', id) === spoken)
      if (about?.status === 'waiting_for_input') noteQuestion(about)
      else questions.hasSaidMore = true
    }),
    controller.askClaims.register('background-tasks', {
      besideTask(ask, source) {
        if (questions.isUp) return false
        // What is typed below a task's card is about that task.
        if (source === 'typed' && shownId) questions.hasSaidMore = false
        // "Finish that in the background"
        if (task.active && backgroundGoalIsDeictic(backgroundMarkerSplit(ask)?.goal ?? '')) {
          void handOver(ask, source)
          return true
        }
        if (!task.active && stopAsking(ask, source)) return true
        if (!isAboutTasks(ask)) return false
        // Otherwise the live voice line would take "how is it going?" for small talk.
        if (!task.active) void controller.start(ask, { source })
        else {
          void answerBeside(ask, source)
          // "Stop everything" means the running ask too.
          if (isInterruptWord(ask) && !spokenOf(ask)) controller.stop()
        }
        return true
      },
      async asTask(run) {
        const told = await answerAsk(task.userAsk, task.taskAskId)
        if (told === undefined) return false
        if (told) tell(told, run)
        else if (!task.stale(run)) task.active = false
        telemetry.routeLog('background', told ? 'answer' : 'question')
        telemetry.finalizeTask(
          'background',
          told ? (told.ok === false ? 'error' : 'done') : 'needs_input',
          {},
          run,
        )
        return true
      },
    }),
    () => {
      offers.backgroundDelegation = null
    },
  )
  return {
    release,
    /** Whether a heard turn must not be left to the voice model. */
    concerns: (words: string): boolean => isAboutTasks(words) || mayAnswer(words),
    /** Hands the words to the task that has asked before something else was said, if they answer it. */
    takeLateAnswer: (words: string): boolean | Promise<boolean> =>
      askedEarlier(words) !== undefined && takeReply(words, 'voice'),
  }
}
