import { settledWithin } from '../../../shared/util/settled-within.ts'
import {
  answerScreenSection,
  type CurrentScreen,
  earlierNowSection,
  type PrivateSkip,
  privateSkipNote,
  type ScreenTimelineEntry,
  SEED_MAX_CHARS,
  SEED_MAX_STATES,
} from './timeline-sections.ts'

interface TimelineReply {
  enabled: boolean
  /** The main process's clock. */
  now: number
}

export interface ScreenHistoryDeps {
  /** Whether the user lets asks use the screen timeline. */
  screenTimelineOn(): boolean
  /** Sends that setting to the main process. */
  syncScreenTimeline(): void
  recentScreens(
    count: number,
  ): Promise<TimelineReply & { entries: ScreenTimelineEntry[]; privateSkip?: PrivateSkip }>
  lastTaskEnd(): Promise<TimelineReply & { mark?: { at: number }; entry?: ScreenTimelineEntry }>
  describeTimelineState(entry: ScreenTimelineEntry): string
}

/** What an answer may say of the screen. */
export interface AnswerScreen {
  current?: CurrentScreen
  /** Whether a screenshot goes with the request. */
  attached: boolean
}

const SEED_TIMELINE_WAIT_MS = 250
const TASK_END_FRESH_MS = 10 * 60_000
const SEEDED_HISTORY_MAX = 2800
const TIMELINE_OFF_NOTE =
  'SCREEN TIMELINE: off. Jarn keeps no record of earlier screens. If the user asks what was on screen before, say that plainly.'

/** An overlong history keeps its newest part. */
function withSeed(history: string, seed: string): string {
  const end = seed.slice(0, SEED_MAX_CHARS)
  const room = Math.max(0, SEEDED_HISTORY_MAX - end.length - 2)
  return [history.slice(Math.max(0, history.length - room)), end].filter(Boolean).join('\n\n')
}

/** Adds what the screen showed before to the history that goes with a request. */
export function createScreenHistory(deps: ScreenHistoryDeps) {
  async function earlierNowText(): Promise<string> {
    if (!deps.screenTimelineOn()) return ''
    deps.syncScreenTimeline()
    const recent = await settledWithin(() => deps.recentScreens(SEED_MAX_STATES), SEED_TIMELINE_WAIT_MS, null)
    if (!recent?.enabled) return ''
    const { entries, now, privateSkip } = recent
    return [earlierNowSection(entries, now), privateSkipNote(privateSkip, now)].filter(Boolean).join('\n')
  }

  async function lastTaskEndText(): Promise<string> {
    const { mark, entry, now } = await deps.lastTaskEnd()
    const elapsed = now - (mark?.at ?? Number.NaN)
    if (!entry || !(elapsed >= 0 && elapsed <= TASK_END_FRESH_MS)) return ''
    return `Last observed task end (historical context, not the current screen):\n${deps.describeTimelineState(entry)}`
  }

  async function answerSeed(history: string, { current, attached }: AnswerScreen): Promise<string> {
    const section = answerScreenSection(current, attached, await earlierNowText(), Date.now())
    return withSeed(history, deps.screenTimelineOn() ? section : `${section}\n${TIMELINE_OFF_NOTE}`)
  }

  return {
    earlierNowText,
    answerSeed,

    async seedScreenTimelineHistory(history: string, answerScreen?: AnswerScreen): Promise<string> {
      if (answerScreen) return answerSeed(history, answerScreen)
      if (!deps.screenTimelineOn()) return history
      const seed = await settledWithin(
        async () => (await earlierNowText()) || (await lastTaskEndText()),
        SEED_TIMELINE_WAIT_MS,
        null,
      )
      // The user may have switched it off meanwhile.
      return seed && deps.screenTimelineOn() ? withSeed(history, seed) : history
    },
  }
}

export type ScreenHistory = ReturnType<typeof createScreenHistory>
