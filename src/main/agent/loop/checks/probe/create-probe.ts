/*
 * Answers questions about what the user's screen and files show, for targets given as an id, an
 * app name, a title or an address. Ids are looked up in the shared handles; other names are
 * compared with the front reading first and then searched in the inventory. In-front answers have
 * three values, and text relies on the difference: true reads the front, false may read a window
 * behind it, and null reads nothing. Listings and front readings hand out ids through the same
 * handles, so a later call can take them as targets.
 */
import { SITUATION_ID, type TabRow, type WindowRow } from '../../../../../shared/loop/situation.ts'
import { redactUrl } from '../../../../../shared/redaction/redact.ts'
import { cutCharsSafe } from '../../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../../shared/util/present.ts'
import type { HandleRecord, Handles } from '../../../names/handles.ts'
import { findTarget, namesFront, titlesFront } from './find-target.ts'
import { sessionInFront, tabInFront } from './in-front.ts'
import {
  isOnScreen,
  tabHandleOf,
  tabsFrontFirst,
  tabUrl,
  windowHandleOf,
  windowsFrontFirst,
} from './inventory-order.ts'
import { sameAppName } from './matching.ts'
import type { FrontReading, ProbeFile, ProbeFront, ProbeReaders, TargetProbe } from './target-probe.ts'
import { userTopWindow } from './user-top-window.ts'

const TITLE_MAX = 160
export const HEAD_MAX_SIZE = 256 * 1024
/** The whole file is read, so that a text which is not in the head is really missing. */
const HEAD_BYTES = HEAD_MAX_SIZE

interface ProbeOptions {
  home: string
  /** Whether a visible window that is not in front may be read. */
  backgroundRead?: boolean
}

const cutTitle = (title = ''): string => cutCharsSafe(title, TITLE_MAX)
const maskedUrl = (url?: string): string => (url ? redactUrl(url) : '')
const meansFront = (target?: string): target is undefined | '' | 'front' => !target || target === 'front'

/**
 * Turns a thrown error, a rejection and undefined alike into null, which callers read as "could
 * not be told". The await inside the try is needed, or a rejected promise would escape the catch.
 */
function nullOnFailure<Args extends unknown[], Value>(
  read: (...args: Args) => Promise<Value | null | undefined>,
) {
  return async (...args: Args): Promise<Value | null> => {
    try {
      return (await read(...args)) ?? null
    } catch {
      return null
    }
  }
}

