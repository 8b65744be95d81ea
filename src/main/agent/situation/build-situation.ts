/*
 * Gathers what is known about the user's computer at the time of an ask and shapes it into one
 * Situation for the planner. `buildSituation` starts the readings together, waits until each has
 * ended or run out of time, and hands the results to `assemble`. The result is first trimmed by
 * relevance to the ask and then fitted to a byte limit. Short ids for windows, tabs and sessions
 * are handed out through a shared `Handles`, which the caller gets back with the situation. If
 * anything throws on the way, a minimal situation with the ask and the tools is returned instead.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { LoopRequest } from '../../../shared/loop/request.ts'
import { SITUATION_PARTS, type Situation, type ThreadEntry } from '../../../shared/loop/situation.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { cutBytes, tailBytes } from '../loop/fitting/byte-cuts.ts'
import { withoutStaleIds } from '../loop/history/focus.ts'
import { withFewOutputs, withoutLooks, withShortTexts } from '../loop/history/thread-entry.ts'
import { Handles } from '../names/handles.ts'
import { bareSituation } from './bare-situation.ts'
import { followedAsks } from './completed-ask.ts'
import { fitBytes } from './ladders/byte-ladder.ts'
import { trimByRelevance } from './ladders/relevance-ladder.ts'
import { LIMITS } from './limits.ts'
import { combinedRead, startPartReads } from './part-reads.ts'
import { eventRow, NEXT_EVENT_WITHIN_MS, pickEvents } from './pieces/calendar.ts'
import { boundContext, serviceRow } from './pieces/context.ts'
import { installedAppNames } from './pieces/installed-apps.ts'
import { boundLocation, coarseLocationMeta } from './pieces/location.ts'
import { nearNameRows } from './pieces/near-names.ts'
import { matchingRecentLinks } from './pieces/recent-links.ts'
import { localIso, localTimezoneLabel, todayWords } from './pieces/time.ts'
import type { LoopInventory, SituationReaders } from './readers.ts'
import { appLists, frontRow, tabRows, windowRows } from './rows/desktop-rows.ts'
import { sessionRows } from './rows/session-rows.ts'

type SituationInput = Pick<
  LoopRequest,
  'ask_id' | 'said' | 'own' | 'via' | 'reading' | 'pointing' | 'follows' | 'places'
> & {
  /** The words by which the parts are chosen: those of the ask, and of the asks that it follows. */
  about?: string
}

/**
 * What the caller already has when the ask arrives. None of it is read under a deadline here.
 */
export interface SituationOptions
  extends Pick<Situation, 'tools' | 'os' | 'meta' | 'habits' | 'threads' | 'saved'> {
  /**
   * Pass the same object for successive asks, or the ids of the last ask can't be resolved.
   * Without it a fresh one is made.
   */
  handles?: Handles
  now?(): number
  aiEnv?: string
  /**
   * Called with the thread after its shortening and the handling of stale ids, not with the thread
   * as it was read.
   */
  focus?(thread: readonly ThreadEntry[]): Situation['focus']
  /** The skill cards that fit the ask and the running applications. */
  skills?(said: string, running: readonly { name: string; bundle?: string }[]): Situation['skills']
  /** When the application started, as ISO text. Short ids in older thread entries belong to another run. */
  launchedAt?: string
}

/** Without the note, the planner would take the text for all that the window holds. */
const SCREEN_CUT_NOTE = '\n(cut here: the window holds more text)'

/** What is known without reading anything. */
function emptySituation(
  input: SituationInput,
  options: SituationOptions,
  nowMs: number,
  zone?: string,
): Situation {
  const { ask_id, said, own, via, reading, pointing, follows } = input
  // `said` and `own` are cut separately, each to the same limit, so a long ask can't fill the
  // situation before anything else is added.
  const ask = {
    said: cutCharsSafe(said, LIMITS.said),
    via,
    ...presentFields({ own: own && cutCharsSafe(own, LIMITS.said), reading, pointing, follows }),
  }
  // Supplies an empty value for each list, which `assemble` then overrides. In the fallback these
  // empty values are what the planner gets.
  return {
    ...bareSituation(ask_id, ask, options.tools, localIso(nowMs, zone)),
    today: todayWords(nowMs, zone),
    ...presentFields({ tz: localTimezoneLabel(nowMs, zone), os: options.os }),
  }
}

/**
 * Starts the readings without awaiting any between them, so a slow one does not delay the start of
 * the next. The first argument of `read` names the time budget that the reading falls under. A
 * reading that fails or runs late comes back as a result with `ok` false and a reason, so one
 * failure does not lose the others.
 */
