/*
 * Gives step checks their readings of the front app, its page and windows, sessions and files.
 * Session handles go to the session readers, and windows and tabs to the situation's screen text,
 * which mostly requires their app to be in front. readHandle is returned beside the readers
 * because it keeps the cut and blank details that windowText drops.
 */
import { stat } from 'node:fs/promises'
import type { Helper } from '../../../desktop/helper/install.ts'
import { isBrowserApp } from '../../../desktop/perception/privacy/sensitive-screen.ts'
import type { ProbeReaders } from '../../loop/checks/probe/target-probe.ts'
import type { HandleRecord } from '../../names/handles.ts'
import type { createLiveSituation } from '../../situation/live/live-situation.ts'
import type { WindowText } from '../../situation/screen/window-text.ts'
import { documentText } from './document-text.ts'
import { createSessionReaders, type SessionReadersDeps } from './session-readers.ts'

const NOT_IN_FRONT: WindowText = { text: null, cut: [], blank: 'its app is in front but not its window' }

interface ProbeReadersDeps {
  isWindows: boolean
  helper: Pick<Helper, 'getMacDaemonStack'>
  situation: Pick<ReturnType<typeof createLiveSituation>, 'frontNow' | 'inventoryNow' | 'screenTextNow'>
  sessionText: SessionReadersDeps['terminalText']
  agentSessions: SessionReadersDeps['agentSessions']
}

async function statOrMissing(path: string) {
  try {
    return await stat(path)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    // Null stands for a path that does not exist, including one that runs through a file as if it
    // were a folder. Other errors, such as a denied permission, are thrown on, so they are not
    // mistaken for a missing file.
    if (code === 'ENOENT' || code === 'ENOTDIR') return null
    throw error
  }
}

/** What step checks read from the desktop and the disk. */
export function createProbeReaders({
  isWindows,
  helper,
  situation,
  agentSessions,
  sessionText: terminalText,
}: ProbeReadersDeps) {
  const front = () => situation.frontNow({ user: true })
  const { sessionText, ...tails } = createSessionReaders({ agentSessions, terminalText, userFront: front })

  /** The text of a window, tab or session, with the reason when it is cut or blank. */
  async function readHandle(handle: HandleRecord, { background = false } = {}): Promise<WindowText> {
    if (handle.kind === 'session') return { text: await sessionText(handle), cut: [], blank: null }
    // On Windows a window can be read without being in front, and its hwnd is passed on only for a
    // background read.
    if (isWindows && handle.kind === 'window' && handle.windowId > 0)
      return situation.screenTextNow(handle.pid, background ? { hwnd: handle.windowId } : {})
    // Elsewhere the handle's process must be in front, or the text of another app would be
    // returned under this handle.
    return (await front())?.pid === handle.pid ? situation.screenTextNow(handle.pid) : NOT_IN_FRONT
  }

  const readers = {
    front,
    inventory: situation.inventoryNow,
    screenText: async () => (await situation.screenTextNow((await front())?.pid)).text,
    async pageText() {
      const app = await front()
      if (!app || !isBrowserApp(app.app)) return null
      const page = isWindows ? null : await documentText(helper, app)
      // The document counts as whole only if it was not truncated. The screen text below counts as
      // whole only if it says so itself.
      if (page) return { text: page.text, whole: !page.truncated }
      const { text, whole = false } = await situation.screenTextNow(app.pid)
      return { text: text ?? '', whole }
    },
    windowText: async (handle, options) => (await readHandle(handle, options)).text,
    stat: statOrMissing,
    ...tails,
  } satisfies Partial<ProbeReaders>
  return { readers, readHandle }
}
