/*
 * Keeps the questions that wait for the user and settles each with an answer or a reason for
 * having none. A question is stored under its id with a timer and sent to the page. The page
 * reports back through presented, answer or dismissed, and the shared map ties these calls to the
 * waiting promise. One timer limits the wait in the queue, and presented replaces it with another
 * that limits the time on screen.
 */
import {
  SETUP_QUEUE_MAX_MS,
  type SetupAnswer,
  type SetupQuestion,
} from '../../../shared/coding/setup-steps.ts'
import { stripEmDashes } from './phrases.ts'

const QUESTION_CHARS = 200
const QUEUE_SLACK_MS = 5000
/** The page takes a question down itself when its time is over. */
const SHOWN_BACKSTOP_MS = 10_000

/** What a reply means to the question that it answers. Undefined when it is about something else. */
export type Interpret<Value> = (reply: string) => { value: Value; line?: string } | undefined

/**
 * The value is null unless why is 'answer'. 'timeout' also stands for questions that were
 * dismissed or cleared.
 */
export interface Outcome<Value> {
  value: Value | null
  why: 'answer' | 'unclaimed' | 'timeout'
}

export interface QuestionDeps {
  now(): number
  /** Sends the question to the page that asks it. */
  ask(question: SetupQuestion): void
  /** Brings the island onto the screen. */
  ensureVisible(reason: string): Promise<{ visible: boolean; detail: string }>
  log(line: string): void
}

interface Pending {
  question: SetupQuestion
  timer: NodeJS.Timeout
  shown: boolean
  settle(outcome: Outcome<unknown>): void
  interpret: Interpret<unknown>
}

export type SetupQuestions = ReturnType<typeof createSetupQuestions>

/** The questions that the setup steps have put to the user. */
export function createSetupQuestions({ now, ask, ensureVisible, log }: QuestionDeps) {
  const pending = new Map<string, Pending>()
  let count = 0

  // Every way to settle a question goes through here. Removing the entry first means that a late
  // timer or second reply finds nothing, so a question is settled at most once.
  function take(id: string): Pending | undefined {
    const entry = pending.get(id)
    pending.delete(id)
    clearTimeout(entry?.timer)
    return entry
  }

  const expire = (id: string) => take(id)?.settle({ value: null, why: 'timeout' })

  function dropUnseen(id: string): void {
    log(`question ${id} was never shown (queued past ${SETUP_QUEUE_MAX_MS / 1000}s); dropped`)
    expire(id)
  }

  return {
    question<Value>(
      { text, choices, holdMs }: { text: string; choices: string[]; holdMs: number },
      interpret: Interpret<Value>,
    ): Promise<Outcome<Value>> {
      const id = `ss${++count}-${now().toString(36)}`
      const question = {
        id,
        choices,
        holdMs,
        question: stripEmDashes(text).slice(0, QUESTION_CHARS),
        speak: true,
      }
      return new Promise((resolve) => {
        // Stored before ask is called, so that even an immediate report from the page finds its
        // entry. The timer is unreferenced and doesn't keep the process alive.
        pending.set(id, {
          question,
          shown: false,
          timer: setTimeout(dropUnseen, SETUP_QUEUE_MAX_MS + QUEUE_SLACK_MS, id).unref(),
          settle: resolve as Pending['settle'],
          interpret,
        })
        ask(question)
      })
    },

    /** The question's time runs only while the user can see it. */
    async presented(id: string): Promise<{ visible: boolean }> {
      const entry = pending.get(id)
      if (!entry || entry.shown) return { visible: false }
      // Set before the wait below, so that a repeated report can't start a second timer.
      entry.shown = true
      clearTimeout(entry.timer)
      const start = now()
      const { visible, detail } = await ensureVisible('setup-steps question').catch(() => ({
        visible: false,
        detail: 'check failed',
      }))
      // The question may have been answered or cleared during the wait, and then needs no new
      // timer.
      if (!pending.has(id)) return { visible }
      const { holdMs } = entry.question
      const seconds = Math.round(holdMs / 1000)
      log(
        visible
          ? `question ${id} visible on the notch after ${now() - start}ms (${detail}); holding ${seconds}s from now`
          : `question ${id} did NOT reach the screen (${detail}); holding ${seconds}s anyway`,
      )
      entry.timer = setTimeout(expire, holdMs + SHOWN_BACKSTOP_MS, id).unref()
      return { visible }
    },

    answer(id: string, reply: string): SetupAnswer {
      const entry = take(id)
      const meaning = entry?.interpret(reply)
      // A reply about something else also ends the question, as 'unclaimed', and the caller learns
      // that the reply was not used.
      entry?.settle(meaning ? { value: meaning.value, why: 'answer' } : { value: null, why: 'unclaimed' })
      return meaning ? { claimed: true, ...(meaning.line && { line: meaning.line }) } : { claimed: false }
    },

    dismissed(id: string): void {
      // A dismissal counts only after presented; a question still in the queue stays there.
      if (pending.get(id)?.shown) expire(id)
    },

    clear(): void {
      for (const id of [...pending.keys()]) expire(id)
    },
  }
}
