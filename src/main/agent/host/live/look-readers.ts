/*
 * Supplies what the look tool reads from the user's screen: text, links, elements and pictures of
 * the front window, and the contents of a window, tab or session where it stands. Readers of the
 * front first ask userFront, then pass its pid, app or url on to perception, accessibility or the
 * browsers. windowInPlace and picture hand each picture to the frames store under the ask's id and
 * return only the resulting string. A reader that gets nothing answers with null, false, an empty
 * list or a "none" reason, and privacy checks can turn a successful read into such an answer.
 */
import type { PageLink } from '../../../../shared/page-text/link-lines.ts'
import { redactUrl } from '../../../../shared/redaction/redact.ts'
import { grantsAccess } from '../../../../shared/redaction/scrub/links.ts'
import { HIDDEN_SECRET, maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { maskSecretsForUser } from '../../../../shared/redaction/scrub/shapes.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { pause } from '../../../../shared/util/pause.ts'
import type { Browsers } from '../../../browsers/install.ts'
import type { Accessibility } from '../../../desktop/accessibility/install.ts'
import { windowTextOf } from '../../../desktop/accessibility/window-text.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import type { Helper } from '../../../desktop/helper/install.ts'
import type { Input } from '../../../desktop/input/install.ts'
import type { Perception } from '../../../desktop/perception/install.ts'
import {
  identityOf,
  isBrowserApp,
  isPrivateFront,
} from '../../../desktop/perception/privacy/sensitive-screen.ts'
import type { WindowPicture } from '../../../desktop/perception/window/window-frames.ts'
import { screenCaptureAllowed } from '../../../storage/privacy-gate.ts'
import type { LoopOs } from '../../loop/os/loop-os.ts'
import type { HandleRecord, TabHandle, WindowHandle } from '../../names/handles.ts'
import { pageKey, placeKey } from '../../names/url-key.ts'
import type { LoopFront } from '../../situation/readers.ts'
import { SCREEN_TEXT_MAX, type WindowText } from '../../situation/screen/window-text.ts'
import type { LookDeps } from '../../tools/look/look-tool.ts'
import { frameImageOf, type PlannerFrames } from '../planner-call/frames.ts'
import { documentText } from './document-text.ts'
import type { AskFootprints } from './footprints.ts'

/**
 * Bounds only the accessibility search. Links that the browser gives by script are passed on
 * uncut.
 */
const MAX_LINKS = 220
/** A longer address would leave no room for the page's other links. */
const PAGE_ADDRESS_MAX = 2000
/** The longest wait for a page that has loaded and keeps changing. */
const LIVE_PAGE_MS = 800
/** Browsers animate a page key's scroll. */
const SCROLL_SETTLE_MS = 350
/** With the focus on one of these, a page key changes its value or moves its caret. */
const TAKES_PAGE_KEYS = /slider|popup|combo|list|increment|spin|textfield|textarea|edit/i
/**
 * Skip reasons that picture reports as the one reason "sensitive". The element type is unknown so
 * that includes accepts whatever lastFrameSkip returns.
 */
const PRIVATE_SKIPS: readonly unknown[] = [
  'sensitive',
  'shows_secrets',
  'unplaceable_secure_row',
  'browser_no_url',
]

/** The page's own address, for the user to pass on. The Situation has it without its query and ids. */
const linkToPage = (url: string): PageLink[] =>
  url.length > PAGE_ADDRESS_MAX || grantsAccess(url)
    ? []
    : [{ label: 'this page itself', url: maskSecretsForUser(url, HIDDEN_SECRET) }]

interface LookReadersDeps {
  isMac: boolean
  helper: Pick<Helper, 'getMacDaemonStack'>
  perception: Perception
  accessibility: Pick<
    Accessibility,
    'registerStableHandlesForCapture' | 'readFocusedElement' | 'getSelectedText'
  >
  apps: Pick<Apps, 'getFrontmostAppInfo' | 'isJarnApp' | 'focusGuard' | 'invalidateInventory'>
  input: Pick<Input, 'pressKeyComboOpen'>
  activate: LoopOs['activate']
  browsers: Pick<Browsers, 'pageLinks' | 'tabText'>
  frames: Pick<PlannerFrames, 'keepPicture'>
  footprints: Pick<AskFootprints, 'of'>
  /**
   * Nothing here caches the answer, so two reads can see different fronts. Null is handled as a
   * front without pid, app or url, except in picture, which then answers "capture_failed".
   */
  userFront(): Promise<LoopFront | null>
  screenTextNow(pid?: number): Promise<WindowText>
  readHandle(handle: HandleRecord, options: { background: boolean }): Promise<WindowText>
}

/** What the look tool reads from the running application. */
export function createLookReaders(deps: LookReadersDeps): Omit<LookDeps, 'handles' | 'probe'> {
  const { isMac, perception, apps, userFront } = deps
  // Looked up at each call, so creating the readers does not yet ask the helper for its stack.
  const ax = () => deps.helper.getMacDaemonStack().backend.ax

  const keep = (askId: string, picture: WindowPicture): string =>
    deps.frames.keepPicture(askId, frameImageOf(picture), 'screen')

  const markersOf = async (window: { pid?: number; windowId?: number }, signal: AbortSignal) =>
    isMac ? documentText(deps.helper, window, signal) : null

  // The frame is taken first, because its outcome decides whether the text may be read at all. The
  // result is null, text alone, or text with a kept picture.
  async function windowInPlace(askId: string, window: WindowHandle, signal: AbortSignal) {
    const log = (line: string) =>
      console.log(`[jarn-loop] look ${window.app} window ${window.windowId}: ${line}`)
    const frame = await perception.frames.windowByIdFrame(window.windowId)
    if (signal.aborted) return null
    // This outcome ends the read before the window's text is requested, for browsers and other
    // apps alike.
    if ('none' in frame && frame.none === 'sensitive') {
      log('not read in place (sensitive)')
      return null
    }
    // Only a frame's rows rule out a private window or a sign-in page.
    if ('none' in frame && frame.none !== 'shows_secrets' && isBrowserApp(window.app)) {
      log(`not read in place (${frame.none})`)
      return null
    }
    // Two cases without a picture still get here: an app that is no browser, and a browser whose
    // frame was refused for "shows_secrets".
    const text = (await markersOf(window, signal))?.text ?? ''
    if ('none' in frame) {
      log(`no picture in place (${frame.none})${text ? '' : ', no text'}`)
      return text ? { text } : null
    }
    // Masking that changes the text also drops the picture, since the picture would still show
    // what the text now hides. Unchanged text lets the frame through below.
    const masked = maskScreenSecrets(text)
    if (masked !== text) return { text: masked }
    // The rows recognised in the frame stand in when the document gave no text, so a window with a
    // picture still comes with words where it has rows.
    return { text: text || windowTextOf(frame.rows, SCREEN_TEXT_MAX), frame: keep(askId, frame) }
  }

  // The privacy check uses the title and url that came back with the page, not those in the
  // handle, because the tab may have moved to another page since the handle was made.
  async function tabInPlace({ app, title, url }: TabHandle) {
    const page = await deps.browsers.tabText(app, { title, url })
    return page && !isPrivateFront({ app, title: page.title, url: page.url }) ? page : null
  }

  // Gives an empty list off the Mac, without a front pid and after a failed reply, so callers
  // cannot tell these from a search that found nothing. The pid is returned too, so that axFind
  // registers its handles for the same process that was searched.
  async function findElements(query: { role?: string; text?: string; limit: number }, signal: AbortSignal) {
    const pid = isMac ? (await userFront())?.pid : undefined
    const reply = pid ? await ax().axFind({ ...query, pid }, signal) : null
    const found: unknown[] = reply?.ok && Array.isArray(reply.result.elements) ? reply.result.elements : []
    // Entries that are not objects are dropped here, before positions matter: axFind pairs
    // elements and handle ids by index in this shortened list.
    return { pid, elements: found.map(asObject).filter((element) => element !== null) }
  }

  /** While Jarn's own window is in front, a key would go to it. */
  async function userAppHasKeyboard(): Promise<boolean> {
    const { name, bundle } = await apps.getFrontmostAppInfo({ quiet: true })
    if (!apps.isJarnApp(name, bundle)) return true
    // Without a user app to raise, the answer is false and the focus guard is not told of a raise.
    const pid = (await userFront())?.pid
    if (!pid) return false
    apps.focusGuard.intendedRaise()
    return deps.activate(pid)
  }

  return {
    async pageLoaded(askId) {
      const footprint = deps.footprints.of(askId)
      if (!footprint.mayLoadPage) return
      // Cleared before the wait, so a second call for the same ask returns at once instead of
      // waiting again.
      footprint.mayLoadPage = false
      await perception.pages.userPageSettle(LIVE_PAGE_MS)
    },
    askScreenAccess: perception.capture.askScreenAccess,
    forgetCachedReads() {
      perception.forgetCachedReads()
      apps.invalidateInventory()
    },
    frontText: async () => deps.screenTextNow((await userFront())?.pid),
    // An address that yields an empty key never counts as shown, even if the front page's key is
    // empty as well.
    async frontShows(address) {
      const { url = '' } = (await userFront()) ?? {}
      const page = pageKey(address)
      // An address without a query matches any query: the planner knows addresses only without it, and masked.
      return page !== '' && [pageKey(url), placeKey(url), placeKey(redactUrl(url))].includes(page)
    },
    getSelectedText: deps.accessibility.getSelectedText,
    textMarkers: async (signal) => markersOf((await userFront()) ?? {}, signal),

    async pageLinks(signal) {
      const { app = '', url = '' } = (await userFront()) ?? {}
      const page = linkToPage(url)
      // The elements are searched only if this answer is null. An empty list from the browser is
      // an answer too, and leaves just the page's own link.
      const scripted = await deps.browsers.pageLinks(isMac ? app : '')
      if (scripted) return [...page, ...scripted]
      const { elements } = await findElements({ role: 'AXLink', limit: MAX_LINKS }, signal)
      // A link without a usable label or address stays in the list with an empty string in its
      // place.
      const links = elements.map(({ label, url }) => ({ label: textOr(label, ''), url: textOr(url, '') }))
      return [...page, ...links]
    },

    async axFind(query, signal) {
      const { pid, elements } = await findElements(query, signal)
      // The ids are matched to the elements by position, so both lists must keep the same order
      // and length.
      const handleIds = deps.accessibility.registerStableHandlesForCapture(elements, pid)
      return elements.map(({ tag, label }, at) => ({
        tag: textOr(tag, ''),
        label: textOr(label, ''),
        handleId: handleIds[at]!,
      }))
    },

    async scroll(direction) {
      // A check that throws counts as no keyboard, so no key is sent when it is unclear who would
      // receive it.
      if (!(await userAppHasKeyboard().catch(() => false))) return false
      // The role is matched anywhere and in either case: "AXTextArea" stops the scroll,
      // "AXWebArea" does not. A focus without a readable role becomes an empty string, which does
      // not match, so the key is sent.
      if (TAKES_PAGE_KEYS.test((await deps.accessibility.readFocusedElement())?.role ?? '')) return false
      const { ok } = await deps.input.pressKeyComboOpen(`page${direction}`)
      if (ok) await pause(SCROLL_SETTLE_MS)
      return ok
    },

    async inPlace(askId, handle, signal) {
      if (handle.kind === 'tab') return tabInPlace(handle)
      // On the Mac a window takes the path that can add a picture. Elsewhere windows go through
      // readHandle below and give text only.
      if (isMac && handle.kind === 'window') return windowInPlace(askId, handle, signal)
      const { text, rows } = await deps.readHandle(handle, { background: true })
      // Only a window's text needs the privacy check that follows. Other kinds return their text
      // as it is, and empty text becomes null for all.
      if (!text || handle.kind !== 'window') return text ? { text } : null
      // A handle does not hold the executable, by which a password manager is known.
      const listed = (await perception.frames.userWindows()).all.find(({ id }) => id === handle.windowId)
      // A window that has left the list is judged by its handle alone, together with the rows that
      // were read.
      return isPrivateFront(listed ? identityOf(listed) : handle, rows) ? null : { text }
    },

    async picture(askId) {
      // The checks run from the setting to the permission to the front app, and each ends the call
      // before a frame is requested. The reason returned is therefore that of the first check that
      // failed.
      if (!screenCaptureAllowed()) return { none: 'capture_off' }
      if (!perception.screenRecordingGranted()) return { none: 'screen_recording' }
      const front = await userFront()
      if (!front) return { none: 'capture_failed' }
      if (isPrivateFront(front)) return { none: 'sensitive' }
      const frame = await perception.prefetch.frameNow()
      if (frame) return keep(askId, frame)
      // Has to follow frameNow directly, because it tells of the latest attempt, and another
      // capture in between could replace the reason.
      if (PRIVATE_SKIPS.includes(perception.frames.lastFrameSkip())) return { none: 'sensitive' }
      // After a permission is withdrawn, macOS still reports it as granted to the running process.
      return { none: (await perception.capture.mayCaptureQuietly()) ? 'capture_failed' : 'screen_recording' }
    },
  }
}
