/*
 * Lists, moves, reads and acts on Firefox windows by running scripts inside Firefox with access to
 * its internals. Most scripts begin with the same tools, which find the window by an id derived
 * from its browsing context. A reading comes back as a tree of plain nodes, which become elements
 * with a Mac's role names. Live elements can't be held on to from here, so each one is remembered
 * by its path of child places, and an action walks that path again.
 */
import { Refusal } from '../../../../src/helper/program/commands/command.ts'
import type {
  FirefoxElement,
  FirefoxWindow,
  FirefoxWindows,
} from '../../../../src/helper/program/firefox/elements.ts'
import type { Firefox } from '../firefox.ts'

/** So that no window of the practice Mac's own has the same id. */
const FIRST_ID = 2 ** 20

/** What Firefox's roles are called on a Mac. */
const ROLES: Record<string, string> = {
  'check menu item': 'AXMenuItem',
  checkbutton: 'AXCheckBox',
  combobox: 'AXPopUpButton',
  document: 'AXWebArea',
  editcombobox: 'AXComboBox',
  entry: 'AXTextField',
  heading: 'AXHeading',
  link: 'AXLink',
  menuitem: 'AXMenuItem',
  pagetab: 'AXRadioButton',
  'password text': 'AXTextField',
  pushbutton: 'AXButton',
  radiobutton: 'AXRadioButton',
  searchbox: 'AXSearchField',
  statictext: 'AXStaticText',
  'text leaf': 'AXStaticText',
}

/**
 * One node as READ copies it out of Firefox. Only a document has a url here; that of a link
 * arrives as its value.
 */
interface ReadNode {
  role: string
  name: string
  value: string
  id: string
  url?: string
  states: string[]
  children: ReadNode[]
}

/** What the scripts share. Each gets the window's id first. */
const TOOLS = `
  const accessibility = Cc['@mozilla.org/accessibilityService;1'].getService(Ci.nsIAccessibilityService)
  const windows = [...Services.wm.getEnumerator('navigator:browser')]
  const idOf = (window) => ${FIRST_ID} + window.browsingContext.id
  const [id, ...rest] = args
  const window = windows.find((each) => idOf(each) === id)
  const childrenOf = (element) => {
    const found = []
    for (let child = element.firstChild; child; child = child.nextSibling) found.push(child)
    return found
  }
  const root = () => accessibility.getAccessibleFor(window.document)
`

/**
 * Runs without arguments, so the id and window of the shared tools are undefined here and go
 * unused.
 */
const LIST = `${TOOLS}
  return windows.map((each) => ({ windowId: idOf(each), main: Services.focus.activeWindow === each }))`

/**
 * Opens the new window from the latest one, so there has to be a browser window already.
 */
const OPEN = `Services.wm.getMostRecentWindow('navigator:browser').OpenBrowserWindow()`

/**
 * Answers with the frame as read back from the window, which can differ from the one asked for if
 * the system limits it.
 */
const MOVE = `${TOOLS}
  const [{ x, y, w, h }] = rest
  window.moveTo(x, y)
  window.resizeTo(w, h)
  return { x: window.screenX, y: window.screenY, w: window.outerWidth, h: window.outerHeight }`

const CLOSE = `${TOOLS} window.close()`

/**
 * Copies the whole tree below the window's document. Reading a property can throw for some
 * elements, so each text is read on its own and becomes empty on failure, which keeps one element
 * from spoiling the rest. A window that is gone gives null, which rootOf turns into a refusal.
 */
const READ = `${TOOLS}
  const textOf = (read) => { try { return read() || '' } catch { return '' } }
  function statesOf(element) {
    const [some, more] = [{}, {}]
    element.getState(some, more)
    const list = accessibility.getStringStates(some.value, more.value)
    return Array.from({ length: list.length }, (_, at) => list.item(at))
  }
  const read = (element) => {
    const role = accessibility.getStringRole(element.role)
    return {
      role,
      name: textOf(() => element.name),
      value: textOf(() => element.value),
      id: textOf(() => element.id),
      url: role === 'document' ? element.QueryInterface(Ci.nsIAccessibleDocument).URL : undefined,
      states: statesOf(element),
      children: childrenOf(element).map(read),
    }
  }
  return window ? read(root()) : null`

/**
 * Walks down from the root by child places: the path [0, 2] means the third child of the root's
 * first child, and an empty path the root itself. This finds the right element only while the tree
 * is as it was when read. Any action other than setting a value or pressing scrolls the element
 * into view.
 */
const ACT = `${TOOLS}
  const [path, action] = rest
  const element = path.reduce((parent, place) => childrenOf(parent)[place], root())
  if (action.kind === 'set-value')
    element.QueryInterface(Ci.nsIAccessibleEditableText).setTextContents(action.text)
  else if (action.kind === 'press') element.doAction(0)
  else element.scrollTo(Ci.nsIAccessibleScrollType.SCROLL_TYPE_ANYWHERE)`

/** Reads and presses the elements of the machine's Firefox through the service on which those of a Mac rest. */
export function createFirefoxBack(firefox: Firefox): FirefoxWindows {
  // Children are built when asked for, and each gets its parent's path plus its own place. Asking
  // twice gives new objects with equal paths, and each of them is recorded, so whichever the
  // caller chooses can be looked up.
  function elementOf(node: ReadNode, path: readonly number[], paths: Map<FirefoxElement, readonly number[]>) {
    const { states } = node
    // Roles without an entry in the table become plain groups.
    const role = ROLES[node.role] ?? 'AXGroup'
    // Decides below that the value is withheld, so a password never reaches the helper's element.
    const secure = states.includes('protected')
    const element: FirefoxElement = {
      role: role === 'AXTextField' && states.includes('multi line') ? 'AXTextArea' : role,
      label: node.name,
      value: secure || role === 'AXLink' ? undefined : node.value,
      url: role === 'AXLink' ? node.value : node.url,
      enabled: !states.includes('unavailable'),
      selected: states.includes('selected'),
      secure,
      identifier: () => node.id,
      isLoading: () => states.includes('busy'),
      children: () => node.children.map((child, place) => elementOf(child, [...path, place], paths)),
    }
    paths.set(element, path)
    return element
  }

  // Callers that only read can leave out the map; one that acts has to pass its own to learn the
  // paths.
  async function rootOf({ windowId }: FirefoxWindow, paths = new Map<FirefoxElement, readonly number[]>()) {
    const node = await firefox.run<ReadNode | null>(READ, [windowId])
    if (!node) throw new Refusal('window-gone')
    return elementOf(node, [], paths)
  }

  return {
    list: () => firefox.run(LIST, []),
    open: () => firefox.run(OPEN, []),
    move: ({ windowId }, to) => firefox.run(MOVE, [windowId, to]),
    async close({ windowId }) {
      await firefox.run(CLOSE, [windowId])
      return true
    },
    read: async (window, work) => work(await rootOf(window)),
    async act(window, action, choose) {
      // The map is keyed by object identity, so the choice has to be an element of this very
      // reading. One kept from an earlier reading has no path here.
      const paths = new Map<FirefoxElement, readonly number[]>()
      const chosen = choose(await rootOf(window, paths))
      await firefox.run(ACT, [window.windowId, paths.get(chosen), action])
    },
  }
}
