/*
 * Plays short conversations with the character window and checks where the words end up: at the
 * planner, the running ask, a background task, a timer or a card. `openBesideTask` opens a window
 * beside one running task and keeps the state that the turns change. A row of the table lists
 * turns, which are awaited one after the other, and `outcome` then sums up what the window has
 * sent out. Order matters within a row: the voice, a mute or a reading has to be set up before the
 * words that depend on it. The tests after the table look at the island and at the spoken lines
 * instead.
 */
import { expect, it, vi } from 'vitest'
import { tempStorage } from '../../../main/daily/stored-file.testing.ts'
import { TimerStore } from '../../../main/daily/timers/timer-store.ts'
import { userTurnsOfAsk } from '../../../shared/asks/ask-turns.ts'
import { type OperationStatus, operationId } from '../../../shared/daily/operations.ts'
import { CONNECTORS_IPC } from '../../../shared/ipc/connectors.ts'
import { NOTIFY_IPC, OPERATIONS_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { MAILBOX_IPC } from '../../../shared/ipc/mailbox.ts'
import type { ConfirmCard } from '../../../shared/loop/events.ts'
import { mailboxTaskId } from '../../../shared/mailbox/messages.ts'
import {
  ANSWERS_THIS,
  answersOther,
  DURING_ASK,
  NEEDS_A_MOMENT,
} from '../../../shared/replies/read-choices.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { openWindow } from './app.testing.ts'

/**
 * The groups of channels that `main.answer`, `main.emit` and `main.calls` take as their first
 * argument. A handler under another group than the one the window calls would not be found.
 */
const { background, connectors, island, permissions, voice } = IPC_DOMAIN
/**
 * An offer that an answer can carry as `next`. `line` is what the island shows, and `ask` is what
 * goes out once the user accepts. A row in which "yes" takes up the offer therefore expects 'list
 * the sights of Lima' among its asks, while 'yes' among them means that the offer was passed over.
 */
const SIGHTS = { ask: 'list the sights of Lima', line: 'Want the main sights?' }

/** The character window with a timer store, while a background task works on the shop. */
async function openBesideTask() {
  // `change` replaces this list as a whole, and the list handler below reads the variable when it
  // is called, so a later request gets the tasks as they are by then. The id 'shop' is also the
  // default of `change` and the one id that `outcome` leaves out of its texts.
  let tasks: BackgroundTask[] = [
    {
      id: 'shop',
      kind: 'agent-task',
      provider: 'jarn',
      title: 'Sort the shop list',
      goal: 'sort the shop list',
      projectPath: '/code/shop',
      projectName: 'shop',
      status: 'running',
      summary: '',
      steps: [],
      createdAt: new Date().toISOString(),
      updatedAt: new Date().toISOString(),
    },
  ]
  const page = await openWindow((main) => {
    main.answer(background, 'jarn:backgroundTasks:list', () => tasks)
    main.answer(background, 'jarn:crew:list', () => [])
    // Canceling is recorded but has no effect on `tasks`: the task stays 'running' in the list.
    // `outcome` reads the recorded calls, so a row sees that the task was to be canceled without
    // the list having to change.
    main.answer(background, 'jarn:backgroundTasks:cancel', () => true)
    // The answer is reported as delivered, yet the task keeps its question and status. A row in
    // which the task has to move on after its answer adds `goesOn`, which sends the update.
    main.answer(background, MAILBOX_IPC.answer, () => ({ delivered: true, detail: 'The task goes on.' }))
  })
  // Tells whether the user has the island closed. `closeIsland` sets it, and it falls back to
  // false as soon as the window asks to show the island, so `closesIsland` holds until something
  // comes up again.
  let closed = false
  let showsPage = false
  // The island's handlers are added once `openWindow` is done, unlike those above, because the one
  // for peeking reads `page`, which does not exist before then.
  page.main.answer(island, 'jarn:island:show', () => {
    closed = false
    return true
  })
  // What the window learns when it looks at the island. `showsAnswer` is there only while the
  // island has an answer. Its `taskId` is that of the background result on show, and undefined
  // when the answer belongs to no task. This lets a row tell a question on show from one that
  // merely waits.
  page.main.answer(island, 'jarn:island:peek', () => ({
    closed,
    showsPage,
    ...(page.island().answer && { showsAnswer: { taskId: page.island().backgroundResult?.id } }),
  }))
  // A real store, so that setting, changing and canceling a timer work as in the app, with its
  // file in a temporary place. `onFire` does nothing: a timer that runs out here is not announced.
  // Rows that need the voice to say so use `hearsNotice`, whose timer never was in this store.
  const timers = new TimerStore({ storagePath: tempStorage().storagePath, onFire() {} })
  // The window reaches the timers through these three methods, which are put over those that
  // `openWindow` has left on `window.jarn`. They share the one store whose `live()` is counted in
  // `outcome`.
  Object.assign(window.jarn, {
    setTimer: async (request: Parameters<TimerStore['set']>[0]) => timers.set(request),
    cancelTimer: async (which: Parameters<TimerStore['cancel']>[0]) => timers.cancel(which),
    listTimers: async () => timers.live(),
  })
  return {
    ...page,
    closeIsland() {
      // Sends no event. The window finds out at its next peek.
      closed = true
    },
    /** The user opens or closes a page of the panel. */
    turnPage(opens: boolean) {
      // Only the answer to the next peek changes. Closing a page takes an event as well, which
      // `closesPage` sends after this.
      showsPage = opens
    },
    /** Another id than that of the shop begins another task. */
    async change(fields: Partial<BackgroundTask>, id = 'shop') {
      // The changed task moves to the end of the list, since the others are put before it. The
      // first place thus goes to the task that was changed least recently.
      const others = tasks.filter((task) => task.id !== id)
      // A new id starts as a copy of the first task with `fields` laid over it, so
      // `goesOn('tests')` gives a running task with the title and goal of the shop. The copy also
      // takes over a question or a held command that the first task has at that moment. Rows that
      // need a plain second task begin it before the shop asks for its command. The list never
      // gets empty, as each change puts one task back, which is why `tasks[0]!` holds.
      tasks = [...others, { ...(tasks.find((task) => task.id === id) ?? tasks[0]!), id, ...fields }]
      // The update carries the whole list, not just the changed task. The wait after it lets the
      // window react before the next turn.
      page.main.emit(background, 'jarn:backgroundTasks:update', tasks)
      await page.wait()
    },
    /** What has come of the dialogue. Members that say nothing are left out. */
    outcome() {
      // An ask that was changed on the way holds several turns of the user, which are joined:
      // 'write to my landlord' changed by 'in German' reads 'write to my landlord + in German'. If
      // no turns are found, the join gives an empty text and the whole ask is shown in its place.
      const asks = page.requests().map(({ said }) => userTurnsOfAsk(said).join(' + ') || said)
      // The arguments of the calls become one flat list of ids. ['shop'] turns into 'canceled' and
      // ['tests'] into 'tests canceled'. A second cancel of the shop would give 'shop,canceled',
      // so a row that expects one cancel fails on two.
      const canceled = page.main.calls(background, 'jarn:backgroundTasks:cancel').flat()
      // An answer to the shop is given by its words alone, one to another task or to a service
      // with its mailbox id in front, as in 'background:tests SQLite' or 'connector:w1 yes'. A row
      // can thus tell an answer that reached the wrong task.
      const answered = page.main
        .calls(background, MAILBOX_IPC.answer)
        .map(([id, text]) => (id === mailboxTaskId('background', 'shop') ? text : `${id} ${text}`))
      // Words can also reach a task through its controls, with the text in the third argument. A
      // control call without that argument would throw in the next line.
      const more = page.main.calls(background, 'jarn:backgroundTasks:control')
      // Answers from the mailbox come first and the texts of the controls after them, whatever
      // order they were sent in. Within each of the two the order of sending is kept, which rows
      // with several answers rely on.
      const told = [...answered, ...more.map(([, , input]) => (input as { text: string }).text)]
      // What the user decided on the cards of the running ask: true for a yes, false for a no.
      // Answers to the tasks and services are not among them but in `told`.
      const verdicts = page.verdicts().map(({ yes }) => yes)
      // Leaving out what is empty makes each effect count. `{}` says that no ask, timer, stop,
      // cancel, answer or verdict came of the dialogue, and an effect that a row does not name
      // adds a member and fails it.
      return {
        ...(asks.length > 0 && { asks }),
        ...(timers.live().length > 0 && { timers: timers.live().length }),
        ...(page.stops().length > 0 && { stopped: page.stops().length }),
        ...(canceled.length > 0 && { task: `${canceled} canceled`.replace('shop ', '') }),
        ...(told.length > 0 && { told }),
        ...(verdicts.length > 0 && { verdicts }),
      }
    },
  }
}

/**
 * Taken from `openBesideTask` rather than from the window's own helper, so that turns also see
 * `change`, `closeIsland`, `turnPage` and `outcome`.
 */
type Page = Awaited<ReturnType<typeof openBesideTask>>
/** Words that are typed into the ask field, or what happens meanwhile. */
type Turn = string | ((page: Page) => unknown)

/**
 * Takes minutes: `waits(15)` is 900,000 ms, and `waits(0.05)` is 3000 ms, as long as the helpers
 * below give the voice to speak.
 */
const waits = (minutes: number) => (page: Page) => page.wait(minutes * 60_000)
/**
 * Speech without the keys being held for a question, which is read differently from typed words.
 * After an offer on show and a question that was read out, `says('yes')` answers the question,
 * which was heard last, while a typed 'yes' takes the offer it stands below. Choosing the wrong
 * form in a row tests another rule.
 */
const says = (words: string) => async (page: Page) => {
  page.app.intake.submitAsk(words)
  await page.wait()
}
/** Said while the keys are held for the question on show. */
const saysToQuestion = (words: string) => async (page: Page) => {
  // `answering` marks the words as meant for the question on show. It matters most for commands:
  // with the computer muted and a command waiting, `says('yes')` does not let it run, but
  // `saysToQuestion('yes')` after that does.
  page.app.intake.submitAsk(words, { answering: true })
  await page.wait()
}
/** Said on the line to the voice. */
const tellsVoice = (words: string) => async (page: Page) => {
  // Takes the line that was opened last. An earlier turn must have brought the voice to open one,
  // so rows put `withVoice` and something to talk about before this. With no line the call of
  // `hear` throws.
  const line = page.voice.lines.at(-1)!
  await page.wait(1000)
  // Not awaited, because the voice's own reply comes only at the end of this turn. The wait
  // between the two gives the window time to act on the words before the voice says anything.
  void line.hear(words)
  await page.wait()
  line.say('Okay.')
}
/**
 * Goes through the reply to a card instead of the ask field that a plain string uses. It stands
 * for the press of a button such as "No" as well as for words typed below the card. The promise is
 * returned, so the next turn starts once the reply has been handled.
 */
const replies = (words: string) => (page: Page) => page.reply(words)
/**
 * Shows the answer of the running ask and then ends that ask. An ask stays running until this
 * turn: after 'tidy my desktop' without `answers`, the words that follow are said beside or to a
 * running ask. `extras` can add an offer, as in `{ next: SIGHTS }`.
 */
const answers = (text: string, extras?: Parameters<Page['answer']>[1]) => async (page: Page) => {
  page.answer(text, extras)
  await page.end({ mode: 'answer' })
}
/**
 * The shop's question arrives as an update of the task alone, with no outcome for the voice.
 * `asksAloud` is the form that is also to be read out.
 */
const asks = (question: string) => (page: Page) => page.change({ status: 'waiting_for_input', question })
/** The task has its answer. */
const goesOn = (taskId: string) => (page: Page) =>
  page.change({ status: 'running', question: undefined }, taskId)
/** The voice says what the hub tells of the task, unless the computer is muted. */
async function hearsOutcome(page: Page, taskId: string, status: OperationStatus, text: string) {
  // The outcome is tied to its task by `operationId`, and its own id is made of the status and the
  // task, such as 'waiting_for_input of shop'. The title can be the same for each task, since
  // `change` copies it from the first one. `as const` keeps values such as 'speak' and 'pending'
  // as literals.
  const outcome = {
    id: `${status} of ${taskId}`,
    operationId: operationId('background', taskId),
    kind: 'background-task',
    status,
    title: 'Sort the shop list',
    text,
    spoken: text,
    voice: 'speak',
    at: Date.now(),
    state: 'pending',
  } as const
  // Holds this outcome and no earlier ones, so that a second task's question does not bring the
  // first one along again.
  const snapshot = { operations: [], outcomes: [outcome], available: 1, delivered: 0 }
  page.main.emit(background, OPERATIONS_IPC.update, snapshot)
  // Three seconds for the voice to say the text. Whether it does depends on the rest of the row: a
  // message that waits for a verdict holds the question back until it is answered.
  await page.wait(3000)
}
/**
 * The task is set to waiting before the outcome arrives, so the window already knows the question
 * when it is to be spoken. The same `question` goes into both, which is what lets a row look for
 * it on the island as well as in the spoken lines.
 */
const asksAloud =
  (question: string, taskId = 'shop') =>
  async (page: Page) => {
    await page.change({ status: 'waiting_for_input', question }, taskId)
    await hearsOutcome(page, taskId, 'waiting_for_input', question)
  }
/**
 * Clears the question along with the change to 'completed', as the new task may be a copy of one
 * that still asks. The spoken text is the same for each task, so an "okay" after it belongs to
 * this result and to no question.
 */
const hearsResult = (taskId: string) => async (page: Page) => {
  await page.change({ status: 'completed', question: undefined }, taskId)
  await hearsOutcome(page, taskId, 'completed', 'The tests pass.')
}
/** The voice says a single line, such as the end of a timer. */
const hearsNotice = async (page: Page) => {
  // A bare line that belongs to no task and asks nothing. An "okay" said next is taken as a reply
  // to it, and the question that was asked before needs another one. This is what the rows about
  // "the end of the timer" rest on.
  page.main.emit(background, NOTIFY_IPC.speak, 'Your 45 second timer is done.')
  await page.wait(3000)
}
/** The voice says that a command in a terminal has ended. */
const hearsCommandEnd = async (page: Page) => {
  // Like the end of a timer, this is news that asks nothing, but it comes over a channel of its
  // own. The row with it checks that an "okay" is held back from a waiting command here too.
  page.main.emit(background, 'jarn:terminalWatch:update', [
    { id: 'build', status: 'completed', line: 'The build is done.', where: 'shop', announce: true },
  ])
  await page.wait(3000)
}
/**
 * Searches what has been spoken on each line since the start of the row. With `isSaid` false it
 * shows that the question has not been read out so far, so its place among the turns is part of
 * the check. The question may be part of a longer sentence.
 */
const hasAsked = (question: string, isSaid: boolean) => (page: Page) => {
  const lines = page.voice.lines.flatMap((line) => line.spoken())
  expect(lines.some((line) => line.includes(question))).toBe(isSaid)
}
const withVoice = (page: Page) => {
  // Lets the voice connect. It comes first in the rows that use it, as a question or notice sent
  // earlier would meet a voice that is not there yet.
  page.voice.outcome = 'connect'
}
const closesIsland = (page: Page) => page.closeIsland()
/**
 * The volume stays at 50, so the mute flag alone says that nobody hears the voice. Rows use it to
 * tell a question that was merely shown, or not even that, from one that was heard.
 */
const mutesComputer = (page: Page) =>
  page.main.answer(voice, 'jarn:audio:outputState', () => ({ muted: true, volume: 50 }))
const closesAnswer = async (page: Page) => {
  // Tells the window that the card or answer on the island is gone. A question or command that had
  // to wait can then come up, so the next turn may meet another card than the one that was closed.
  page.main.emit(island, 'guide:dismissed')
  await page.wait()
}
/** The user closes the card on show. */
const closesCard = async (page: Page) => {
  // The stop comes before the news that the island is free. The rows with this turn expect no
  // `stopped`, as their ask, if there is one, has had its answer by then.
  page.stop()
  await closesAnswer(page)
}
const opensPage = (page: Page) => page.turnPage(true)
const closesPage = async (page: Page) => {
  // The flag changes before the event, so that a window that looks at the island because of the
  // event finds the page gone and can bring up the waiting question.
  page.turnPage(false)
  await closesAnswer(page)
}
/** The model never replies. */
const readsNothing = () => void vi.spyOn(window.jarn.route, 'call').mockReturnValue(new Promise(() => {}))
/** What the model reads from the next words that are not plain. */
const reads = (choice: string) => (page: Page) => page.readings.push(choice)
/**
 * The card belongs to the running ask, so a row starts one first, as with 'write to Anna'. The
 * user's decision on it appears under `verdicts`.
 */
const shows = (card: Partial<ConfirmCard>) => (page: Page) => page.showCard(card)
/**
 * Can be answered by a plain yes or no, so even an "okay" may decide it without a reading. That
 * makes it the question for the rows about which of several things a yes is meant for.
 */
const DRAFTS = 'Shall I delete 14 drafts?'
/**
 * Asks for words, as do `HOURS` and `FORMAT`. A reply such as 'SQLite' is no plain yes or no, so
 * rows first queue a reading like `ANSWERS_THIS` to say how it is understood. An "okay" does not
 * settle such a question.
 */
const DATABASE = 'Which database should the tests use?'
const HOURS = 'Where should the hours go?'
const FORMAT = 'Should it be a PDF or a CSV file?'
/**
 * An ordinary ask for the planner that has nothing to do with the tasks. Rows put it between a
 * question and its reply to see whether the question still counts afterward.
 */
const PERU = 'what is the capital of Peru?'
/**
 * The sign-in is only offered here, with a choice between the user's browser and skipping it. A
 * "yes" is therefore passed on as the chosen step, 'Sign in in Arc', and not as the word itself.
 */
const SIGN_IN = {
  question: 'a.example needs you to sign in. Want to sign in in Arc?',
  signIn: { state: 'offered', host: 'a.example', app: 'Arc', options: ['user-browser', 'skip'] },
} satisfies Partial<BackgroundTask>
const showsSignIn = (page: Page, taskId?: string) =>
  page.change(
    {
      status: 'waiting_for_input',
      question: 'Sign in to a.example in the window I opened.',
      signIn: { state: 'showing', host: 'a.example' },
      heldCommand: undefined,
    },
    taskId,
  )
/** Jarn offers to connect Linear. */
const offersLinear = async (page: Page) => {
  // The service has to be in the list before the user asks for it in the next step. The ask is met
  // with an offer and does not reach the planner, so the row with this turn expects no `asks`.
  page.main.answer(connectors, CONNECTORS_IPC.list, () => [
    { service: 'linear', name: 'Linear', icon: 'linear', group: 'planning' },
  ])
  await page.ask('connect Linear')
}
/**
 * The card of a service, compared as a whole with `writeConfirm` on the island. Its id comes back
 * in the outcome as 'connector:w1 yes'.
 */
const ISSUE = { id: 'w1', summary: 'The printer is broken' }
/**
 * A service asks through the mailbox, not as a background task or as a card of the running ask.
 * The id of the card makes the `taskId`, so two cards can be told apart: with 'w1' and 'w2' sent
 * one after the other, the told text shows which of them the yes has reached.
 */
const asksToCreate = (card: typeof ISSUE) => (page: Page) =>
  page.main.emit(background, MAILBOX_IPC.message, {
    id: card.id,
    seq: 1,
    at: 0,
    taskId: `connector:${card.id}`,
    source: 'connector',
    kind: 'question',
    text: `Create issue in Tracker? ${card.summary}`,
    data: { card },
  })
const asksToCreateIssue = asksToCreate(ISSUE)
/** A coding agent has ended its work in a terminal. */
const offersPreview = (page: Page) =>
  page.app.controller.offers.offerSessionNext({ label: 'Open local preview', ask: 'open the preview' })
/** Another task needs to read pages in the user's browser. */
const asksForScripts = (page: Page) =>
  page.main.emit(permissions, 'jarn:browserPage:question', {
    id: 'scripts',
    question: 'May I read pages in Arc?',
    choices: ['Yes', 'No'],
    holdMs: 60_000,
  })
/**
 * Several files at stake call for plain words. 'looks good to me' gives no verdict even when it is
 * read as 'Yes', while 'yes, delete them' does. 'the first one' decides nothing on the card and
 * becomes an ask.
 */
const FILES = shows({ items: ['a.txt', 'b.txt', 'c.txt'] })
/**
 * Sending is less strict than the deletion above: 'looks good to me' is accepted once it is read
 * as 'Yes'. The last test looks for the first sentence of the question, so both have to be changed
 * together.
 */
const MESSAGE = shows({ effect: 'send', question: 'Should I send this to Anna? "I am late"' })
/**
 * The held command makes this more than a question: it takes a plain yes. 'fire away' leaves the
 * outcome empty even though it is read as 'Yes'. The task is told 'Yes' or 'No' and not the user's
 * own word, so 'y' and 'okay' both arrive as 'Yes'.
 */
const PUBLISHES = {
  status: 'waiting_for_input',
  question: 'This task wants to run `npm publish`.',
  heldCommand: { key: 'k', command: 'npm publish', reason: '', verdict: 'ask' },
} satisfies Partial<BackgroundTask>
/**
 * The shop itself holds the command. Rows about a command of another task call `change` with
 * `PUBLISHES` and that task's id.
 */
const publishes = (page: Page) => page.change(PUBLISHES)

// A title completes the sentence "... is meant", and the number after it tells rows with equal
// titles apart. In the first row the timer is set and canceled, so no timer is live and `{}` is
// left. Had "cancel it" gone to the shop, the outcome would be `{ timers: 1, task: 'canceled' }`.
// A reading that a row queues has to stand before the words it is for.
it.each<[string, Turn[], ReturnType<Page['outcome']>]>([
  // "It"
  ['the timer that was set last', ['set a timer for 5 minutes', 'cancel it'], {}],
  ['the timer that was set last, in other words', ['set a timer for 5 minutes', 'forget it'], {}],
  ['the task that was spoken of', ['how is the shop task going?', 'cancel it'], { task: 'canceled' }],
  ['the only work, when nothing was said', ['cancel it'], { task: 'canceled' }],
  [
    'the timer that was set last, after a long silence',
    ['set a timer for 30 minutes', waits(15), 'cancel it'],
    {},
  ],
  [
    'the only work, when it is asked for after a long silence',
    ['play some jazz', answers('Playing jazz.'), waits(15), "how's it going?"],
    { asks: ['play some jazz'] },
  ],
  [
    'the timer that was set last, when a length is said after a long silence',
    ['set a timer for 90 minutes', waits(30), 'add 5 minutes', waits(30), 'delete it'],
    { asks: ['delete it'], timers: 1 },
  ],
  [
    'what is on the screen',
    ['set a timer for 90 minutes', waits(30), 'make it 20'],
    { asks: ['make it 20'], timers: 1 },
  ],
  [
    'the only work, when it is asked for long after a timer has ended',
    ['set a timer for 5 minutes', waits(30), "how's it going?"],
    {},
  ],
  [
    'what the planner did last, after a long silence',
    ['play some jazz', answers('Playing jazz.'), waits(15), 'stop it'],
    { asks: ['play some jazz', 'stop it'] },
  ],
  [
    'what the planner did last',
    ['play some jazz', answers('Playing jazz.'), 'stop it'],
    { asks: ['play some jazz', 'stop it'] },
  ],
  ['the running ask', ['tidy my desktop', 'stop this task'], { asks: ['tidy my desktop'], stopped: 1 }],
  [
    'a named task beside the running ask',
    ['tidy my desktop', 'stop the shop task'],
    { asks: ['tidy my desktop'], task: 'canceled' },
  ],
  [
    'the running ask and the background task',
    ['tidy my desktop', 'stop everything'],
    { asks: ['tidy my desktop'], stopped: 1, task: 'canceled' },
  ],
  [
    'only the background task that was spoken of beside the running ask',
    ['tidy my desktop', "what's running in the background?", 'stop it'],
    { asks: ['tidy my desktop'], task: 'canceled' },
  ],
  [
    'the timer that was set beside the running ask',
    ['tidy my desktop', 'set a timer for 5 minutes', 'cancel it'],
    { asks: ['tidy my desktop'] },
  ],
  [
    'the timer that was set beside the running ask, in a question',
    ['tidy my desktop', 'set a timer for 5 minutes', 'how much is left on it?', 'is it done?', 'scrap it'],
    { asks: ['tidy my desktop'] },
  ],
  [
    'the running ask, again after a timer was canceled beside it',
    ['tidy my desktop', 'set a timer for 5 minutes', 'cancel it', "how's it going?"],
    { asks: ['tidy my desktop'] },
  ],
  [
    'the running ask, when its progress was asked for after that of the background task',
    [
      'tidy my desktop',
      'how is the shop task going?',
      reads(DURING_ASK.progress),
      'and the desktop?',
      'stop it',
    ],
    { asks: ['tidy my desktop'], stopped: 1 },
  ],
  [
    'the timer that was spoken of before the voice was thanked',
    [
      withVoice,
      asksAloud(DATABASE),
      tellsVoice('set a timer for 5 minutes'),
      tellsVoice('thanks'),
      'cancel it',
    ],
    {},
  ],
  [
    'something else than the task that was spoken of three hours ago',
    ['how is the shop task going?', waits(180), 'stop it'],
    { asks: ['stop it'] },
  ],
  [
    'the task that was spoken of three hours ago, when it is asked for or named',
    ['how is the shop task going?', waits(180), "how's it going?", waits(180), 'stop the shop task'],
    { task: 'canceled' },
  ],
  [
    'no task that has ended',
    [
      'how is the shop task going?',
      (page) => page.change({ status: 'completed', spokenSummary: 'The list is sorted.' }),
      'stop it',
      'tell it to sort the other list too',
    ],
    { asks: ['stop it', 'tell it to sort the other list too'], stopped: 1 },
  ],
  [
    'all tasks',
    ['set a timer for 5 minutes', "what's running in the background?", 'stop it'],
    { timers: 1, task: 'canceled' },
  ],
  // An answer to a task
  ['the task that asks on show', [asks('Which port, 3000 or 8080?'), '8080'], { told: ['8080'] }],
  [
    'the task that still asks on show',
    [asks('Which port, 3000 or 8080?'), 'wait a moment', waits(15), '8080'],
    { told: ['8080'] },
  ],
  [
    'no task whose question was closed long ago',
    [asks('Shall I delete 14 drafts?'), (page) => page.stop(), waits(15), 'yes'],
    { asks: ['yes'] },
  ],
  [
    'something else than that task',
    [asks('Which port, 3000 or 8080?'), (page) => page.stop(), waits(15), 'stop'],
    { asks: ['stop'] },
  ],
  [
    'an ask of its own, when it is spoken after a long silence',
    [asks('Which port, 3000 or 8080?'), waits(15), says('weather in Berlin')],
    { asks: ['weather in Berlin'] },
  ],
  ['a plain no', [asks('Shall I replace the logo?'), 'no, stop'], { told: ['no, stop'] }],
  [
    'the task that was spoken of',
    [asks('Which port, 3000 or 8080?'), 'how is the shop task going?', '8080'],
    { told: ['8080'] },
  ],
  [
    'an ask of its own after a later answer',
    [asks('Which port, 3000 or 8080?'), 'what is the capital of Peru?', answers('Lima.'), '8080'],
    { asks: ['what is the capital of Peru?', '8080'] },
  ],
  [
    'the task below whose question it is typed',
    [asks(DATABASE), reads(ANSWERS_THIS), 'SQLite'],
    { told: ['SQLite'] },
  ],
  [
    'the task whose question it refers to, when nobody can read the words',
    [asks(DATABASE), readsNothing, 'the database of the shop', waits(1)],
    { told: ['the database of the shop'] },
  ],
  ['an ask of its own below a question', [asks(DATABASE), 'open Notes'], { asks: ['open Notes'] }],
  [
    'music below a question, without a reading',
    [asks(DATABASE), readsNothing, 'play some jazz'],
    { asks: ['play some jazz'] },
  ],
  [
    'the task that has asked, by a spoken order',
    [asks(HOURS), reads(ANSWERS_THIS), says('put them in the footer')],
    { told: ['put them in the footer'] },
  ],
  [
    'the task that has asked, once the user had a moment',
    [asks(DATABASE), reads(NEEDS_A_MOMENT), says('Let me check.'), reads(ANSWERS_THIS), says('SQLite.')],
    { told: ['SQLite.'] },
  ],
  [
    'the task that has asked, after a question about it',
    [asks(DATABASE), "what's the difference?", answers('One is a file.'), reads(ANSWERS_THIS), 'SQLite pls'],
    { asks: ["what's the difference?"], told: ['SQLite pls'] },
  ],
  [
    'the task that has asked, after a chat with the voice',
    [withVoice, asksAloud(DATABASE), tellsVoice('How are you?'), reads(ANSWERS_THIS), tellsVoice('SQLite.')],
    { told: ['SQLite.'] },
  ],
  [
    'the answer, not the deletion that a task asked about before',
    [asks(DRAFTS), 'what is the capital of Peru?', answers('Lima.'), reads(ANSWERS_THIS), 'sounds lovely'],
    { asks: ['what is the capital of Peru?', 'sounds lovely'] },
  ],
  [
    'the question that was read out while an ask runs, which goes on',
    [withVoice, 'write to my landlord', asksAloud(DATABASE), reads(ANSWERS_THIS), 'SQLite'],
    { asks: ['write to my landlord'], told: ['SQLite'] },
  ],
  [
    'the running ask, not the question that was read out',
    [
      withVoice,
      'write to my landlord',
      asksAloud(DATABASE),
      reads(''),
      reads(DURING_ASK.changes),
      says('In Spanish, please.'),
    ],
    { asks: ['write to my landlord', 'write to my landlord + In Spanish, please.'], stopped: 1 },
  ],
  // Two tasks that ask
  [
    'the task that asked aloud, not the one below whose question it is typed',
    [withVoice, asks(HOURS), asksAloud(DATABASE, 'tests'), reads(answersOther(DATABASE)), 'SQLite'],
    { told: ['background:tests SQLite'] },
  ],
  [
    'the task that asked aloud, and then the one on show',
    [withVoice, asks(DRAFTS), asksAloud(DATABASE, 'tests'), reads(answersOther(DATABASE)), 'SQLite', 'yes'],
    { told: ['background:tests SQLite', 'yes'] },
  ],
  [
    'the task that asked first, in speech',
    [withVoice, asksAloud(DATABASE), asksAloud(HOURS, 'page'), reads(answersOther(DATABASE)), says('SQLite')],
    { told: ['SQLite'] },
  ],
  [
    'the task that asked first, and then the one that asked last',
    [
      withVoice,
      asksAloud(DATABASE),
      asksAloud(DRAFTS, 'mail'),
      reads(answersOther(DATABASE)),
      says('SQLite'),
      says('yes'),
    ],
    { told: ['SQLite', 'background:mail yes'] },
  ],
  [
    'the task that asked first, after another ask',
    [
      withVoice,
      asksAloud(DATABASE),
      asksAloud(HOURS, 'page'),
      'what is the capital of Peru?',
      answers('Lima.'),
      reads(answersOther(DATABASE)),
      'SQLite',
    ],
    { asks: ['what is the capital of Peru?'], told: ['SQLite'] },
  ],
  [
    'the task that asked for words, not the command on show, which is then asked about again',
    [
      asks(DATABASE),
      (page) => page.stop(),
      (page) => page.change(PUBLISHES, 'blog'),
      reads(answersOther(DATABASE)),
      'SQLite',
      waits(1),
      replies('Yes'),
    ],
    { told: ['SQLite', 'background:blog Yes'] },
  ],
  [
    'the task that has asked since the card about the command came up, and then the command',
    [
      withVoice,
      goesOn('tests'),
      publishes,
      asksAloud(DATABASE, 'tests'),
      reads(answersOther(DATABASE)),
      replies('SQLite'),
      closesAnswer,
      replies('Yes'),
    ],
    { told: ['background:tests SQLite', 'Yes'] },
  ],
  [
    'the sign-in of another task, not the command on show',
    [
      goesOn('blog'),
      showsSignIn,
      (page) => page.stop(),
      (page) => page.change(PUBLISHES, 'blog'),
      reads('Yes'),
      replies("Yes, I'm done"),
    ],
    { told: ["I'm done"] },
  ],
  [
    'the sign-in on show, not the words that another task asked for aloud',
    [withVoice, goesOn('tests'), showsSignIn, asksAloud(DATABASE, 'tests'), says("I'm done")],
    { told: ["I'm done"] },
  ],
  [
    'no deletion by an "okay" to what Jarn said of another task',
    [
      withVoice,
      asksAloud(DATABASE),
      asksAloud(DRAFTS, 'mail'),
      reads(answersOther(DATABASE)),
      says('SQLite'),
      says('great'),
      says('okay'),
    ],
    { told: ['SQLite'] },
  ],
  [
    'the task that asked for words, after many other asks',
    [
      asks(HOURS),
      ...['7 times 6', '12 times 12', '8 times 9', '3 times 14', '6 times 8'],
      reads(ANSWERS_THIS),
      'in the footer',
    ],
    { told: ['in the footer'] },
  ],
  [
    'the task that asked first, by an order once the other one has its answer',
    [
      withVoice,
      closesIsland,
      asksAloud(DATABASE),
      asksAloud(HOURS, 'page'),
      reads(ANSWERS_THIS),
      says('the footer'),
      goesOn('page'),
      reads(ANSWERS_THIS),
      says('use SQLite'),
    ],
    { told: ['background:page the footer', 'use SQLite'] },
  ],
  [
    'what Jarn said of the other task, and only then the deletion on show',
    [
      withVoice,
      asksAloud(DRAFTS),
      asksAloud(DATABASE, 'tests'),
      reads(ANSWERS_THIS),
      says('SQLite'),
      goesOn('tests'),
      says('okay'),
      says('yes'),
    ],
    { told: ['background:tests SQLite', 'yes'] },
  ],
  [
    'the task that Jarn has just spoken of, not the one on show',
    [
      withVoice,
      asks(HOURS),
      asksAloud(DATABASE, 'tests'),
      reads(ANSWERS_THIS),
      says('SQLite'),
      goesOn('tests'),
      says('how is it going?'),
      says('stop it'),
    ],
    { task: 'tests canceled', told: ['background:tests SQLite'] },
  ],
  [
    'nothing by a remark below a question, which stays',
    [asks(DATABASE), 'great', says('thanks'), reads(ANSWERS_THIS), 'SQLite please'],
    { told: ['SQLite please'] },
  ],
  ['an ask of its own after a question', [asks(DATABASE), says('open Notes')], { asks: ['open Notes'] }],
  [
    'the sign-in on show, also after another ask',
    [showsSignIn, 'what is the capital of Peru?', answers('Lima.'), 'Done'],
    { asks: ['what is the capital of Peru?'], told: ["I'm done"] },
  ],
  [
    'the sign-in on show, also in speech',
    [showsSignIn, 'what is the capital of Peru?', answers('Lima.'), says("I'm in.")],
    { asks: ['what is the capital of Peru?'], told: ["I'm done"] },
  ],
  [
    'the sign-in on show, also in the perfect tense',
    [showsSignIn, 'set a timer for 5 minutes', says("Okay, I've signed in.")],
    { timers: 1, told: ["I'm done"] },
  ],
  [
    'no sign-in after another ask',
    [showsSignIn, 'what is the capital of Peru?', answers('Lima.'), 'yes'],
    { asks: ['what is the capital of Peru?', 'yes'] },
  ],
  [
    'the sign-in that the closed island shows',
    [closesIsland, (page) => page.change({ status: 'waiting_for_input', ...SIGN_IN }), 'yes'],
    { told: ['Sign in in Arc'] },
  ],
  // A yes
  [
    'the question that was read out, not the older offer',
    [
      withVoice,
      'what is the capital of Peru?',
      answers('Lima.', { next: SIGHTS }),
      asksAloud(DRAFTS),
      says('yes'),
    ],
    { asks: ['what is the capital of Peru?'], told: ['yes'] },
  ],
  [
    'the offer on show, when it is typed below it after a question was read out',
    [withVoice, 'what is the capital of Peru?', answers('Lima.', { next: SIGHTS }), asksAloud(DRAFTS), 'yes'],
    { asks: ['what is the capital of Peru?', SIGHTS.ask] },
  ],
  [
    'the question that was read out while the island was closed, also when it is typed',
    [
      withVoice,
      'what is the capital of Peru?',
      answers('Lima.', { next: SIGHTS }),
      closesIsland,
      asksAloud(DRAFTS),
      'yes',
    ],
    { asks: ['what is the capital of Peru?'], told: ['yes'] },
  ],
  [
    'the question that stands on the closed island, though nobody has heard it',
    [withVoice, PERU, answers('Lima.'), mutesComputer, closesIsland, asksAloud(DRAFTS), says('yes')],
    { asks: [PERU], told: ['yes'] },
  ],
  [
    'the question that stands there after Jarn spoke of the task',
    [withVoice, 'how is the shop task going?', mutesComputer, closesIsland, asksAloud(DRAFTS), says('yes')],
    { told: ['yes'] },
  ],
  [
    'no question that nobody has heard or seen',
    [withVoice, PERU, answers('Lima.'), mutesComputer, asksAloud(DRAFTS), says('yes')],
    { asks: [PERU, 'yes'] },
  ],
  // A question that had to wait
  [
    'the task whose question came up once the answer had closed',
    [PERU, answers('Lima.'), asks(DRAFTS), closesCard, 'yes'],
    { asks: [PERU], told: ['yes'] },
  ],
  [
    'the command that was asked about once the answer had closed',
    [PERU, answers('Lima.'), publishes, closesCard, 'yes'],
    { asks: [PERU], told: ['Yes'] },
  ],
  // An "okay" to something else that the voice has said since
  [
    'the end of the timer, and only then the question',
    [withVoice, closesIsland, asksAloud(DRAFTS), hearsNotice, says('okay'), says('thanks'), says('yes')],
    { told: ['yes'] },
  ],
  [
    'a no to the question, also after the end of the timer',
    [withVoice, closesIsland, asksAloud(DRAFTS), hearsNotice, says('no thanks')],
    { told: ['no thanks'] },
  ],
  [
    'the result of another task, and only then the question',
    [withVoice, closesIsland, asksAloud(DRAFTS), hearsResult('tests'), says('okay'), 'okay'],
    { told: ['okay'] },
  ],
  [
    'the end of the timer, and only then the command',
    [
      withVoice,
      closesIsland,
      publishes,
      asksAloud(PUBLISHES.question),
      hearsNotice,
      says('okay'),
      says('yes'),
    ],
    { told: ['Yes'] },
  ],
  [
    'the end of a command in a terminal, and only then the question',
    [
      withVoice,
      closesIsland,
      publishes,
      asksAloud(PUBLISHES.question),
      hearsCommandEnd,
      says('okay'),
      says('yes'),
    ],
    { told: ['Yes'] },
  ],
  [
    'the end of the timer, and not the command whose question stays up',
    [withVoice, publishes, asksAloud(PUBLISHES.question), hearsNotice, saysToQuestion('okay'), replies('No')],
    { told: ['No'] },
  ],
  [
    'the end of the timer, and then the question, which is up again',
    [withVoice, closesIsland, asksAloud(DRAFTS), hearsNotice, says('thanks'), says('okay'), says('okay')],
    { told: ['okay'] },
  ],
  [
    'only the end of the timer, also after a "thanks"',
    [withVoice, closesIsland, asksAloud(DRAFTS), hearsNotice, says('thanks'), says('okay')],
    {},
  ],
  [
    'the end of the timer, and then the command, which is up again',
    [
      withVoice,
      publishes,
      asksAloud(PUBLISHES.question),
      hearsNotice,
      saysToQuestion('thanks'),
      saysToQuestion('okay'),
      saysToQuestion('okay'),
    ],
    { told: ['Yes'] },
  ],
  [
    'the end of the timer, and not the command that is up, though nobody has read it out',
    [withVoice, publishes, hearsNotice, saysToQuestion('okay')],
    {},
  ],
  [
    'the command that came back after the end of the timer, once an answer had closed',
    [
      withVoice,
      publishes,
      asksAloud(PUBLISHES.question),
      hearsNotice,
      PERU,
      answers('Lima.'),
      closesAnswer,
      saysToQuestion('okay'),
    ],
    { asks: [PERU], told: ['Yes'] },
  ],
  [
    'the question that was read out after the end of the timer',
    [withVoice, closesIsland, hearsNotice, asksAloud(DRAFTS), says('okay')],
    { told: ['okay'] },
  ],
  [
    'the question that Jarn has repeated since',
    [withVoice, closesIsland, asksAloud(DRAFTS), hearsNotice, says('how is it going?'), says('okay')],
    { told: ['okay'] },
  ],
  [
    'the question, in words that answer it',
    [withVoice, closesIsland, asksAloud(DATABASE), hearsNotice, reads(ANSWERS_THIS), says('SQLite please')],
    { told: ['SQLite please'] },
  ],
  [
    'the end of the timer, and only then the question, in other languages',
    [withVoice, closesIsland, asksAloud(DRAFTS), hearsNotice, says('Vale.'), hearsNotice, says("D'accord")],
    {},
  ],
  [
    'a yes to the question, in another language',
    [withVoice, closesIsland, asksAloud(DRAFTS), hearsNotice, says('Ja, in Ordnung')],
    { told: ['Ja, in Ordnung'] },
  ],
  [
    'the question that was asked last, though the card of another one was up',
    [
      withVoice,
      asks(HOURS),
      asksAloud(DRAFTS, 'mail'),
      hearsNotice,
      says('okay'),
      (page) => expect(page.island().backgroundResult?.id).toBe('mail'),
      says('okay'),
    ],
    { told: ['background:mail okay'] },
  ],
  [
    'the command that was read out last, whose question comes up in place of another card',
    [
      withVoice,
      asks(HOURS),
      (page) => page.change(PUBLISHES, 'blog'),
      (page) => hearsOutcome(page, 'blog', 'waiting_for_input', PUBLISHES.question),
      hearsNotice,
      says('okay'),
      saysToQuestion('okay'),
    ],
    { told: ['background:blog Yes'] },
  ],
  [
    'the end of the timer, and only then the message',
    [withVoice, 'write to Anna', MESSAGE, hearsNotice, saysToQuestion('Okay.'), saysToQuestion('Okay.')],
    { asks: ['write to Anna'], verdicts: [true] },
  ],
  [
    'the end of the timer, and not the message, also after a "thanks"',
    [withVoice, 'write to Anna', MESSAGE, hearsNotice, saysToQuestion('thanks'), saysToQuestion('okay')],
    { asks: ['write to Anna'] },
  ],
  ...['Yes', 'Send it'].map((words): [string, Turn[], object] => [
    'the message, also after the end of the timer',
    [withVoice, 'write to Anna', MESSAGE, hearsNotice, saysToQuestion(words)],
    { asks: ['write to Anna'], verdicts: [true] },
  ]),
  [
    'the message below which it is typed',
    [withVoice, 'write to Anna', MESSAGE, hearsNotice, replies('okay')],
    { asks: ['write to Anna'], verdicts: [true] },
  ],
  [
    'no message',
    [withVoice, 'write to Anna', MESSAGE, hearsNotice, saysToQuestion('Stop')],
    { asks: ['write to Anna'], verdicts: [false] },
  ],
  [
    'the end of the timer, and only then the card of a service',
    [withVoice, asksToCreateIssue, hearsNotice, says('okay'), says('okay')],
    { told: ['connector:w1 yes'] },
  ],
  [
    'the message on show, and then the task whose question is read out once the message is answered',
    [
      withVoice,
      'write to Anna',
      MESSAGE,
      asksAloud(DRAFTS),
      hasAsked(DRAFTS, false),
      saysToQuestion('yes'),
      waits(0.05),
      hasAsked(DRAFTS, true),
      says('okay'),
    ],
    { asks: ['write to Anna'], verdicts: [true], told: ['okay'] },
  ],
  [
    'the task whose question is read out while an ask runs',
    [withVoice, 'tidy my desktop', asksAloud(DRAFTS), hasAsked(DRAFTS, true), says('yes')],
    { asks: ['tidy my desktop'], told: ['yes'] },
  ],
  [
    'the command that was read out, and then the other task that has asked meanwhile',
    [
      withVoice,
      goesOn('mail'),
      publishes,
      asksAloud(PUBLISHES.question),
      asksAloud(DRAFTS, 'mail'),
      hasAsked(DRAFTS, false),
      saysToQuestion('no'),
      goesOn('shop'),
      waits(0.05),
      says('yes'),
    ],
    { told: ['No', 'background:mail yes'] },
  ],
  [
    'the message, not the card of a service that the ask has taken off the island',
    [withVoice, asksToCreateIssue, 'write to Anna', MESSAGE, saysToQuestion('yes')],
    { asks: ['write to Anna'], verdicts: [true] },
  ],
  [
    'the answer, and the card of a service once it is back',
    [
      withVoice,
      asksToCreateIssue,
      says(PERU),
      answers('Lima.'),
      says('okay'),
      (page) => expect(page.island().writeConfirm).toEqual(ISSUE),
      says('okay'),
    ],
    { asks: [PERU], told: ['connector:w1 yes'] },
  ],
  [
    'the older card of a service, which comes back when the running ask needs one too',
    [
      withVoice,
      asksToCreateIssue,
      says('create an issue for the lamps'),
      asksToCreate({ id: 'w2', summary: 'Order lamps' }),
      (page) => expect(page.island().writeConfirm).toEqual(ISSUE),
      says('yes'),
    ],
    { asks: ['create an issue for the lamps'], told: ['connector:w1 yes'] },
  ],
  [
    'the sign-in that the user has done',
    [withVoice, showsSignIn, hearsNotice, says('okay')],
    { told: ["I'm done"] },
  ],
  [
    'something else than the task, after the end of the timer',
    [withVoice, closesIsland, asksAloud(DATABASE), hearsNotice, says('stop it')],
    { asks: ['stop it'] },
  ],
  [
    'something else than the command that was read out, after the end of the timer',
    [withVoice, closesIsland, publishes, asksAloud(PUBLISHES.question), hearsNotice, says('stop it')],
    { asks: ['stop it'] },
  ],
  [
    'a refusal of the command that was read out, also after the end of the timer',
    [withVoice, closesIsland, publishes, asksAloud(PUBLISHES.question), hearsNotice, says('no, stop')],
    { told: ['No'] },
  ],
  [
    'something else than the task that runs, after the end of the timer',
    [withVoice, hearsNotice, says('stop it')],
    { asks: ['stop it'] },
  ],
  [
    'the task below whose card it is typed, also after the end of the timer',
    [withVoice, 'how is the shop task going?', hearsNotice, 'stop it'],
    { task: 'canceled' },
  ],
  ...(
    [
      [says('stop the task')],
      ['stop it'],
      [says('how is the shop task going?'), says('stop it')],
    ] satisfies Turn[][]
  ).map((turns): [string, Turn[], object] => [
    'the task, also after the end of the timer',
    [withVoice, closesIsland, asksAloud(DATABASE), hearsNotice, ...turns],
    { task: 'canceled' },
  ]),
  // Words that silence the voice
  [
    'the question below which they are typed, which stays up',
    [closesIsland, asks(DRAFTS), 'be quiet', 'okay'],
    { told: ['okay'] },
  ],
  // "Stop" while the question of a task is up
  [
    'something else than the task, also on the line to the voice',
    [
      withVoice,
      closesIsland,
      asksAloud(DATABASE),
      says('Stop'),
      answers('Paused.'),
      closesCard,
      tellsVoice('cancel'),
      answers('Canceled.'),
      closesCard,
      reads(ANSWERS_THIS),
      'SQLite',
    ],
    { asks: ['Stop', 'cancel'], told: ['SQLite'] },
  ],
  ['the task below whose question it is typed', [closesIsland, asks(DATABASE), 'stop'], { task: 'canceled' }],
  ['the task that was spoken of last', [closesIsland, asks(DATABASE), says('stop it')], { task: 'canceled' }],
  [
    'the task that asked last, when another one runs too',
    [goesOn('tests'), closesIsland, asks(DATABASE), says('stop the task')],
    { task: 'canceled' },
  ],
  ['a no', [closesIsland, asks(DRAFTS), says('no, stop')], { told: ['no, stop'] }],
  [
    'a no to the command that was read out',
    [withVoice, closesIsland, publishes, asksAloud(PUBLISHES.question), says('stop')],
    { told: ['No'] },
  ],
  ['a no to the sign-in', [closesIsland, showsSignIn, says('Cancel')], { told: ['Not now'] }],
  // A yes for a command
  [
    'no command whose card came up as the user said yes to an offer',
    [PERU, answers('Lima.', { next: SIGHTS }), publishes, closesCard, says('yes')],
    { asks: [PERU] },
  ],
  [
    'the command, once the yes is said to its question',
    [mutesComputer, closesIsland, publishes, says('yes'), saysToQuestion('yes')],
    { told: ['Yes'] },
  ],
  [
    'the command, once the no is said to its question',
    [mutesComputer, closesIsland, publishes, says('no'), saysToQuestion('no')],
    { told: ['No'] },
  ],
  [
    'the command that was read out',
    [withVoice, closesIsland, publishes, asksAloud(PUBLISHES.question), says('yes')],
    { told: ['Yes'] },
  ],
  [
    'no command whose card the user has closed',
    ['how is the shop task going?', closesIsland, publishes, closesCard, 'yes'],
    { asks: ['yes'] },
  ],
  [
    'the sign-in that is done, though the card about a command is up',
    [closesIsland, publishes, (page) => showsSignIn(page, 'blog'), 'done'],
    { told: ["background:blog I'm done"] },
  ],
  [
    'the task whose question came up once the page of the panel had closed',
    [opensPage, asks(DRAFTS), closesPage, 'yes'],
    { told: ['yes'] },
  ],
  [
    'the task that asked during an ask, once its answer has closed',
    [PERU, asks(DRAFTS), answers('Lima.'), closesCard, 'yes'],
    { asks: [PERU], told: ['yes'] },
  ],
  [
    'the task whose question is back after the ask that was typed below it',
    [closesIsland, asks(DRAFTS), 'open Notes', answers('It is open.'), closesCard, 'yes'],
    { asks: ['open Notes'], told: ['yes'] },
  ],
  [
    'the task whose question is back after another one that the user has closed',
    [closesIsland, asks(DRAFTS), asksForScripts, closesCard, waits(15), 'yes'],
    { told: ['yes'] },
  ],
  [
    'no command whose question the user has heard and closed',
    [withVoice, publishes, asksAloud(PUBLISHES.question), closesCard, 'yes'],
    { asks: ['yes'] },
  ],
  [
    'no command whose question the user has closed after its card',
    [closesIsland, publishes, says('yes'), closesCard, 'yes'],
    { asks: ['yes'] },
  ],
  [
    'the question on show, not the next step of a coding agent',
    [closesIsland, asks(DRAFTS), offersPreview, 'yes'],
    { told: ['yes'] },
  ],
  [
    'the question on show, not the service that Jarn offered to connect before',
    [offersLinear, closesIsland, asks(DRAFTS), 'yes'],
    { told: ['yes'] },
  ],
  [
    'no task whose question the user has closed',
    [asks(DRAFTS), closesCard, PERU, answers('Lima.'), closesCard, 'yes'],
    { asks: [PERU, 'yes'] },
  ],
  [
    'no task that was answered elsewhere meanwhile',
    [PERU, answers('Lima.'), asks(DRAFTS), goesOn('shop'), closesCard, 'yes'],
    { asks: [PERU, 'yes'] },
  ],
  [
    'the task that asked first, and then the one whose question came up next',
    [
      closesIsland,
      asks(DRAFTS),
      (page) => page.change({ status: 'waiting_for_input', question: 'Shall I publish the post?' }, 'blog'),
      'yes',
      goesOn('shop'),
      waits(1),
      'yes',
    ],
    { told: ['yes', 'background:blog yes'] },
  ],
  // An answer in the panel
  [
    'the task whose question the user has just closed',
    [closesIsland, asks(FORMAT), closesCard, reads(ANSWERS_THIS), 'pdf'],
    { told: ['pdf'] },
  ],
  [
    'asks of their own after that question, without a reading',
    [
      asks(FORMAT),
      closesCard,
      readsNothing,
      'play some jazz',
      answers('Playing.'),
      'what time is it in Lima?',
    ],
    { asks: ['play some jazz', 'what time is it in Lima?'] },
  ],
  [
    'the offer on show, not the task that has asked since',
    [
      'what is the capital of Peru?',
      answers('Lima.', { next: SIGHTS }),
      asks('Shall I delete 14 drafts?'),
      'yes',
    ],
    { asks: ['what is the capital of Peru?', SIGHTS.ask] },
  ],
  [
    'the spoken offer, without a voice line',
    ['what is the capital of Peru?', answers('Lima.', { next: SIGHTS }), says('yes')],
    { asks: ['what is the capital of Peru?', SIGHTS.ask] },
  ],
  [
    'the question below which it is typed, not the one that another task asked aloud',
    [withVoice, asks(DRAFTS), asksAloud('Shall I publish the post?', 'blog'), 'yes'],
    { told: ['yes'] },
  ],
  [
    'the offer, in a word that may also close the talk',
    ['what is the capital of Peru?', answers('Lima.', { next: SIGHTS }), reads('Yes'), 'fine'],
    { asks: ['what is the capital of Peru?', SIGHTS.ask] },
  ],
  [
    'the offer, after a moment',
    ['what is the capital of Peru?', answers('Lima.', { next: SIGHTS }), 'hold on', 'yes'],
    { asks: ['what is the capital of Peru?', SIGHTS.ask] },
  ],
  [
    'no offer, but the end of the talk',
    ['what is the capital of Peru?', answers('Lima.', { next: SIGHTS }), reads('No'), "I'm good, thanks"],
    { asks: ['what is the capital of Peru?'] },
  ],
  [
    'an ask about the answer above an offer',
    [
      'what is the capital of Peru?',
      answers('Lima.', { next: SIGHTS }),
      reads('Yes'),
      'how many people live there?',
    ],
    { asks: ['what is the capital of Peru?', 'how many people live there?'] },
  ],
  [
    'all files, by plain words only',
    ['delete my drafts', FILES, reads('Yes'), 'looks good to me', 'yes, delete them'],
    { asks: ['delete my drafts'], verdicts: [true] },
  ],
  [
    'no deletion by "Hm, okay."',
    ['delete my drafts', FILES, reads('Yes'), saysToQuestion('Hm, okay.')],
    { asks: ['delete my drafts'] },
  ],
  [
    'no card, but an ask about it',
    ['delete my drafts', FILES, 'delete this one'],
    { asks: ['delete my drafts', 'delete this one'] },
  ],
  [
    'one of the files, and no card',
    ['delete my drafts', FILES, 'the first one'],
    { asks: ['delete my drafts', 'the first one'] },
  ],
  [
    'the message, in any words',
    ['write to Anna', MESSAGE, reads('Yes'), 'looks good to me'],
    { asks: ['write to Anna'], verdicts: [true] },
  ],
  [
    'the message, after a moment',
    ['write to Anna', MESSAGE, reads(NEEDS_A_MOMENT), "don't send it yet", 'yes'],
    { asks: ['write to Anna'], verdicts: [true] },
  ],
  ['no message', ['write to Anna', MESSAGE, "don't send it"], { asks: ['write to Anna'], verdicts: [false] }],
  [
    'the press on "No", while other words are still being read',
    ['write to Anna', MESSAGE, (page) => void page.reply('looks good to me'), replies('No')],
    { asks: ['write to Anna'], verdicts: [false] },
  ],
  [
    'the command',
    [publishes, reads('Yes'), 'yes, and run the tests'],
    { told: ['Yes', 'yes, and run the tests'] },
  ],
  ['the end of the task that asks for a command', [publishes, 'no, stop the task'], { task: 'canceled' }],
  [
    'the command, in a second yes to its card',
    [publishes, 'what does that do?', answers('It publishes it.'), 'yes, run it', replies('Yes')],
    { asks: ['what does that do?'], told: ['Yes'] },
  ],
  [
    'the music, not the command that was asked about before',
    [publishes, 'play some jazz', answers('Playing jazz.'), 'stop it'],
    { asks: ['play some jazz', 'stop it'] },
  ],
  [
    'what the voice has said, not the command that was asked about before',
    [
      withVoice,
      publishes,
      'play some jazz',
      answers('Playing jazz.'),
      tellsVoice('How are you?'),
      'yes',
      replies('Yes'),
    ],
    { asks: ['play some jazz'] },
  ],
  ['no command without a plain yes', [publishes, reads('Yes'), 'fire away'], {}],
  ['no command by a letter that is no whole reply', [publishes, reads('Yes'), 'y mañana'], {}],
  ['the command, by a letter', [publishes, replies('y')], { told: ['Yes'] }],
  [
    'the command, by a yes to the card that remarks have left up',
    [publishes, replies('cool'), replies('thanks'), replies('Yes')],
    { told: ['Yes'] },
  ],
  // Words for the running ask
  [
    'a change of the running ask, and then another ask',
    ['write to my landlord', reads(DURING_ASK.changes), 'in German', 'I need to check the weather'],
    {
      asks: ['write to my landlord', 'write to my landlord + in German', 'I need to check the weather'],
      stopped: 2,
    },
  ],
  [
    'each of two quick changes',
    [
      'write to my landlord',
      (page) => {
        // Both readings are queued at once because the two messages overlap. They are the same, so
        // it makes no difference which message is read first. Each change stops the ask and starts
        // it again with one more turn, hence two stops and three asks.
        page.readings.push(DURING_ASK.changes, DURING_ASK.changes)
        // Not awaited, so that 'and shorter' is typed while 'in German' is still being dealt with.
        // Awaiting it would make two separate changes, and the row would no longer show that
        // neither is lost.
        void page.ask('in German')
      },
      'and shorter',
      (page) => page.wait(),
    ],
    {
      asks: [
        'write to my landlord',
        'write to my landlord + in German',
        'write to my landlord + in German + and shorter',
      ],
      stopped: 2,
    },
  ],
  [
    'nothing of the running ask, though nobody can read the words',
    [
      'tidy my desktop',
      readsNothing,
      'hello?',
      'are you done?',
      'great',
      "that's fine",
      'hm, okay',
      'ah ok',
      says('Go on.'),
      says('Are you still there?'),
      waits(1),
    ],
    { asks: ['tidy my desktop'] },
  ],
  [
    'a change of the running ask, when Jarn has just asked something',
    [
      'write to my landlord',
      (page) =>
        page.send({ kind: 'say', line: { at: 0, kind: 'step', text: 'Shall I write it in German?' } }),
      reads(DURING_ASK.changes),
      'great',
    ],
    { asks: ['write to my landlord', 'write to my landlord + great'], stopped: 1 },
  ],
  [
    'the end of the running ask, in any words',
    ['tidy my desktop', reads(DURING_ASK.stops), 'drop it'],
    { asks: ['tidy my desktop'], stopped: 1 },
  ],
  [
    'the end of the running ask, and then another ask, said before the first words were read',
    [
      'tidy my desktop',
      (page) => {
        // One reading is enough for two messages: 'drop it' needs to be understood, while 'open
        // Notes' is plainly an ask of its own.
        page.readings.push(DURING_ASK.stops)
        // Left running, so that the next ask arrives before these words have been read. The row
        // expects one stop and then the new ask, so the late reading must not end 'open Notes' as
        // well.
        void page.ask('drop it')
      },
      'open Notes',
    ],
    { asks: ['tidy my desktop', 'open Notes'], stopped: 1 },
  ],
  [
    'one ask with both messages, when nobody can read them',
    ['write to my landlord', readsNothing, 'in German', (page) => page.wait(2000)],
    { asks: ['write to my landlord', 'write to my landlord + in German'], stopped: 1 },
  ],
])('%s is meant (%#)', async (_, turns, outcome) => {
  // A new page for each row, with its own tasks, timers and island, so that no row depends on what
  // another one has left behind.
  const page = await openBesideTask()
  // A string is typed into the ask field and anything else is called with the page. Each turn is
  // awaited before the next, so a turn that is meant to overlap with the following one has to
  // leave its promise unawaited itself.
  for (const turn of turns) await (typeof turn === 'string' ? page.ask(turn) : turn(page))
  // Compared after the last turn, without a further wait. A row whose last effect comes late
  // therefore ends with a wait of its own, such as `waits(1)`.
  expect(page.outcome()).toEqual(outcome)
})

it('shows no more that Jarn thinks when the user has asked for a moment', async () => {
  const page = await openBesideTask()
  await page.ask('what is the capital of Peru?')
  await answers('Lima.', { next: SIGHTS })(page)
  // The end of a capture leaves this on the island.
  void window.jarn.islandUpdate({ transcript: 'hold on', thinking: true })
  // The words ask for time, not for anything to be done. No ask starts that would replace the
  // transcript and the sign of thinking, so they have to be cleared at this point, or the island
  // would go on showing them.
  await says('hold on')(page)
  // Both were set just before, so these values show that they were reset and not merely that they
  // had never been there.
  expect(page.island()).toMatchObject({ transcript: '', thinking: false })
  // The offer has to survive the moment the user takes, as a later "yes" is still meant for it.
  expect(page.island().answer).toContain(SIGHTS.line)
})

// Two ways in which a running ask can put a question to the user: a card that waits for a verdict,
// and a question with which the loop ends its turn. Both have to be asked again, because an "okay"
// to the timer has not answered them and the user may have lost track of them.
it.each([
  ['a card', MESSAGE, 'Should I send this to Anna?'],
  [
    'a question that the loop has read out',
    async (page: Page) => {
      // The loop says the question first and then ends as 'needs_user' with the same text. The
      // line is what the voice reads out, and the end is what leaves the question open for the
      // user. The count of one below shows that the two together are not read out twice.
      page.send({ kind: 'say', line: { at: 0, kind: 'question', text: 'Which Anna do you mean?' } })
      await page.end({ status: 'needs_user', question: 'Which Anna do you mean?' })
    },
    'Which Anna do you mean?',
  ],
])('reads %s out again after an "okay" to the end of a timer', async (_what, asksUser, question) => {
  const page = await openBesideTask()
  // The voice is connected before the ask, and the notice comes after the question, so that the
  // timer is the last thing the user has heard when "okay" is said.
  for (const turn of [withVoice, says('write to Anna'), asksUser, hearsNotice]) await turn(page)
  // Counts over the lines opened so far, as the repeated question may be spoken on another line
  // than the first. A function, because it is needed before and after the reply. It looks for a
  // part of the text, since the card's question goes on after the words searched for.
  const timesAsked = () =>
    page.voice.lines.flatMap((line) => line.spoken()).filter((line) => line.includes(question)).length
  // Makes sure that the question was read out once and that the notice did not repeat it. The
  // second reading can then be put down to the "okay".
  expect(timesAsked()).toBe(1)
  // Even words that are said for the question on show go to the end of the timer first, as that
  // was heard last.
  await saysToQuestion('okay')(page)
  expect(timesAsked()).toBe(2)
  // The question is also still on the island, so the repeated words match what the user sees and
  // the next reply can answer it.
  expect(page.island().question).toContain(question)
})
