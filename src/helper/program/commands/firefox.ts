/*
 * Opens, places, loads, reads, operates and closes windows of a Firefox process. The function at
 * the end checks the word, the permission and the input, and then runs one command between two
 * looks at the app in front. Commands that act on the page find their element by the row reference
 * in the request, wait for the page to settle, and return its address. A failure inside a command
 * becomes part of the reply together with the focus facts, while a refusal before it starts is
 * thrown.
 */
import type { Frame } from '../../../shared/desktop/frame.ts'
import type { Apps, Windows } from '../back.ts'
import {
  countTabs,
  type FirefoxAction,
  type FirefoxElement,
  type FirefoxWindow,
  type FirefoxWindows,
  findPage,
  pageOf,
} from '../firefox/elements.ts'
import { loadAddress, settle, stateOf, whenThere } from '../firefox/load-address.ts'
import { elementAt, type RowReference, readRows, takesText } from '../firefox/rows.ts'
import { type Command, MAYBE_ACTED, Refusal, requestOf, shows } from './command.ts'

const NEW_WINDOW_MS = 3000
const FIRST_PAGE_MS = 2000
const BLANK = { url: 'about:blank', capMs: 1000 }

/** Refuses a window that brought Firefox in front of the user's work. */
const CAME_FORWARD = 'came-forward'

/**
 * Whole words in any case: "ArrowUp", "up" and "page down" match, "a" doesn't. It separates keys
 * that are unknown here from known ones that are refused for another reason.
 */
const KEYS =
  /^(?:enter|return|space|spacebar| |tab|escape|backspace|(?:arrow)?(?:up|down|left|right)|page ?(?:up|down)|home|end)$/i
const PRESSING_KEYS = /^(?:enter|return|space|spacebar| )$/i

/**
 * The fields of all commands in one type. `requestOf` only proves that the input is an object, so
 * a field that a command needs may still be missing.
 */
type Request = FirefoxWindow &
  Frame &
  RowReference & { url: string; capMs: number; maxRows: number; maxText: number; text: string; key: string }

interface Asked {
  /** The app in front. */
  front: { pid: number; name: string }
  signal: AbortSignal
}

interface FirefoxDeps {
  firefox: FirefoxWindows
  apps: Apps
  windows: Pick<Windows, 'raise'>
  isTrusted(): boolean
}

/**
 * The usual way to choose an element. It throws for a disabled one, so no action is sent to it.
 */
function enabledAt(window: FirefoxElement, row: RowReference): FirefoxElement {
  const element = elementAt(window, row)
  if (!element.enabled) throw new Refusal('disabled')
  return element
}

/** What an app that doesn't answer was asked to do may still happen. */
const wordOf = ({ message }: Error) =>
  message === MAYBE_ACTED || message === 'app-not-responding' ? 'timeout' : message

