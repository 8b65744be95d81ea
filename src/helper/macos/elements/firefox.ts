/*
 * Lists, opens, moves, closes, reads and changes the windows of Firefox. Reading and acting start
 * alike: the window is found by its id and wrapped in an element that asks the app for its facts
 * only when they are used, and whose children are wrapped the same way. Callers see just these
 * wrappers; for an action, a map leads from the chosen wrapper back to its reference. Opening goes
 * through the menu bar, and moving and closing through `windowChanges`.
 */
import type { Menus, WindowChanges } from '../../program/back.ts'
import { MAYBE_ACTED, Refusal } from '../../program/commands/command.ts'
import type { FirefoxElement, FirefoxWindow, FirefoxWindows } from '../../program/firefox/elements.ts'
import type { ListWindows } from '../desktop/window-list.ts'
import type { Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { Attributes } from './attributes.ts'
import { isPassword } from './kinds.ts'
import type { PageTrees } from './page-trees.ts'
import type { ElementReader, ReadElement } from './read-element.ts'
import { ifReadable } from './read-window.ts'

/** The keys of the menu item that opens a window, which has another title in each language. */
const NEW_WINDOW = 'cmd+n'

interface FirefoxDeps {
  objects: Objects
  attributes: Attributes
  readElement: ElementReader
  listWindows: ListWindows
  pageTrees: PageTrees
  menus: Menus
  windowChanges: WindowChanges
}

export function createFirefoxWindows(deps: FirefoxDeps): FirefoxWindows {
  const { objects, attributes, readElement, listWindows, pageTrees, menus, windowChanges } = deps

  function windowsOf(pid: number): Ref[] {
    pageTrees.request(pid)
    return objects.listOf(attributes.read(attributes.app(pid), 'AXWindows'))
  }

  function windowOf({ pid, windowId }: FirefoxWindow): Ref {
    // The window is looked up anew on each call, because a reference lasts only until the end of
    // `objects.release` while the id stays.
    const found = windowsOf(pid).find((each) => attributes.windowIdOf(each) === windowId)
    if (found) return found
    // An app tells only of its windows on this desktop.
    const exists = listWindows('all').some(({ id }) => id === windowId)
    throw new Refusal(exists ? 'on-another-desktop' : 'window-gone')
  }

  /** Reads each element when it is first used. `refs` receives the references. */
  function elementOf(ref: Ref, refs: Map<FirefoxElement, Ref>): FirefoxElement {
    // Undefined means not read yet. A failed reading is kept as 'gone', since with undefined `??=`
    // would ask the app again at each property. An element that is gone then shows empty or false
    // facts instead of throwing.
    let known: ReadElement | 'gone' | undefined
    function facts(): ReadElement | undefined {
      known ??= ifReadable(() => readElement(ref)) ?? 'gone'
      return known === 'gone' ? undefined : known
    }
    const element: FirefoxElement = {
      get role() {
        const { role = '', subrole } = facts() ?? {}
        // A search field is told apart only by its subrole, so that is given in place of the
        // general role.
        return subrole === 'AXSearchField' ? subrole : role
      },
      get label() {
        return facts()?.label ?? ''
      },
      get value() {
        return facts()?.value
      },
      get url() {
        return facts()?.facts.url
      },
      get enabled() {
        return facts()?.enabled ?? false
      },
      get selected() {
        const { selected, checked } = facts()?.facts ?? {}
        return selected === true || checked === true
      },
      get secure() {
        return isPassword(facts()?.subrole)
      },
      // This and `isLoading` aren't part of the kept facts: each call asks the app again, so a
      // caller can wait for a change.
      identifier: () => objects.textOf(ifReadable(() => attributes.read(ref, 'AXDOMIdentifier'))) ?? '',
      // An element that gives no progress counts as loaded: 0.4 is loading, while 1 or nothing is
      // not.
      isLoading: () =>
        (objects.numberOf(ifReadable(() => attributes.read(ref, 'AXLoadingProgress'))) ?? 1) < 1,
      // Each call makes new wrappers, and every one is entered in `refs`, so whichever the caller
      // picks can be traced back. None of the children is read yet.
      children: () => (facts()?.children ?? []).map((child) => elementOf(child, refs)),
    }
    refs.set(element, ref)
    return element
  }

  return {
    list: async (pid) =>
      objects.release(() => {
        const windows = windowsOf(pid)
        const main = objects.elementOf(attributes.read(attributes.app(pid), 'AXFocusedWindow'))
        const mainId = main && attributes.windowIdOf(main)
        // Windows without an id are dropped, as no later command could name them. If the focused
        // window has no id either, none of the others is `main`.
        return windows
          .flatMap((each) => attributes.windowIdOf(each) ?? [])
          .map((windowId) => ({ windowId, main: windowId === mainId }))
      }),

    async open(pid) {
      const { items } = await menus.list(pid)
      // The match needs the exact form that menus.ts builds, with lower-case letters and 'cmd'
      // first.
      const item = items.find(({ keys }) => keys === NEW_WINDOW)
      if (!item) throw new Refusal('no-menu-item')
      await menus.press(pid, item.path).catch((error: Error) => {
        // The new window shows whether it was pressed.
        if (error.message !== MAYBE_ACTED) throw error
      })
    },

    move: async ({ pid, windowId }, to) => (await windowChanges.move({ pid, id: windowId }, to)).applied,
    close: ({ pid, windowId }, signal) => windowChanges.close({ pid, id: windowId }, signal),

    // `work` has to finish before it returns and must not keep the element, because its properties
    // may still ask the app through a reference that ends here.
    read: async (window, work) => objects.release(() => work(elementOf(windowOf(window), new Map()))),

    act: async (window, action, choose) =>
      objects.release(() => {
        const refs = new Map<FirefoxElement, Ref>()
        // `choose` must return a wrapper it reached from the one it was given, as the map knows no
        // others.
        const ref = refs.get(choose(elementOf(windowOf(window), refs)))!
        if (action.kind === 'set-value') attributes.set(ref, 'AXValue', objects.text(action.text))
        else attributes.perform(ref, action.kind === 'press' ? 'AXPress' : 'AXScrollToVisible')
      }),
  }
}