async function readParts(readers: SituationReaders, about: string, now: () => number) {
  const { read, dispose } = startPartReads(now)
  const reads = {
    front: read('core', readers.front),
    inventory: read('core', readers.inventory),
    thread: read('core', readers.thread, LIMITS.threadAsks),
    screen_text: read('part', readers.screenText),
    frame: read('part', readers.frame),
    termTabs: read('sessions', readers.termTabs),
    shellTabs: read('sessions', readers.shellTabs),
    agentSessions: read('sessions', readers.agentSessions),
    calendar: read('part', readers.events, now(), now() + NEXT_EVENT_WITHIN_MS),
    meeting: read('part', readers.inMeeting),
    memory: read('part', readers.memory, about),
    services: read('part', readers.services),
    terminalTail: read('part', readers.terminalTail),
    git: read('part', readers.git),
    location: read('part', readers.location),
    installedApps: read('part', readers.installedApps),
    recentLinks: read('part', readers.recentLinks),
    context: read('part', readers.context),
  }
  // `dispose` must wait until each reading has settled, as it ends what `startPartReads` set up
  // for them.
  const entries = await Promise.all(Object.entries(reads).map(async ([name, each]) => [name, await each]))
  dispose()
  // `Object.fromEntries` loses which name goes with which type, so the annotation restores it from
  // `reads`.
  const parts: { [Name in keyof typeof reads]: Awaited<(typeof reads)[Name]> } = Object.fromEntries(entries)
  // Three readings feed the session list but are reported as one part. The single results stay
  // available, because `desktopOf` needs to know whether the terminal tabs in particular failed.
  return { ...parts, sessions: combinedRead([parts.termTabs, parts.shellTabs, parts.agentSessions]) }
}

type Parts = Awaited<ReturnType<typeof readParts>>

/**
 * Turns the raw desktop readings into rows and gives their things short ids. The calls change
 * `handles`, so their order matters.
 */
function desktopOf(parts: Parts, handles: Handles, nowMs: number) {
  const inventory = parts.inventory.value ?? { windows: [], browsers: [], apps: [] }
  // A failed read does not mean that the things are gone, so the last ask's ids stay usable.
  if (!parts.inventory.ok) for (const prefix of ['w', 't'] as const) handles.carry(prefix)
  // Session ids depend on the terminal tabs reading here. A failure of the other two session
  // readings does not carry the old ids over.
  if (!parts.termTabs.ok) handles.carry('s')
  const front = frontRow(parts.front.value, handles)
  const terminalTabs = [...(parts.termTabs.value ?? []), ...(parts.shellTabs.value ?? [])]
  // Needs the id of the front window, so `frontRow` comes first. The rows are also needed before
  // the sessions, whose matching looks up each window's process id through `handles`.
  const windows = windowRows(inventory, front.window, handles)
  return {
    front,
    windows,
    tabs: tabRows(inventory, handles),
    sessions: sessionRows(terminalTabs, parts.agentSessions.value ?? [], {
      handles,
      frontApp: front.app,
      frontText: parts.terminalTail.value?.text,
      windows: windows.map(({ id, title }) => ({ id, title, pid: handles.get(id)?.pid })),
      nowMs,
    }),
    ...appLists(inventory),
  }
}

/** The windows tell the bundle ids, which are the same in every language. */
const runningApps = (inventory?: LoopInventory | null) => [
  ...(inventory?.apps ?? []),
  ...(inventory?.windows ?? []).map(({ app, bundle }) => ({ name: app, bundle })),
]

/**
 * Puts the finished readings and the caller's options together, without reading anything more. A
 * failed reading has no value, so each use falls back to an empty list, an empty text or an absent
 * field. Parts are cut here by fixed limits of their own; the total size is dealt with afterwards.
 */
