import { randomUUID } from 'node:crypto'
import { yesOrNo } from '../../../shared/replies/plain-reply.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { pause } from '../../../shared/util/pause.ts'
import { createSerialQueue } from '../../../shared/util/serial-queue.ts'
import type { PhoneEvent } from '../phone-event.ts'
import type { Screenshot } from '../screen/capture.ts'
import type { LastAnswer } from './answer-card.ts'
import type { Desk, DeskAsk, DeskQuestion } from './desk.ts'
import { type FrontApp, pageHost, placeOf } from './place.ts'

const POLL_MS = 500
const TITLE_MAX = 60
/** A text that starts no ask was answered in passing, for example by the voice line. */
const POLLS_WITHOUT_ASK = 13
/** An ask that the phone's words start again does so at once. A later one is the user's at the computer. */
const RESTART_MS = 10_000
/** By then the model has read a reply that is not plain. One such as "wait" leaves the question up. */
const REPLY_READ_MS = 5000
const STOP_WAIT_MS = 10_000
const QUESTION_WAITS = 4
const QUESTION_WAIT_MS = 400
const CARD_WAITS_MS = [150, 600, 600]

const BUSY = 'Jarn is busy with another task on this computer right now. Try again in a moment.'
const BUSY_FOR_ANSWER = 'Jarn got busy with another task, so that answer was not sent. Try again in a moment.'
const NOT_READY = "Jarn isn't ready on this computer yet. Open Jarn and try again."
const ASKS_FOR_MORE = 'Jarn needs a bit more from you to continue. What should it do?'
const STILL_RUNS = 'That task could not be stopped and still runs on this computer'

type RunStatus = 'done' | 'failed' | 'cancelled'

interface Run {
  id: string
  /** When the text was handed to the character window. */
  handedOverAt: number
  /** Undefined until the character window has begun it. */
  ask?: DeskAsk
  pollsWithoutAsk: number
  /** When the phone last added something, or replied more than a yes or no, with which the ask may start again. */
  nudgedAt: number
  /** Such a reply may be answered in an ask of its own, after which the first one goes on. */
  mayGoOn: boolean
  /** When the phone last replied to a question. */
  repliedAt: number
  /** The ask has ended on a question. */
  isAwaiting: boolean
  /** What "user.answer" answers. */
  question?: { id: string; asked: DeskQuestion }
  /** The last question, step and line that the phone was sent. */
  asked?: DeskQuestion
  action: string
  line: string
  hasSaid: boolean
  step?: string
  front: FrontApp | null
  isCancelled: boolean
  stopSentAt?: number
}

export interface PhoneRunsDeps {
  desk: Desk
  lastAnswer: LastAnswer
  emit(event: PhoneEvent): void
  /** Returns null when it is unknown or Jarn itself. Never rejects. */
  front(): Promise<FrontApp | null>
  /** Hands the text to the character window as a typed ask. Returns false when the window is not ready. */
  submitAsk(text: string): boolean
  /** The same for a reply to the question on the island. */
  submitReply(text: string): boolean
  /** Stops the running ask, as the user's stop does. */
  stopAsk(): void
  /** Never rejects. */
  screenshot(): Promise<Screenshot | null>
}

const newId = (prefix: string) => `${prefix}-${randomUUID()}`

function summaryOf(outcome: string): string | undefined {
  if (outcome === 'gave_up') return "Jarn couldn't finish that and gave up"
  return outcome ? `Jarn stopped (${outcome.replaceAll('_', ' ')})` : undefined
}