export function createProbe(
  readers: ProbeReaders,
  handles: Pick<Handles, 'get' | 'idFor'>,
  { home, backgroundRead }: ProbeOptions,
): TargetProbe {
  async function frontWindowId({ app = '', pid, windowId }: FrontReading): Promise<string | undefined> {
    if (pid && windowId) return handles.idFor('w', { kind: 'window', app, pid, windowId })
    const all = (await readers.inventory())?.windows ?? []
    // Without an exact window id, the user's top window of the same process stands in, or of the
    // same app name when the pid is missing too.
    const top = userTopWindow(
      all.filter((window) => (pid ? window.pid === pid : sameAppName(window.app, app))),
    )
    return top && handles.idFor('w', windowHandleOf(top))
  }

  async function front(): Promise<ProbeFront | null> {
    const reading = await readers.front()
    if (!reading) return null
    const { app = '', bundle, title, url } = reading
    // Wrapped on its own, so that a failing inventory costs only the window id and not the whole
    // front reading.
    const window = await nullOnFailure(frontWindowId)(reading)
    return { app, ...presentFields({ bundle, title: cutTitle(title), url: maskedUrl(url), window }) }
  }

  async function handleInFront(id: string, handle: HandleRecord): Promise<boolean | null> {
    if (handle.kind === 'tab') return tabInFront(handle, readers)
    if (handle.kind === 'session') return sessionInFront(handle, readers)
    // Windows are compared by id, which works because the handles give a known window the same id
    // again.
    const row = await front()
    return row && row.window === id
  }

  /** Resolves an app name, a title or an address. A target that describes the front gets no handle. */
  async function resolveNonId(
    given: string,
  ): Promise<{ inFront: boolean | null; handle?: HandleRecord } | null> {
    const target = given.trim()
    // Text in the form of an id that has no handle is unknown, and must not be searched as if it
    // were a title.
    if (meansFront(target) || SITUATION_ID.test(target)) return null
    // The front is tried before the inventory is searched, so a name that fits both means what is
    // in front. A failed inventory still allows a match on the front reading alone.
    const reading = await readers.front()
    if (reading && namesFront(target, reading)) return { inFront: true }
    const inventory = await nullOnFailure(readers.inventory)()
    if (reading && titlesFront(target, reading, inventory)) return { inFront: true }
    const handle = inventory && findTarget(target, inventory)
    if (!handle) return null
    return {
      inFront: await handleInFront(handles.idFor(handle.kind === 'tab' ? 't' : 'w', handle), handle),
      handle,
    }
  }

  async function isFront(target: string): Promise<boolean | null | undefined> {
    const handle = handles.get(target)
    return handle ? handleInFront(target, handle) : (await resolveNonId(target))?.inFront
  }

  async function backgroundText(handle: HandleRecord | undefined): Promise<string | null | undefined> {
    if (!backgroundRead || handle?.kind !== 'window') return null
    const inventory = await readers.inventory()
    // The window is looked up afresh by id and pid, because it may have been closed, hidden or
    // minimized since its handle was made.
    const row = inventory?.windows.find(({ id, pid }) => id === handle.windowId && pid === handle.pid)
    return row && isOnScreen(row) && !row.minimized ? readers.windowText(handle, { background: true }) : null
  }

  async function text(target?: string): Promise<string | null | undefined> {
    if (meansFront(target)) return readers.screenText()
    const handle = handles.get(target)
    // A session with its own id can be read directly, wherever its window is.
    if (handle?.kind === 'session' && handle.sessionId) return readers.windowText(handle)
    const found = handle
      ? { inFront: await handleInFront(target, handle), handle }
      : await resolveNonId(target)
    // A target known by its handle is read from its own window; one recognised by name as the
    // front is read from the screen.
    if (found?.inFront) return handle ? readers.windowText(handle) : readers.screenText()
    // Compared with false on purpose: null means that the place is unknown, which does not allow
    // reading in the background.
    return found?.inFront === false ? backgroundText(found.handle) : null
  }

  async function windows(): Promise<WindowRow[] | null> {
    const inventory = await readers.inventory()
    if (!inventory) return null
    return windowsFrontFirst(inventory).map((window) => ({
      id: handles.idFor('w', windowHandleOf(window)),
      app: window.app,
      title: cutTitle(window.title),
      on_screen: isOnScreen(window),
    }))
  }

  async function tabs(): Promise<TabRow[] | null> {
    const inventory = await readers.inventory()
    if (!inventory) return null
    // For the selected tab the browser window's own address goes first, and the tab's is the
    // fallback.
    return tabsFrontFirst(inventory).map(({ browser, tab }) => ({
      id: handles.idFor('t', tabHandleOf(browser, tab)),
      app: browser.app,
      window: browser.window,
      title: cutTitle(tab.title),
      active: !!tab.selected,
      ...presentFields({ url: maskedUrl((tab.selected && browser.url) || tabUrl(browser, tab)) }),
    }))
  }

  async function file(given: string): Promise<ProbeFile | null> {
    if (!given) return null
    // Only "~" and "~/..." expand, not "~bob". With home "/Users/me/", "~/a.txt" becomes
    // "/Users/me/a.txt". The replacement is a function so that a "$" in the home path is taken
    // literally.
    const path = given.replace(/^~(?=\/|$)/, () => home.replace(/\/+$/, ''))
    const stat = await readers.stat(path)
    if (!stat) return { exists: false }
    const head =
      stat.size <= HEAD_MAX_SIZE ? await nullOnFailure(() => readers.readHead(path, HEAD_BYTES))() : null
    // An empty file keeps its head of "", while a file that is too large or cannot be read has no
    // head at all.
    return { exists: true, mtime_ms: stat.mtimeMs, ...(head !== null && { head }) }
  }

  async function sessionTail(target: string) {
    const handle = handles.get(target)
    return handle?.kind === 'session' ? readers.sessionTail?.(handle) : readers.sessionTailByTarget?.(target)
  }

  // Guards readers that can see only the front: for a target that is behind or unknown they are
  // not called, since they would return another window's text.
  const ofFront =
    <Value>(read: () => Promise<Value | null | undefined>) =>
    async (target?: string) =>
      meansFront(target) || (await isFront(target)) ? read() : null

  // Each method is wrapped here, so inside this function errors may simply be thrown. pageText and
  // fieldText exist only when their readers do.
  return {
    front: nullOnFailure(front),
    isFront: nullOnFailure(isFront),
    windows: nullOnFailure(windows),
    tabs: nullOnFailure(tabs),
    text: nullOnFailure(text),
    file: nullOnFailure(file),
    sessionTail: nullOnFailure(sessionTail),
    memory: nullOnFailure((query: string) => readers.memoryHas(query)),
    ...(readers.pageText && { pageText: nullOnFailure(ofFront(readers.pageText)) }),
    ...(readers.fieldText && { fieldText: nullOnFailure(ofFront(readers.fieldText)) }),
  }
}
