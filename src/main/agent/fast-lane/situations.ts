/*
 * Cuts a full situation down to what one kind of fast call needs. Each of the three builders
 * starts from a bare situation that names the tools the call may use, then lays its own fields
 * over it. answerSituation carries the least, firstSituation adds what can be opened, and
 * fastSituation adds calendar, services and longer history, but with shortened texts. They build
 * new objects and leave the given situation unchanged.
 */
import type { EventRow, SessionRow, Situation, ThreadEntry } from '../../../shared/loop/situation.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { placesForModel } from '../loop/fitting/places-for-model.ts'
import { withShortTexts } from '../loop/history/thread-entry.ts'
import { bareSituation } from '../situation/bare-situation.ts'

const FAST_TITLE_MAX = 80
const FAST_URL_MAX = 160
const FAST_FOCUS_MAX = 6
const FAST_PLACES_MAX = 24
const FIRST_PLACES_MAX = 12
const ROWS_PER_ENTRY = 4
const WINDOWS_SHELLS = {
  powershell: 'the default; join commands with ";", read variables as $env:NAME',
  cmd: 'join commands with "&&", read variables as %NAME%',
  wsl: 'Linux syntax; drive C: is /mnt/c',
}

const cut = (text: string | undefined, max: number): string => cutCharsSafe(text ?? '', max)
/**
 * The session fields that both the first call and the one-step call need; each adds its own extras
 * to them.
 */
const sessionCore = ({ id, kind, app, state, cwd, project, front }: SessionRow) => ({
  id,
  kind,
  app,
  state,
  ...presentFields({ cwd, project, front }),
})

/** For a call that may only answer. */
export const answerSituation = ({ ask_id, ask, now, tz, always }: Situation): Situation => ({
  ...bareSituation(ask_id, ask, ['answer'], now),
  ...presentFields({ tz, always }),
})

/** For the call that names the first thing to open. */
export function firstSituation({
  ask_id,
  ask,
  now,
  front,
  windows,
  tabs,
  apps,
  sessions,
  thread,
  places,
  always,
}: Situation): Situation {
  // The spread comes first, so the fields below replace the bare ones. Rows of windows and tabs
  // pass through uncut here, unlike in fastSituation.
  return {
    ...bareSituation(ask_id, ask, ['open'], now),
    front,
    windows,
    tabs,
    apps,
    sessions: sessions.map((row) => ({
      ...sessionCore(row),
      ...presentFields({ title: row.title, window: row.window }),
    })),
    thread: thread.slice(-3).map((entry) => {
      // Takes the visuals out of the entry, and the outputs are emptied as well, so history
      // reaches this call as short text only.
      const { visuals: _, ...short } = withShortTexts(entry)
      return { ...short, outputs: [] }
    }),
    ...presentFields({ always, places: placesForModel(ask.said, places).slice(0, FIRST_PLACES_MAX) }),
  }
}

/**
 * Attendees are emptied rather than left out, which keeps the shape of an event row. No event
 * stays undefined.
 */
const fastEvent = (event?: EventRow) =>
  event && { ...event, title: cut(event.title, FAST_TITLE_MAX), attendees: [] }

function fastThreadEntry({
  ask_id,
  at,
  said,
  status,
  steps,
  outputs,
  spoken,
  question,
  answer,
  focus,
}: ThreadEntry): ThreadEntry {
  // Lists its fields by name, so a field added to ThreadEntry stays out until it is added here.
  // What was spoken or answered gets 2000 characters, against 200 for what was said or asked, and
  // a blank answer is not cut but passed on as empty.
  return {
    ask_id,
    at,
    said: cut(said, 200),
    status,
    steps: steps.slice(0, ROWS_PER_ENTRY).map(({ tool, state, target }) => ({
      tool,
      state,
      ...presentFields({ target: cut(target, FAST_URL_MAX) }),
    })),
    outputs: outputs.slice(0, ROWS_PER_ENTRY),
    ...presentFields({
      spoken: cut(spoken, 2000),
      question: cut(question, 200),
      answer: answer?.trim() && cut(answer, 2000),
      focus: focus?.slice(0, ROWS_PER_ENTRY),
    }),
  }
}

/** For the one-step call, which may open, answer, or read a connected service. */
export function fastSituation(situation: Situation): Situation & { shells?: typeof WINDOWS_SHELLS } {
  const { ask_id, ask, now, front, calendar, apps, near_names, habits, ai_env, os, always } = situation
  // Decides both the tool list and the service rows, so the call never sees services without the
  // tool to read them.
  const hasServices = situation.tools.includes('service')
  const title = (row: { title?: string }) => cut(row.title, FAST_TITLE_MAX)
  // Window rows are copied field by field, but tab rows are spread, so a new tab field goes along
  // by itself. Services that write, or that have nothing in hot, are left out. Places are chosen
  // for the ask before the cut to 24, so the cut follows the order of that choice.
  return {
    ...bareSituation(ask_id, ask, hasServices ? ['open', 'answer', 'service'] : ['open', 'answer'], now),
    front: {
      app: front.app,
      ...presentFields({ window: front.window, title: title(front), url: cut(front.url, FAST_URL_MAX) }),
    },
    windows: situation.windows.map((row) => ({
      id: row.id,
      app: row.app,
      title: title(row),
      on_screen: row.on_screen,
      ...presentFields({ front: row.front }),
    })),
    tabs: situation.tabs.map(({ url, ...row }) => ({
      ...row,
      title: title(row),
      ...presentFields({ url: cut(url, FAST_URL_MAX) }),
    })),
    sessions: situation.sessions.map((row) => ({
      ...sessionCore(row),
      ...presentFields({
        title: title(row),
        doing: cut(row.doing, FAST_TITLE_MAX),
        asks: row.asks,
        title_stale: row.title_stale,
      }),
    })),
    apps,
    calendar: presentFields({ now: fastEvent(calendar.now), next: fastEvent(calendar.next) }),
    thread: situation.thread.slice(-8).map(fastThreadEntry),
    services: hasServices ? situation.services.filter(({ write, hot }) => !write && hot.length > 0) : [],
    ...presentFields({
      focus: situation.focus?.slice(0, FAST_FOCUS_MAX),
      places: placesForModel(ask.said, situation.places).slice(0, FAST_PLACES_MAX),
      near_names,
      habits,
      ai_env,
      always,
      os,
      shells: os === 'windows' && WINDOWS_SHELLS,
    }),
  }
}
