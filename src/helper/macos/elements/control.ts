/*
 * Reads one window of an app into rows and keeps references to its elements, so that later actions
 * can name an element by the number of its row. `hold` starts this, and what it returns works on
 * those references until its `release` gives them back. Texts and presses go straight to an
 * element. A key needs the window to be turned to first, and a menu command needs this unless the
 * window is already the focused one of its app. What can't be done ends in a `Refusal` that names
 * the reason.
 */
import type { BackgroundAction, BackgroundWindows, Keyboard, Menus, WindowRows } from '../../program/back.ts'
import { Refusal, shows } from '../../program/commands/command.ts'
import type { MacFunctions, Ref } from '../system/functions.ts'
import { createFinder, type FindDeps } from './find-element.ts'
import type { PageTrees } from './page-trees.ts'
import { readWindow } from './read-window.ts'
import { createRowReader } from './rows.ts'

/** A change is looked for several times while Jarn waits for the answer. */
const READ_MS = { first: 2000, again: 700 }
/** How long an app may take to give its keys to another of its windows. */
const TURN_MS = 500

/**
 * Setting AXValue replaces the whole text of a field; setting AXSelectedText replaces only the
 * selection, or inserts at the caret when nothing is selected.
 */
const WRITTEN_ATTRIBUTES = { 'set-value': 'AXValue', 'insert-text': 'AXSelectedText' }

/**
 * The controller is not kept, so nothing can abort this signal, and the wait in `turnTo` can't be
 * cancelled through it.
 */
const never = new AbortController().signal

interface ControlDeps extends FindDeps {
  frontPid(): number
  pageTrees: PageTrees
  menus: Menus
  giveKeys(pid: number, windowId: number): boolean
  /** Returns a keyboard whose keys reach only this process. */
  keyboardOf(pid: number): Keyboard
}

interface OfWindow {
  pid: number
  id: number
}