function assemble(
  input: SituationInput,
  parts: Parts,
  options: SituationOptions & { handles: Handles },
  nowMs: number,
): Situation {
  const zone = options.meta?.tz
  // `about` can include the words of earlier asks and chooses applications, links and skills.
  // Similar names are looked up by `input.said` alone, the words of this ask.
  const { about = input.said } = input
  const { now, next } = pickEvents(parts.calendar.value ?? [], nowMs)
  const wholeThread = parts.thread.value ?? []
  // A reply such as "at three" makes sense only with the asks before it, so these keep what was
  // looked at.
  const followed = followedAsks(input.follows, wholeThread)
  // The thread runs from oldest to latest. Each entry but the last gets short texts, and loses
  // what its looks read unless this ask follows it.
  const earlier = wholeThread
    .slice(0, -1)
    .map((entry) => withShortTexts(followed.includes(entry) ? entry : withoutLooks(entry)))
  // The next ask may be about a text that was pasted into the latest one or written for it.
  const thread = withoutStaleIds(withFewOutputs([...earlier, ...wholeThread.slice(-1)]), options.launchedAt)
  const wholeText = parts.screen_text.value ?? ''
  const cutText = cutBytes(wholeText, LIMITS.screenTextBytes)
  // The note is added after the cut, so a cut text is longer than the limit by the length of the
  // note. An empty text also suppresses `frame` further down.
  const screenText = cutText === wholeText ? wholeText : cutText + SCREEN_CUT_NOTE
  // Without an inventory this is empty, so running applications can't be told from the installed
  // ones.
  const running = parts.inventory.value?.apps.map(({ name }) => name) ?? []
  const installed = parts.installedApps.value ?? []
  const desktop = desktopOf(parts, options.handles, nowMs)
  // The order of the spreads matters: the empty defaults come first, and the desktop rows and
  // later fields replace them.
  return {
    ...emptySituation(input, options, nowMs, zone),
    ...desktop,
    calendar: presentFields({
      now: now && eventRow(now.id, now, zone),
      next: next && eventRow(next.id, next, zone),
    }),
    thread,
    memory: parts.memory.value?.rows ?? [],
    services: (parts.services.value ?? []).map(serviceRow),
    manifest: SITUATION_PARTS.map((part) => {
      // Failed parts stay listed with their reason, so that an empty list can be told from one
      // that could not be read.
      const { ok, ms, why } = parts[part]
      return { part, ok, ms, ...(why && { why }) }
    }),
    ...boundContext(parts.context.value ?? {}),
    ...presentFields({
      always: parts.memory.value?.always,
      in_meeting: parts.meeting.value,
      installed_apps: installedAppNames(about, installed, running),
      recent_links: matchingRecentLinks(
        about,
        parts.recentLinks.value ?? [],
        nowMs,
        3,
        parts.front.value?.url,
      ),
      habits: options.habits,
      saved: options.saved,
      threads: options.threads,
      skills: options.skills?.(about, runningApps(parts.inventory.value)),
      ai_env: options.aiEnv,
      near_names: nearNameRows(input.said, { ...desktop, places: input.places, running, installed }),
      focus: options.focus?.(thread),
      places: input.places,
      git: parts.git.value,
      terminal_tail: tailBytes(parts.terminalTail.value?.text ?? '', LIMITS.terminalTailBytes),
      meta: coarseLocationMeta(options.meta),
      location: boundLocation(parts.location.value),
      screen_text: screenText,
      frame: screenText && parts.frame.value,
    }),
  }
}

/** Reads the user's surroundings, each part under a deadline, and fits them into a size limit. Never rejects. */
export async function buildSituation(
  input: SituationInput,
  readers: SituationReaders,
  options: SituationOptions,
): Promise<{ handles: Handles; situation: Situation }> {
  // Taken before the `try`, so the fallback returns the same handles, including ids given out
  // before the failure.
  const { handles = new Handles(), now = Date.now } = options
  // One moment serves for the local time, the events and the ages, so they agree even if the
  // readings take long.
  const nowMs = now()
  try {
    const parts = await readParts(readers, input.about ?? input.said, now)
    // The main thread handles other events before the next long piece of work.
    await sleep(0)
    // Includes the text that the user is reading, since an ask like "explain this" says little by
    // itself. The cut bounds the work of matching.
    const query = cutCharsSafe(`${input.about ?? input.said} ${input.reading ?? ''}`, 1000)
    // Relevance goes first, so that what the ask is about has the best chance to remain when
    // `fitBytes` enforces the limit.
    const situation = trimByRelevance(assemble(input, parts, { ...options, handles }, nowMs), query)
    return { handles, situation: fitBytes(situation, query) }
  } catch (error) {
    console.warn(`[jarn-loop] the situation could not be built: ${messageOf(error)}`)
    // The failure may lie in any part, so each one is reported as failed, even if its reading
    // succeeded.
    const manifest = SITUATION_PARTS.map((part) => ({ part, ok: false, ms: 0, why: 'error' as const }))
    // An unknown zone may be what failed.
    const zone = localTimezoneLabel(nowMs, options.meta?.tz) ? options.meta?.tz : undefined
    // Builds on the input and options alone, so malformed readings can't make it fail a second
    // time. The size limit still applies, because the ask itself may be long.
    return { handles, situation: fitBytes({ ...emptySituation(input, options, nowMs, zone), manifest }) }
  }
}