/** The commands for a window of the user's Firefox. They send no keys, which could reach another window. */
export function createFirefoxCommand({ firefox, apps, windows, isTrusted }: FirefoxDeps): Command {
  // A failed look gives a pid of 0 and no name instead of an error, so the focus facts can't make
  // a command fail.
  const frontApp = () => apps.front().catch(() => ({ pid: 0, name: '' }))

  // Uses the look from before the command began, not a new one.
  function checkNotInFront({ pid }: FirefoxWindow, { front }: Asked): void {
    if (front.pid === pid) throw new Refusal('firefox-front')
  }

  /** Performs the action on an element of the page, and returns the address that the page has then. */
  async function actOn(
    request: Request,
    action: FirefoxAction,
    signal: AbortSignal,
    choose = enabledAt,
  ): Promise<{ url: string }> {
    // The choice is made inside `act`, so a refusal by `choose` stops the action.
    await whenThere(() => firefox.act(request, action, (root) => choose(root, request)), signal)
    await settle(signal)
    const { url } = await stateOf(firefox, request)
    // A page that reports no address falls back to the one in the request.
    return { url: url || request.pageUrl }
  }

  const commands: Record<string, (request: Request, asked: Asked) => Promise<object>> = {
    windows: async ({ pid }) => ({ windows: await firefox.list(pid) }),

    // Finds its new window by comparing lists, waits for the first page and loads a blank one. If
    // a step fails or Firefox comes to the front, it tries to undo what it did before it throws.
    async open(request, asked) {
      const { pid } = request
      const { front, signal } = asked
      checkNotInFront(request, asked)
      // Must be read before the window is opened, since the new window is the one whose id isn't
      // in this list.
      const known = (await firefox.list(pid)).map(({ windowId }) => windowId)
      const newWindows = async () =>
        (await firefox.list(pid)).filter(({ windowId }) => !known.includes(windowId))
      const isInFront = async () => (await frontApp()).pid === pid
      let window: FirefoxWindow | undefined

      async function openBlank(): Promise<void> {
        await firefox.open(pid)
        // A timeout isn't handled here, as the list that is read next decides.
        await shows(async () => (await newWindows()).length > 0, NEW_WINDOW_MS, signal)
        const [found, other] = await newWindows()
        // The user may have opened one too.
        if (!found || other) throw new Refusal('no-new-window')
        const own = { pid, windowId: found.windowId }
        // Set as soon as the window is known, so that the steps after a failure can close it.
        window = own
        if (await isInFront()) throw new Refusal(CAME_FORWARD)
        // The page with which a new window begins would replace an address that is loaded before it.
        const hasBegun = async () => !(await stateOf(firefox, own)).loading
        // A first page that takes longer doesn't end the command; the blank page is then loaded
        // anyway.
        await shows(hasBegun, FIRST_PAGE_MS, signal)
        await loadAddress(firefox, own, BLANK, signal)
      }

      // The error is kept for now, because closing the window and restoring the front app must
      // come before it is thrown.
      const failure = await openBlank().then(
        () => undefined,
        (error: Error) => error,
      )
      // Looks once more at the end, as Firefox may also come forward while the page loads. This
      // reason then replaces any other failure.
      const cameForward = failure?.message === CAME_FORWARD || (await isInFront())
      if (window && !failure && !cameForward) {
        const { windowId } = window
        const { main = false } = (await firefox.list(pid)).find((each) => each.windowId === windowId) ?? {}
        return { windowId, key: main, route: 'menu' }
      }
      // Errors while closing or raising are dropped, so the caller gets the original reason.
      if (window) await firefox.close(window, signal).catch(() => {})
      if (cameForward) await windows.raise({ pid: front.pid }).catch(() => {})
      throw cameForward ? new Refusal(CAME_FORWARD) : failure
    },

    async place(request) {
      const { x, y, w, h } = request
      return firefox.move(request, { x, y, w, h })
    },

    async navigate(request, asked) {
      checkNotInFront(request, asked)
      return loadAddress(firefox, request, request, asked.signal)
    },

    // The address, the tabs and the rows are all taken inside one `read`, so they describe the
    // same tree.
    snapshot: (request, { signal }) =>
      whenThere(
        () =>
          firefox.read(request, (root) => {
            const page = pageOf(root)
            const { url, label: title } = page
            return { url, title, tabs: countTabs(root), busy: page.isLoading(), ...readRows(page, request) }
          }),
        signal,
      ),

    press: (request, { signal }) => actOn(request, { kind: 'press' }, signal),

    // The checks run on the chosen element before the text is set, so a password field or an
    // element that takes no text stays as it was.
    async setvalue(request, { signal }) {
      const { text } = request
      const { url } = await actOn(request, { kind: 'set-value', text }, signal, (root) => {
        const field = enabledAt(root, request)
        if (!takesText(field)) throw new Refusal('not-a-text-target')
        if (field.secure) throw new Refusal('password-field')
        return field
      })
      // The text has been set by now, so a failed reading must not look like a failed command. It
      // only makes `verified` false.
      const value = await firefox
        .read(request, (root) => elementAt(root, request).value)
        .catch(() => undefined)
      return { url, verified: value === text }
    },

    // Sends no key, but turns Enter or Space on a row into a press. With a row given, "Enter" goes
    // on, "Home" is refused as `keyboard-unproven` and "a" as `unsupported-key`.
    async key(request, { signal }) {
      if (!KEYS.test(request.key)) throw new Refusal('unsupported-key')
      // Nobody knows yet whether a key reaches a window behind others.
      if (!request.path || !PRESSING_KEYS.test(request.key)) throw new Refusal('keyboard-unproven')
      return actOn(request, { kind: 'press' }, signal, (root) => {
        const element = enabledAt(root, request)
        // In a text field these keys would write or submit something, which a press doesn't do.
        if (takesText(element)) throw new Refusal('keyboard-unproven')
        return element
      })
    },

    // Chooses with `elementAt`, so a disabled element can be scrolled to as well.
    scrollto: (request, { signal }) => actOn(request, { kind: 'scroll-to-visible' }, signal, elementAt),

    async close(request, { signal }) {
      const { tabs, page } = await firefox.read(request, (root) => ({
        tabs: countTabs(root),
        page: findPage(root)?.url,
      }))
      // Closing the window would take further tabs with it, so it must have exactly one.
      if (tabs !== 1) throw new Refusal('foreign-tabs')
      // The page is compared only if the request names an address.
      if (request.url && request.url !== page) throw new Refusal('page-changed')
      if (!(await firefox.close(request, signal))) throw new Refusal('not-closed')
      return {}
    },
  }

  return async ({ args: [word = ''], input, signal }) => {
    const command = Object.hasOwn(commands, word) ? commands[word] : undefined
    if (!command) throw new Refusal('usage')
    if (!isTrusted()) throw new Refusal('accessibility-denied')
    const request = requestOf<Request>(input)
    const front = await frontApp()
    // Only the error's word goes into the reply; any further facts of a refusal are dropped.
    const outcome = await command(request, { front, signal }).then(
      (facts) => ({ ok: true, ...facts }),
      (error: Error) => ({ ok: false, error: wordOf(error) }),
    )
    // If the list fails, the reply just lacks the focused Firefox window, and the outcome of the
    // command stands.
    const [after, shown] = await Promise.all([frontApp(), firefox.list(request.pid).catch(() => [])])
    const recordOf = ({ pid, name }: Asked['front']) => ({ frontPid: pid, frontName: name })
    return {
      ...outcome,
      focusBefore: recordOf(front),
      focusAfter: { ...recordOf(after), firefoxFocusedWindow: shown.find(({ main }) => main)?.windowId },
    }
  }
}
