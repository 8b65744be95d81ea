import type { Platform } from '../../../../platform/platform.ts'
import type { LoopRequest } from '../../../../shared/loop/request.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { relevantSkills } from '../../../../shared/ranking/relevant-skills.ts'
import { maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { attempt } from '../../../../shared/util/attempt.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { Accessibility } from '../../../desktop/accessibility/install.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import { isPrivateFront } from '../../../desktop/perception/privacy/sensitive-screen.ts'
import type { ScreenText } from '../../../desktop/perception/window/prefetch.ts'
import { axControlAllowed, screenCaptureAllowed } from '../../../storage/privacy-gate.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { focusOf } from '../../loop/history/focus.ts'
import type { Handles } from '../../names/handles.ts'
import { buildSituation, type SituationOptions } from '../build-situation.ts'
import { wordsWithFollowed } from '../completed-ask.ts'
import { LIMITS } from '../limits.ts'
import { NEXT_EVENT_WITHIN_MS } from '../pieces/calendar.ts'
import type { SituationReaders, TermTabRow } from '../readers.ts'
import { createFrontReader } from '../screen/front.ts'
import { createInventoryReader } from '../screen/inventory.ts'
import { selectionNote } from '../screen/selection.ts'
import { createWindowTextReader } from '../screen/window-text.ts'
import { createSnapshot } from '../snapshot.ts'
import { matchPublicWebResearchAsk } from '../web-asks/research.ts'
import type { SituationSources } from './sources.ts'
import { createUserSkillsCache } from './user-skills.ts'

/** How long a reader waits for a new value when an older one can stand in. */
const SNAPSHOT_CAP_MS = 250
/** The Situation goes without the screen text when that comes late. */
const SELECTION_CAP_MS = 100
/** What an ask names by itself is known without the app in front. */
const KNOWLEDGE_FRONT_CAP_MS = 250
/** Right after a prewarm, the older value was read while the user was speaking. */
const PREWARMED_CAP_MS = 30
const PREWARMED_FOR_MS = 2000
/** The log is in memory, except right after the start. */
const THREAD_CAP_MS = 250
/** A slow listing must not hide the sessions that the conversation is about. */
const TABS_WAIT_MS = 500
const MEMORY_ROWS = 12
const MUSIC_PLAYS =
  '(music is playing: Jarn pauses it only while the user speaks, so a window may show it as paused)'
const SELECTION_AGES = { freshMs: 500, maxAgeMs: 500 }
const FRONT_AGES = { freshMs: 250, maxAgeMs: 3000 }
const DESKTOP_AGES = { freshMs: 1000, maxAgeMs: 15_000 }
const CALENDAR_AGES = { freshMs: 60_000, maxAgeMs: 10 * 60_000 }

interface LiveSituationDeps {
  platform: Platform
  apps: Apps
  accessibility: Accessibility
  sources: SituationSources
  tabUrlsByTitle(app: string): Promise<ReadonlyMap<string, string>>
  /** The text of the user's window, read while they were still asking. */
  prefetchedText(): Promise<ScreenText | null>
  log: Pick<ActionLog, 'thread'>
  handles: Handles
  skills: SituationOptions['skills']
}

/** Builds each ask's Situation from the running application, with a cache in front of the slow readers. */
export function createLiveSituation({
  platform,
  apps,
  accessibility,
  sources,
  tabUrlsByTitle,
  prefetchedText,
  log,
  handles,
  skills,
}: LiveSituationDeps) {
  const { os } = platform
  const launchedAt = new Date().toISOString()
  const frontNow = createFrontReader({ ...apps, os })
  const inventoryNow = createInventoryReader({ ...apps, os, tabUrlsByTitle })
  const screenTextNow = createWindowTextReader({
    os,
    getFrontmostAppInfo: apps.getFrontmostAppInfo,
    isJarnApp: apps.isJarnApp,
    elementsAtDetailed: accessibility.elementsAtDetailed,
    axControlAllowed,
    accessibilityTrusted: () => platform.permissions.trustedForAccessibility(false),
    winOcrWindowText: sources.winOcrWindowText,
  })
  const userSkillsNow = createUserSkillsCache(sources)
  /** Unlike the snapshot, they outlive a change of the focus. */
  let lastTabs: TermTabRow[] | null = null
  async function termTabsNow(): Promise<TermTabRow[] | null> {
    const tabs = await sources.termTabs()
    if (tabs) lastTabs = tabs
    return tabs
  }
  const snapshots = {
    front: createSnapshot(() => frontNow({ user: true }), FRONT_AGES),
    inventory: createSnapshot(inventoryNow, DESKTOP_AGES),
    termTabs: createSnapshot(termTabsNow, DESKTOP_AGES),
    shellTabs: createSnapshot(sources.shellTabs, DESKTOP_AGES),
    agentSessions: createSnapshot(sources.agentSessions, DESKTOP_AGES),
    meeting: createSnapshot(sources.inMeeting, DESKTOP_AGES),
    calendar: createSnapshot(
      () => sources.calendarEvents(Date.now(), Date.now() + NEXT_EVENT_WITHIN_MS + CALENDAR_AGES.maxAgeMs),
      CALENDAR_AGES,
    ),
  }

  const selected = createSnapshot(
    () => accessibility.getSelectedText({ clipboardFallback: false }),
    SELECTION_AGES,
  )

  /** The notes come first, because a long text is cut at its end. */
  async function withNotes(text: string): Promise<string> {
    const selection = selectionNote(
      text,
      (await settledWithin(selected.get(SELECTION_CAP_MS), SELECTION_CAP_MS, '')) ?? '',
    )
    const music = sources.musicOnlyLooksPaused() ? MUSIC_PLAYS : ''
    return maskScreenSecrets([music, selection, text].filter(Boolean).join('\n'))
  }

  let prewarmedAt = 0
  const isPrewarmed = () => Date.now() - prewarmedAt < PREWARMED_FOR_MS

  /** Beside the front app, to save time. Its text is used only if that app turns out not to be private. */
  function readSelectedEarly(): void {
    const known = snapshots.front.latest()
    if (known && !isPrivateFront(known)) selected.refresh()
  }

  function forgetDesktop(): void {
    snapshots.front.invalidate()
    snapshots.inventory.invalidate()
  }

  /** An ask that a web search answers needs neither the screen nor the user's work. */
  function readers({ ask_id, via }: LoopRequest, about: string, isPublicWeb: boolean): SituationReaders {
    // While the user types, they can't switch windows unseen: `onAskFocus` forgets what was read before.
    const prewarmedCapMs = via === 'typed' ? 0 : PREWARMED_CAP_MS
    const capMs = isPrewarmed() ? prewarmedCapMs : SNAPSHOT_CAP_MS
    if (!isPublicWeb && screenCaptureAllowed()) readSelectedEarly()
    const front = snapshots.front.get(capMs)
    // While the user has paused Jarn's sight, nothing of the screen goes along unasked. A step may still read an app.
    const mayRead = !isPublicWeb && screenCaptureAllowed()
    const readable = front.then((app) => (app && mayRead && !isPrivateFront(app) ? app : null))
    const screenText = readable.then(async (app) => {
      if (!app) return null
      // On Windows, only the direct read falls back to OCR.
      const early = os.name === 'darwin' ? await prefetchedText() : undefined
      if (early === null || early?.app === app.app) return early?.text ? withNotes(early.text) : null
      const { text, rows } = await screenTextNow(app.pid)
      return text && !isPrivateFront(app, rows) ? withNotes(text) : null
    })
    return {
      front: () => front,
      inventory: () => snapshots.inventory.get(capMs),
      screenText: () => screenText,
      frame: async () => (await screenText) && `f-${ask_id.slice(0, 12)}`,
      async termTabs() {
        const tabs = snapshots.termTabs.get(capMs)
        return lastTabs ? settledWithin(tabs, TABS_WAIT_MS, lastTabs) : tabs
      },
      shellTabs: () => snapshots.shellTabs.get(capMs),
      agentSessions: () => snapshots.agentSessions.get(capMs),
      events: async (fromMs, toMs) =>
        (await snapshots.calendar.get(capMs))?.filter(({ start, end }) => end >= fromMs && start <= toMs),
      inMeeting: () => snapshots.meeting.get(capMs),
      thread: (count) => log.thread(count),
      memory: (query) => sources.memory(query, MEMORY_ROWS),
      services: () => sources.services(about),
      async terminalTail() {
        const app = await readable
        if (!app || !apps.isTerminalTarget(app.app, app.bundle ?? '')) return null
        const text =
          os.name === 'win32'
            ? await sources.consoleText(app.pid ?? 0, app.title)
            : (await accessibility.getTerminalText(app.app)).text
        return text ? { text: maskScreenSecrets(text) } : null
      },
      git: async () => (isPublicWeb ? null : sources.git()),
      location: sources.location,
      installedApps: apps.installedAppsCached,
      recentLinks: sources.recentLinks,
      async context() {
        if (isPublicWeb) return null
        const knowledgeNow = async () =>
          sources.knowledge(about, await settledWithin(front, KNOWLEDGE_FRONT_CAP_MS, null))
        const [knowledge, userSkills] = await Promise.all([knowledgeNow().catch(() => null), userSkillsNow()])
        return { knowledge, user_skills: relevantSkills(about, userSkills) }
      },
    }
  }

  return {
    frontNow,
    inventoryNow,
    screenTextNow,

    async buildSituation(request: LoopRequest, tools: string[]): Promise<Situation> {
      const { said, follows, pointing, pending_confirm: pendingConfirm } = request
      const isPublicWeb =
        tools.includes('service') && matchPublicWebResearchAsk(said, { follows, pendingConfirm, pointing })
      const thread = follows && (await settledWithin(log.thread(LIMITS.threadAsks), THREAD_CAP_MS, []))
      const about = wordsWithFollowed(request, thread || [])
      const { situation } = await buildSituation(
        { ...request, about },
        readers(request, about, isPublicWeb),
        {
          tools,
          handles,
          skills,
          launchedAt,
          aiEnv: sources.aiEnv() ?? undefined,
          ...sources.blocks(),
          saved: attempt(sources.saved),
          os: os.name === 'win32' ? 'windows' : undefined,
          focus: (thread) => focusOf(thread, launchedAt, Date.now()),
        },
      )
      return situation
    },

    /** After a step has changed the desktop, the earlier readings must not stand in for the next ask's. */
    forgetDesktop,

    /** Call when a step may have started a terminal or a coding agent, which the next ask may be about. */
    readSessionsAgain(): void {
      for (const part of ['termTabs', 'shellTabs', 'agentSessions'] as const) snapshots[part].refresh(true)
    },

    /** Call when a window that takes asks gets or loses the keyboard. */
    onAskFocus(focused: boolean): void {
      // The user may come from another window or terminal tab than the one that was read.
      if (focused) {
        forgetDesktop()
        snapshots.termTabs.invalidate()
      }
      // While Jarn has the keyboard, no text of the user's app counts as selected.
      selected.invalidate()
      // After Enter, the keyboard is back in the user's app, and the ask is on its way.
      if (!focused && isPrewarmed()) readSelectedEarly()
    },

    /** Starts the slow reads while the user is still typing or speaking. Typing calls it at every key. */
    prewarm(): void {
      prewarmedAt = Date.now()
      const { termTabs, ...others } = snapshots
      for (const snapshot of Object.values(others)) snapshot.refresh()
      // A question of the system would take the keys of whoever is typing. Once the ask is sent, the tabs are read anyway.
      sources.canListTermTabsUnasked().then(
        (can) => can && termTabs.refresh(),
        () => {},
      )
      void userSkillsNow()
      // The first read loads the day files.
      log.thread(1).catch(() => {})
      apps.installedAppsCached().catch(() => {})
    },
  }
}