/** Changes windows that stay behind the front one, through their elements wherever these can do it. */
export function createBackgroundWindows(deps: ControlDeps): BackgroundWindows {
  const { system, objects, attributes, readElement, frontPid, pageTrees, menus, giveKeys, keyboardOf } = deps
  const { functions: mac } = system
  const { idOf, describe } = createFinder(deps)
  const rowsOf = createRowReader({ ...deps, idOf })

  // A lookup that throws counts as absent, just like one that gives nothing, so a function can be
  // asked for on a system that lacks it.
  function has(name: keyof MacFunctions): boolean {
    try {
      return Boolean(mac[name])
    } catch {
      return false
    }
  }

  /** Its results stay valid until the end of `objects.release`. */
  function read({ pid, id }: OfWindow, budgetMs: number): WindowRows & { refs: Ref[] } {
    pageTrees.request(pid)
    const windows = objects.listOf(attributes.read(attributes.app(pid), 'AXWindows'))
    const window = windows.find((each) => attributes.windowIdOf(each) === id)
    if (!window) throw new Refusal('window-not-found')
    // The deadline is a moment, not a length: a budget of 700 ms that starts at 10000 gives 10700.
    // Finding the window isn't counted in it.
    const reading = readWindow(window, readElement, { deadline: performance.now() + budgetMs })
    const hasPage = reading.elements.some(({ element }) => element.role === 'AXWebArea')
    // A page whose tree is still being built makes the rows partial too, so that missing rows
    // aren't taken for an empty page. `refs` keeps the order of `reading.elements`, which
    // `withElement` relies on.
    return {
      rows: rowsOf(reading, { win: 0, pid, windowId: id }),
      partial: reading.partial || pageTrees.isBuilding(pid, [{ id, hasPage }]),
      visited: reading.visited,
      refs: reading.elements.map(({ element }) => element.ref),
    }
  }

  const isFirstOfApp = ({ pid, id }: OfWindow) =>
    objects.release(() => {
      // An app without a focused window gives false here, and `turnTo` then goes on looking until
      // its time is over.
      const first = objects.elementOf(attributes.read(attributes.app(pid), 'AXFocusedWindow'))
      return first !== undefined && attributes.windowIdOf(first) === id
    })

  /** Makes the window the one to which its app's keys and menu commands go. */
  async function turnTo(window: OfWindow): Promise<void> {
    // `giveKeys` changes something in the other app, so it comes last, after the checks that can
    // refuse without a trace.
    const { pid, id } = window
    // The user's own keys would go there, too.
    if (frontPid() === pid || !has('SLPSPostEventRecordTo') || !giveKeys(pid, id))
      throw new Refusal('unsupported-key')
    // The app takes up the change in its own time, so the result is looked for during up to 500 ms
    // before any key or menu command follows.
    if (!(await shows(async () => isFirstOfApp(window), TURN_MS, never))) throw new Refusal('unsupported-key')
  }

  async function pressMenu(window: OfWindow, path: readonly string[]): Promise<void> {
    // A menu command works on the focused window of its app. When that is already this one,
    // `turnTo` is skipped along with its refusals, so the command also works while the app is in
    // front.
    if (!isFirstOfApp(window)) await turnTo(window)
    try {
      await menus.press(window.pid, path)
    } catch (error) {
      // 'not-found' means that a title of the path is missing from the menus. Other errors, such
      // as 'disabled', pass on unchanged.
      throw (error as Error).message === 'not-found' ? new Refusal('target-gone') : error
    }
  }

  return {
    functions: () => ({
      records: has('GetProcessForPID') && has('SLPSPostEventRecordTo'),
      getWindow: has('_AXUIElementGetWindow'),
      postToPid: has('CGEventPostToPid'),
    }),

    async hold(window) {
      // The references of `read` end with `objects.release`, so each is retained once more before
      // that. The `release` returned below gives back this one count.
      const { refs, ...found } = objects.release(() => {
        const now = read(window, READ_MS.first)
        return { ...now, refs: now.refs.map((ref) => mac.CFRetain(ref)) }
      })

      /** Runs the work with the element of a row, if that still exists. */
      const withElement = <Result>(row: number, work: (ref: Ref) => Result): Result =>
        objects.release(() => {
          // A row's number is a place in the first reading. A number outside it, or any number
          // once `release` has emptied the list, gives undefined and ends in 'target-gone'.
          const ref = refs[row]
          try {
            if (ref) return work(ref)
          } catch (error) {
            // Only an element that no longer exists becomes 'target-gone'. Refusals of the work
            // itself, such as 'not-settable', reach the caller as they are.
            if ((error as Error).message !== 'stale-target') throw error
          }
          throw new Refusal('target-gone')
        })

      function write(ref: Ref, attribute: string, text: string): void {
        if (!attributes.isSettable(ref, attribute)) throw new Refusal('not-settable')
        attributes.set(ref, attribute, objects.text(text))
      }

      async function act(row: number, action: BackgroundAction): Promise<void> {
        if ('text' in action)
          withElement(row, (ref) => write(ref, WRITTEN_ATTRIBUTES[action.kind], action.text))
        else if (action.kind === 'press') withElement(row, (ref) => attributes.perform(ref, 'AXPress'))
        else if (action.kind === 'menu') await pressMenu(window, action.path)
        else {
          // The window comes first and the element second, because a key goes to the focused
          // element of the focused window. Focusing after the wait also leaves the app less time
          // to move the focus before the key is pressed.
          await turnTo(window)
          withElement(row, (ref) => {
            if (!attributes.isSettable(ref, 'AXFocused')) throw new Refusal('not-settable')
            attributes.set(ref, 'AXFocused', objects.yes())
          })
          await keyboardOf(window.pid).press(action.chord)
        }
      }

      return {
        ...found,
        async readAgain() {
          // The new references are dropped, as they end with this `objects.release`. Rows given to
          // `act` and `find` therefore still mean those of the first reading, not of this one.
          const { refs: _, ...now } = objects.release(() => read(window, READ_MS.again))
          return now
        },
        find: async (row) => withElement(row, (ref) => describe(ref)),
        act,
        release() {
          // `splice(0)` empties the list as it hands out the references, so a second call releases
          // nothing twice.
          for (const ref of refs.splice(0)) mac.CFRelease(ref)
        },
      }
    },
  }
}
