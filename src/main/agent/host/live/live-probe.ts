/*
 * Builds the readers through which step checks learn the state of the desktop and the disk, and
 * hands them to createProbe. Text can come from sessions, windows and browser pages, and the route
 * depends on the platform: Windows can read a window by its id, while elsewhere a window is read
 * only when its app is in front. readHandle is shared, as it serves the probe's windowText and is
 * also returned for callers that need the reason for a blank.
 */
import { stat } from 'node:fs/promises'
import { isBrowserApp } from '../../../desktop/perception/privacy/sensitive-screen.ts'
import { createProbe } from '../../loop/checks/probe/create-probe.ts'
import type { ProbeReaders } from '../../loop/checks/probe/target-probe.ts'
import type { HandleRecord, Handles } from '../../names/handles.ts'
import type { WindowText } from '../../situation/screen/window-text.ts'
import type { AgentDeps } from '../agent-deps.ts'
import { documentText } from './document-text.ts'
import { createSessionReaders } from './session-readers.ts'
import type { LiveSituation } from './situation.ts'

/**
 * A null text with a reason, so that a caller can tell a window that was not read from one that is
 * empty.
 */
const NOT_IN_FRONT: WindowText = { text: null, cut: [], blank: 'its app is in front but not its window' }

type ProbeAreas = Pick<AgentDeps, 'platform' | 'helper' | 'terminals' | 'agentWork' | 'coding'>

interface ProbeParts extends Pick<ProbeReaders, 'readHead' | 'memoryHas'> {
  situation: Pick<LiveSituation, 'userFront' | 'inventoryNow' | 'screenTextNow'>
  handles: Handles
}

/**
 * Gives null when the path does not exist, also when a parent is a plain file (ENOTDIR). Other
 * errors, such as a denied access, are thrown, because they don't prove that the file is missing.
 */
async function statOrMissing(path: string) {
  try {
    return await stat(path)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'ENOENT' || code === 'ENOTDIR') return null
    throw error
  }
}

export type LiveProbe = ReturnType<typeof createLiveProbe>

/** What step checks and looks read from the desktop and the disk. */
export function createLiveProbe(
  { platform: { os }, helper, terminals, agentWork, coding }: ProbeAreas,
  { situation, handles, readHead, memoryHas }: ProbeParts,
) {
  const { userFront, inventoryNow, screenTextNow } = situation
  const isWindows = os.name === 'win32'
  const { sessionText, ...tails } = createSessionReaders({
    agentSessions: coding.liveAgentSessions,
    // On Windows, only Jarn's own tabs can be read.
    terminalText: async (tab) =>
      (await agentWork.windows?.tabs.text(tab.tty ?? '')) || terminals.sessionText(tab),
    userFront,
  })

  /** The text of a window, tab or session, with the reason when it is cut or blank. */
  async function readHandle(handle: HandleRecord, { background = false } = {}): Promise<WindowText> {
    // A session has its own reader, so its text does not depend on which app is in front.
    if (handle.kind === 'session') return { text: await sessionText(handle), cut: [], blank: null }
    if (isWindows && handle.kind === 'window' && handle.windowId > 0)
      return screenTextNow(handle.pid, background ? { hwnd: handle.windowId } : {})
    // Here the text belongs to an app, not to one window, so it counts only while that app is in
    // front. The background option has no effect on this path.
    return (await userFront())?.pid === handle.pid ? screenTextNow(handle.pid) : NOT_IN_FRONT
  }

  const readers: ProbeReaders = {
    front: userFront,
    inventory: inventoryNow,
    screenText: async () => (await screenTextNow((await userFront())?.pid)).text,
    // Null means that no browser is in front. A browser whose text can't be read gives an empty
    // text with whole false, so that missing words are not taken as proof of absence.
    async pageText() {
      const app = await userFront()
      if (!app || !isBrowserApp(app.app)) return null
      const page = isWindows ? null : await documentText(helper, app)
      if (page) return { text: page.text, whole: !page.truncated }
      const { text, whole = false } = await screenTextNow(app.pid)
      return { text: text ?? '', whole }
    },
    windowText: async (handle, options) => (await readHandle(handle, options)).text,
    termTabs: terminals.termTabsNow,
    frontTty: terminals.selectedTerminalTty,
    ...tails,
    stat: statOrMissing,
    readHead,
    memoryHas,
  }
  return { probe: createProbe(readers, handles, { home: os.homeFolder }), readHandle }
}