/** Runs the asks of the phones in the character window, one at a time, and reports them to the phones. */
export function createPhoneRuns(deps: PhoneRunsDeps) {
  const { desk, lastAnswer } = deps
  const inTurn = createSerialQueue()
  let run: Run | undefined
  let ending: Promise<void> = Promise.resolve()
  let latestId = ''
  /** The run of an account that has signed out. The phones of the next one get nothing of it. */
  let forgottenId = ''
  let accountChanges = 0

  function emit(event: PhoneEvent & { runId: string }): void {
    if (event.runId !== forgottenId) deps.emit(event)
  }

  const say = (runId: string, text: string) => emit({ type: 'assistant.text', id: newId('t'), runId, text })

  function closeStep(mine: Run, status: 'done' | 'failed' = 'done'): void {
    if (mine.step) emit({ type: 'step.end', id: mine.step, runId: mine.id, status })
    mine.step = undefined
  }

  function openStep(mine: Run, label: string, front?: FrontApp | null): void {
    closeStep(mine)
    mine.step = newId('step')
    emit({ type: 'step.start', id: mine.step, runId: mine.id, label, app: front?.name })
  }

  async function sendScreenshot(mine: Run, caption: string, isWanted = () => true): Promise<void> {
    const picture = await deps.screenshot()
    if (!picture || !isWanted()) return
    const { url, where } = picture
    const full = where ? `${caption} · ${where}` : caption
    emit({ type: 'screenshot', id: newId('img'), runId: mine.id, url, caption: full })
  }

  function endRun(status: RunStatus, summary?: string): Promise<void> {
    const mine = run
    run = undefined
    if (mine) ending = closeRun(mine, status, summary)
    return ending
  }

  async function closeRun(mine: Run, status: RunStatus, summary?: string): Promise<void> {
    const { id, handedOverAt, front } = mine
    closeStep(mine, status === 'done' ? 'done' : 'failed')
    let answer = lastAnswer.cardSince(handedOverAt)
    for (const wait of CARD_WAITS_MS) {
      if (answer) break
      await pause(wait)
      answer = lastAnswer.cardSince(handedOverAt)
    }
    if (answer) emit({ type: 'assistant.answer', id: newId('ans'), runId: id, answer })
    else if (!mine.hasSaid && status === 'failed')
      say(id, summary ? `${summary}.` : "Jarn couldn't finish that.")
    else if (!mine.hasSaid && status === 'done') {
      const place = placeOf(front).replace(' · ', ' is on ')
      say(id, place ? `Done. ${place}.` : 'Done.')
    }
    await sendScreenshot(mine, 'Your screen now')
    emit({ type: 'run.end', runId: id, status, summary })
  }

  function refuse({ id }: Run, line: string, summary?: string): void {
    say(id, line)
    emit({ type: 'run.end', runId: id, status: 'failed', summary })
  }

  /** An ask that has just ended is reported first. */
  async function untilReported(): Promise<void> {
    if (run) run.ask ??= desk.askSince(run.handedOverAt)
    while (run && !run.isAwaiting && run.ask?.outcome !== undefined) await pause(POLL_MS)
  }

  function startRun(text: string): Promise<void> {
    const asked = accountChanges
    return inTurn(() => startNow(text, () => asked === accountChanges))
  }

  async function startNow(text: string, isSameAccount: () => boolean): Promise<void> {
    await untilReported()
    // A run whose ask goes on is neither ended nor replaced.
    const isBusy = desk.isBusy() || (run !== undefined && !run.isAwaiting)
    if (!isBusy) await endRun('cancelled')
    const front = await deps.front()
    if (!isSameAccount()) return
    const mine: Run = {
      id: newId('run'),
      handedOverAt: Date.now(),
      pollsWithoutAsk: 0,
      nudgedAt: Number.NEGATIVE_INFINITY,
      mayGoOn: false,
      repliedAt: Number.POSITIVE_INFINITY,
      isAwaiting: false,
      action: '',
      line: '',
      hasSaid: false,
      front,
      isCancelled: false,
    }
    emit({ type: 'run.start', runId: mine.id, title: cutCharsSafe(text, TITLE_MAX) })
    if (isBusy || desk.isBusy()) return refuse(mine, BUSY, 'Jarn was busy')
    if (!deps.submitAsk(text)) return refuse(mine, NOT_READY)
    run = mine
    latestId = mine.id
    void poll(mine)
  }

  async function poll(mine: Run): Promise<void> {
    while (run === mine) {
      await pause(POLL_MS)
      if (run !== mine || mine.isAwaiting) continue
      await tickOnce(mine).catch((error) =>
        console.warn(`[phone-companion] following a run failed: ${messageOf(error)}`),
      )
    }
  }

  async function tickOnce(mine: Run): Promise<void> {
    const front = await deps.front()
    if (run !== mine || mine.isAwaiting) return
    mine.ask ??= desk.askSince(mine.handedOverAt)
    const next = desk.latestAsk()
    if (mine.ask?.outcome === 'superseded') {
      if (next && next.startedAt - mine.nudgedAt < RESTART_MS) mine.ask = next
      mine.nudgedAt = Number.NEGATIVE_INFINITY
    } else if (mine.ask?.outcome === 'done' && mine.mayGoOn && desk.isBusy()) {
      mine.ask = next
      mine.mayGoOn = false
    }
    if (mine.ask?.outcome !== undefined) return followEnd(mine, mine.ask.outcome)
    if (mine.isCancelled && mine.ask) return stopAsk(mine)
    if (mine.ask) showStep(mine, front)
    await showQuestion(mine)
    if (run !== mine || mine.ask || mine.question) return
    mine.pollsWithoutAsk += 1
    if (mine.pollsWithoutAsk < POLLS_WITHOUT_ASK) return
    sayLine(mine)
    void endRun(mine.isCancelled ? 'cancelled' : 'done')
  }

  function showStep(mine: Run, front: FrontApp | null): void {
    const action = desk.action()
    const place = placeOf(front)
    const hasMoved = mine.front !== null && place !== '' && place !== placeOf(mine.front)
    // The question on the island is its own event.
    if (action && action !== mine.action && !desk.question().text) openStep(mine, action, front)
    else if (hasMoved) {
      const host = pageHost(front)
      openStep(mine, host ? `Opened ${host}` : `Switched to ${front?.name}`, front)
    } else if (!mine.step) openStep(mine, 'Thinking')
    mine.action = action
    mine.front = front ?? mine.front
  }

  function sendQuestion(mine: Run, asked: DeskQuestion): void {
    mine.question = { id: newId('q'), asked }
    emit({ type: 'question', id: mine.question.id, runId: mine.id, ...asked })
  }

  async function showQuestion(mine: Run): Promise<void> {
    const asked = desk.question()
    const at = desk.questionAt()
    // On a busy computer, the character window may not have got the reply yet.
    const isStillUp = !mine.question && at >= mine.repliedAt && Date.now() - at >= REPLY_READ_MS
    if (asked === mine.asked && !isStillUp) return
    mine.asked = asked
    mine.question = undefined
    if (!asked.text) return
    const isOpen = () => run === mine && desk.question() === asked
    await sendScreenshot(mine, 'What Jarn is looking at', isOpen)
    if (isOpen()) sendQuestion(mine, asked)
  }

  /** Sends Jarn's last line, unless the phone has it as a step or gets it with the answer or the question. */
  function sayLine(mine: Run): void {
    const line = desk.lineSince(mine.handedOverAt)
    const isKnown = line === mine.line || line === mine.action
    if (!line || isKnown || desk.question().text || lastAnswer.cardSince(mine.handedOverAt)) return
    mine.line = line
    mine.hasSaid = true
    say(mine.id, line)
  }

  async function followEnd(mine: Run, outcome: string): Promise<void> {
    if (!desk.isBusy()) sayLine(mine)
    if (outcome === 'done') return void endRun('done')
    if (mine.isCancelled || outcome === 'aborted' || outcome === 'superseded') return void endRun('cancelled')
    // An ask that has acted before it asks back ends as "gave_up".
    if (outcome === 'needs_input' || (outcome === 'gave_up' && desk.question().text)) return awaitAnswer(mine)
    void endRun('failed', summaryOf(outcome))
  }

  async function awaitAnswer(mine: Run): Promise<void> {
    await showQuestion(mine)
    for (let wait = 0; wait < QUESTION_WAITS && !mine.question; wait++) {
      await pause(QUESTION_WAIT_MS)
      await showQuestion(mine)
    }
    if (run !== mine) return
    if (mine.isCancelled) return void endRun('cancelled')
    if (!mine.question) sendQuestion(mine, { text: mine.line || ASKS_FOR_MORE, choices: [] })
    openStep(mine, 'Waiting for your answer')
    mine.isAwaiting = true
  }

  /** The run ends as cancelled only once the ask has ended. */
  function stopAsk(mine: Run): void {
    if (mine.stopSentAt === undefined) {
      mine.stopSentAt = Date.now()
      deps.stopAsk()
    } else if (Date.now() - mine.stopSentAt >= STOP_WAIT_MS) void endRun('failed', STILL_RUNS)
  }

  /** Returns a line for the phone when the reply was not handed over. The question then stays open. */
  function handReply(mine: Run, asked: DeskQuestion, reply: string): string | undefined {
    const shown = desk.question()
    const isUp = shown === asked
    const hasEnded = mine.ask?.outcome !== undefined
    // Another ask's question must neither get this reply nor be replaced by it.
    const isBlocked = mine.isAwaiting ? desk.isBusy() || (!isUp && shown.text !== '') : hasEnded || !isUp
    if (isBlocked) return BUSY_FOR_ANSWER
    const handedOverAt = Date.now()
    if (!(isUp ? deps.submitReply(reply) : deps.submitAsk(reply))) return NOT_READY
    mine.question = undefined
    mine.repliedAt = handedOverAt
    mine.mayGoOn = !mine.isAwaiting && yesOrNo(reply, asked) === null
    if (mine.mayGoOn) mine.nudgedAt = handedOverAt
    if (mine.isAwaiting) {
      Object.assign(mine, { ask: undefined, handedOverAt, pollsWithoutAsk: 0, isAwaiting: false })
      openStep(mine, 'Thinking')
    }
    return undefined
  }

  return {
    /** Resolves when the ask is handed over or refused. */
    startRun,

    /** Also stops an ask that the character window has not begun yet, as soon as it does. */
    cancel: () =>
      inTurn(() => {
        if (!run || run.isCancelled) return
        if (run.isAwaiting) return endRun('cancelled')
        run.isCancelled = true
        run.ask ??= desk.askSince(run.handedOverAt)
        if (run.ask && run.ask.outcome === undefined) stopAsk(run)
      }),

    /** Call when the account changes. */
    forget(): void {
      accountChanges += 1
      run = undefined
      forgottenId = latestId
    },

    /** Takes the user's own words, or else the choice with this number, counted from 0. */
    async answer(questionId: unknown, text: unknown, choice: unknown): Promise<void> {
      await untilReported()
      const mine = run
      if (!mine?.question || questionId !== mine.question.id) return
      const { asked } = mine.question
      const reply =
        typeof text === 'string' && text ? text : asked.choices[Number.parseInt(String(choice), 10)]
      const refusal = reply && handReply(mine, asked, reply)
      if (refusal) say(mine.id, refusal)
    },

    /** Steers the running ask, or starts a run when there is none. */
    async nudge(text: string): Promise<void> {
      if (!run) return startRun(text)
      if (run.ask && run.ask.outcome === undefined && deps.submitAsk(text)) run.nudgedAt = Date.now()
    },
  }
}
