/*
 * Simulates a macOS desktop in plain objects and answers system calls from them. References stand
 * for apps, windows and elements: refOf makes one for an object and thingOf finds the object
 * again. Posted events change the shared state through receive or receiveBehind and then reach the
 * event taps. Delayed changes have no timers; frontApp applies those that are due when it is next
 * called, so whatever depends on the order of apps or windows has to ask it first. The caller gets
 * the live state back, and a change to it counts from the next call on.
 */
import { pathToFileURL } from 'node:url'
import koffi from 'koffi'
import { type Frame, type Point, pointInside } from '../../../shared/desktop/frame.ts'
import { KEY_CODES } from '../input/keys.ts'
import {
  type CFRange,
  type CGPoint,
  type MacMessages,
  type MacSystem,
  MESSAGES,
  type Ref,
} from '../system/functions.ts'
import { createEventTaps } from './event-taps.testing.ts'
import { createMemory, type Memory, throughC } from './memory.testing.ts'
import { createScreenCapture } from './screen-capture.testing.ts'

/**
 * Tags that say what a value holds, as AXValueGetType reports them. RANGE also selects the struct
 * that AXValueCreate reads, and ERROR marks an attribute that a batch read could not supply.
 */
const [POINT, SIZE, RECT, RANGE, ERROR] = [1, 2, 3, 4, 5]
const NO_SUCH_ATTRIBUTE = -25205
const NO_VALUE = -25212
/**
 * Turns the key table round, from code to character. A key whose name is longer than one
 * character, such as backspace, types a dot.
 */
const US_LAYOUT = Object.fromEntries(
  Object.entries(KEY_CODES).map(([key, code]) => [code, key.length === 1 ? key : '.']),
)
/** Each request for a Chromium app's pages starts this wait again. */
const PAGES_MS = 2000
/**
 * Error codes by fault. The one for a hanging app is also the answer to a press that opens a
 * dialog, although that press was taken.
 */
const FAULTS = { gone: -25202, hangs: -25204, 'not described': -25200 }
/**
 * Serves sizes as well as points, so a width arrives as x and a height as y.
 */
const POINT_TYPE = koffi.struct({ x: 'double', y: 'double' })
const RANGE_TYPE = koffi.struct({ location: 'int64_t', length: 'int64_t' })
/**
 * Four doubles in a row, named like the fields of a Frame, so a frame can be encoded without
 * rearranging it.
 */
const RECT_TYPE = koffi.struct({ x: 'double', y: 'double', w: 'double', h: 'double' })

/** An element of a simulated app. */
export interface StandInElement {
  /**
   * Three roles change what the desk does: AXWebArea can stay hidden until its app's pages are
   * built, AXWindow refuses the focus, and AXTextArea alone answers for the bounds of a range.
   */
  role: string
  subrole?: string
  title?: string
  /**
   * Typing changes it only while it is a string. An element without this property also reports
   * AXValue as not settable.
   */
  value?: string | number
  url?: string
  /**
   * In screen coordinates, not relative to the parent, because hit tests compare it directly with
   * the pointer.
   */
  frame: Frame
  enabled?: boolean
  /**
   * Left undefined, the attribute is absent, which differs from false.
   */
  selected?: boolean
  /** It has just disappeared, its app hangs, or the app can't describe it. */
  fault?: keyof typeof FAULTS
  /** A press opens a dialog, and the app answers when that is closed. */
  opensDialog?: boolean
  /** Inserting text returns success, and does nothing. */
  dropsText?: boolean
  /** Called after the app has taken a text or a press. */
  taken?(): void
  /**
   * It is reached only through its attribute. List it among the children too if its window or
   * process will be asked for, since those are found by walking the children.
   */
  scrollBar?: StandInElement
  /** For a window: the button that Return presses. */
  defaultButton?: StandInElement
  closeButton?: StandInElement
  /** Further attributes, by their names. */
  more?: Record<string, string | number | boolean>
  /**
   * Later ones lie on top: of several at one point, the hit test takes the last.
   */
  children?: StandInElement[]
}

/**
 * The desk changes these objects and their order in place, so a caller sees the effects on its own
 * objects, and a second desk built from them would start with those changes.
 */
export interface StandInApp {
  menuBar?: StandInElement
  pid: number
  /** What the system shows. */
  name: string
  /** The path of its file; an app without one has no file. */
  file?: string
  /**
   * With an empty one, the process counts as no app when it is looked up by its pid.
   */
  bundle: string
  /** It has no place in the Dock yet. */
  isStarting?: boolean
  /** It never has a place in the Dock. */
  inMenuBar?: boolean
  /** It is built on Chromium: the attribute that makes it build the elements of its pages. */
  pagesSwitch?: 'AXEnhancedUserInterface' | 'AXManualAccessibility'
  /** How long it takes to come forward, and then to raise one of its windows. */
  followsMs?: number
  /** The window used last comes first. It is the one that comes forward with the app. */
  windows: (StandInElement & {
    /**
     * Must not be 0, which _AXUIElementGetWindow treats as no window.
     */
    id: number
    layer?: number
    isElsewhere?: boolean
    /** What the window server calls it, where that is another title. */
    listedTitle?: string
  })[]
}

/**
 * One shape for keyboard, mouse and plain position events. A position makes it a pointer event;
 * keyboard events carry no type, and the taps derive theirs from down.
 */
interface EventContent {
  type?: number
  key?: number
  down?: boolean
  text?: string
  at?: CGPoint
  flags?: number
  /** Further facts, by their numbers. */
  fields?: Record<number, number>
}

/** macOS with these apps, the front one first. What the program calls goes through C. */
export function createDesk(apps: StandInApp[]) {
  const memory: Memory = createMemory()
  const { functions: own, make, find, text, number, boolean, holding, writeRef, retain, constant } = memory
  // One reference for each object, so asking twice for the same element gives the same reference.
  const refs = new Map<object, Ref>()
  const state = {
    trusted: true,
    focused: undefined as StandInElement | undefined,
    selectedAll: false,
    pointer: { x: 0, y: 0 },
    /** What was done to the elements without the pointer or the keyboard. */
    actions: [] as string[],
    /** What the keys type that differ from a US keyboard's. */
    layout: {} as Record<number, string>,
    /** The keys that were sent, by their codes. Those to a single process name the window that got them. */
    sent: [] as { key: number; flags: number; window?: number | undefined }[],
    /** What has been copied. */
    copied: undefined as string | undefined,
    /** Whether the program may listen to the user's input. */
    listens: false,
    flags: 0,
    /** The keys that the user holds. */
    held: [] as number[],
    presses: 0,
    modifierChanges: 0,
    secure: false,
    /** The processes that record, with their bundles. CoreAudio also lists those that only play. */
    recorders: [] as { pid: number; bundle: string; usesOtherMicrophone?: boolean; onlyPlays?: boolean }[],
    /** How CoreAudio says that the chosen microphone is connected; empty for one that doesn't tell. */
    microphoneConnection: '',
  }
  // Has no content; it is recognised by identity as the system-wide element.
  const desktop = {}
  /** The windows that get their app's keys while it is behind others, and the elements that have the focus there. */
  const keyWindows = new Map<StandInApp, { window: StandInApp['windows'][number]; step: number }>()
  const focusedBehind = new Map<StandInApp, StandInElement>()
  /** When each Chromium app was last asked for its pages. */
  const pagesAskedAt = new Map<StandInApp, number>()
  /** The app that is about to come forward. */
  let coming: { app: StandInApp; at: number } | undefined
  /** The window that the app in front is about to raise. */
  let rising: { window: object; at: number } | undefined

  // Makes the app the first one. With A, B, C in order, bringing C forward gives C, A, B.
  function bringForward(app: StandInApp): void {
    apps.splice(0, 0, ...apps.splice(apps.indexOf(app), 1))
    // The system shows another desktop only for an app that has no window on this one.
    if (app.windows.every(({ isElsewhere }) => isElsewhere))
      for (const window of app.windows) window.isElsewhere = false
  }

  /** Returns the app in front. */
  function frontApp(): StandInApp {
    // A due app moves to the front here. A raise still pending belonged to the app that was in
    // front before, so it is dropped.
    if (coming && performance.now() >= coming.at) {
      bringForward(coming.app)
      coming = undefined
      rising = undefined
    }
    const front = apps[0]!
    // The raise happens only after its delay. Until then the old window stays first, and callers
    // see it as the focused one.
    if (rising && performance.now() >= rising.at) {
      // A place of -1 means that the window is not one of the front app's, and 0 that it is
      // already first; both need no move.
      const place = (front.windows as object[]).indexOf(rising.window)
      if (place > 0) front.windows.unshift(...front.windows.splice(place, 1))
      rising = undefined
    }
    return front
  }

  // An app without a switch has its pages from the start. One asked at 1000 ms has them from 3000
  // ms on, and one never asked subtracts infinity and so never reaches the wait.
  const hasPages = (app: StandInApp) =>
    !app.pagesSwitch || performance.now() - (pagesAskedAt.get(app) ?? Number.POSITIVE_INFINITY) >= PAGES_MS

  /** The reference of an app, a window or an element, which the desk keeps. */
  function refOf(thing: object): Ref {
    const ref = refs.get(thing) ?? make('element', thing)
    refs.set(thing, ref)
    return ref
  }
  // For answers that the caller owns and releases. The extra retain keeps that release from taking
  // away the desk's own reference.
  const copyOf = (thing: object) => retain(refOf(thing))

  function contentOf(value: string | number | boolean): Ref {
    if (typeof value === 'boolean') return boolean(value)
    return typeof value === 'number' ? number(value) : text(value)
  }
  // Also carries sizes, with the width in x and the height in y, and errors, with the code in x.
  const pair = (type: number, x: number, y: number) => make('value', { type, x, y })
  const list = (parts: Ref[]) => holding('list', null, parts)
  // Lists a parent before its children, which the hit test relies on to find the innermost element
  // last.
  const allElements = (element: StandInElement): StandInElement[] => [
    element,
    ...(element.children ?? []).flatMap(allElements),
  ]
  // Undefined for the desktop and for an element that is in no window's tree.
  const appOf = (thing: object) =>
    apps.find(
      (app) => app === thing || app.windows.some((window) => allElements(window).includes(thing as never)),
    )
  const windowOf = (thing: object) =>
    apps.flatMap(({ windows }) => windows).find((window) => allElements(window).includes(thing as never))

  const isBuilt = (element: StandInElement) => element.role !== 'AXWebArea' || hasPages(appOf(element)!)

  /** Returns a new reference; undefined when there is no such attribute. */
  function attributeOf(thing: object, name: string): Ref | undefined {
    // Asked before anything else, so that a due change of app or window already shows in the
    // attribute being read.
    const front = frontApp()
    if (thing === desktop) {
      if (name === 'AXFocusedApplication') return copyOf(front)
      return name === 'AXFocusedUIElement' && state.focused ? copyOf(state.focused) : undefined
    }
    // Having windows is what tells an app from an element; everything below this block is about
    // elements.
    if ('windows' in thing) {
      const app = thing as StandInApp
      // Windows on another desktop are missing from the app's list and are never its focused
      // window, though the window server can still list them.
      const here = app.windows.filter(({ isElsewhere }) => !isElsewhere)
      if (name === 'AXWindows') return list(here.map(copyOf))
      if (name === 'AXMenuBar') return app.menuBar && copyOf(app.menuBar)
      if (name === 'AXFrontmost') return boolean(front === app)
      // Stays false during the wait after a request, and turns true once the pages are built.
      if (name === app.pagesSwitch) return boolean(pagesAskedAt.has(app) && hasPages(app))
      return name === 'AXFocusedWindow' && here[0] ? copyOf(here[0]) : undefined
    }
    const element = thing as StandInElement
    const { x, y, w, h } = element.frame
    // Functions rather than values, so that only the attribute asked for creates or retains a
    // reference.
    const values: Record<string, () => Ref | undefined> = {
      AXRole: () => text(element.role),
      AXSubrole: () => (element.subrole ? text(element.subrole) : undefined),
      AXTitle: () => (element.title === undefined ? undefined : text(element.title)),
      AXValue: () => (element.value === undefined ? undefined : contentOf(element.value)),
      AXURL: () => (element.url ? holding('address', null, [text(element.url)]) : undefined),
      AXPosition: () => pair(POINT, x, y),
      AXSize: () => pair(SIZE, w, h),
      AXEnabled: () => boolean(element.enabled !== false),
      AXFocused: () => boolean(state.focused === element),
      AXSelected: () => (element.selected === undefined ? undefined : boolean(element.selected)),
      // An unbuilt page is left out together with everything under it, as the walk down the tree
      // never reaches it.
      AXChildren: () => list((element.children ?? []).filter(isBuilt).map(copyOf)),
      AXWindow: () => copyOf(windowOf(element)!),
      AXDefaultButton: () => element.defaultButton && copyOf(element.defaultButton),
      AXCloseButton: () => element.closeButton && copyOf(element.closeButton),
      AXVerticalScrollBar: () => element.scrollBar && copyOf(element.scrollBar),
      // Searches the whole window for the element that lists this one. A window itself has no such
      // parent, so the attribute is absent.
      AXParent: () => {
        const parent = allElements(windowOf(element)!).find(({ children }) => children?.includes(element))
        return parent && copyOf(parent)
      },
    }
    const own = element.more?.[name]
    // A further attribute counts only where the table gives nothing, so it can supply a missing
    // title but not replace an existing one.
    return values[name]?.() ?? (own === undefined ? undefined : contentOf(own))
  }

  const thingOf = (ref: Ref) => find(ref, 'element').content as object
  const nameOf = (ref: Ref) => find(ref, 'text').content as string
  // Only the first window that contains the point is searched, since it covers those behind it.
  // Among its elements the last match wins: for a button inside a group, the button.
  const elementAt = (at: Point) =>
    apps
      .flatMap(({ windows }) => windows)
      .filter(({ frame }) => pointInside(at, frame))
      .slice(0, 1)
      .flatMap((window) => [window, ...(window.children ?? []).filter(isBuilt).flatMap(allElements)])
      .findLast(({ frame }) => pointInside(at, frame))

  /** An app behind others drops its keys, unless one of its windows was made to get them. */
  function receiveBehind(app: StandInApp, { key, down, flags = 0 }: EventContent): void {
    const { window, step } = keyWindows.get(app) ?? {}
    const focused = focusedBehind.get(app)
    // A key counts only after the second record for a window, and only if the element focused
    // behind lies in that same window. Key releases are not recorded.
    if (step === 2 && down && key !== undefined && focused && windowOf(focused) === window)
      state.sent.push({ key, flags, window: window?.id })
  }

  function receive({ type, key, down, text: typed, at, flags = 0 }: EventContent): void {
    // A pointer event ends here and never touches text. Type 1 also moves the focus, to nothing if
    // the point hits no element.
    if (at) {
      state.pointer = at
      if (type === 1) state.focused = elementAt(at)
      return
    }
    // The key is noted when it goes down and the text changes when it comes up, so one down and up
    // pair gives one entry and one change.
    if (down && key !== undefined) state.sent.push({ key, flags })
    const field = state.focused
    if (!down || typeof field?.value !== 'string') return
    // Exactly this flag with the a key selects everything; with a further flag the key would type
    // instead.
    if (flags === 0x100000 && key === KEY_CODES.a) state.selectedAll = true
    else {
      // With "abc" in the field, typing x gives "abcx" and backspace gives "ab". After selecting
      // all, the same keys give "x" and an empty text.
      const before = state.selectedAll ? '' : field.value
      field.value = key === KEY_CODES.backspace ? before.slice(0, -1) : before + (typed ?? '')
      state.selectedAll = false
    }
  }

  const event = (content: EventContent) => make('other', content)
  // Alters the event in place, so flags, text and fields can be set one after another on the same
  // reference before it is posted.
  const change = (ref: Ref, content: EventContent) => void Object.assign(find(ref).content as object, content)

  function windowInfo(
    app: StandInApp,
    { id, title, listedTitle = title, layer = 0, frame, isElsewhere }: StandInApp['windows'][number],
  ): Ref {
    // The listed title falls back to the element's title, and to an empty text if there is
    // neither.
    const facts: [Parameters<MacSystem['constant']>[0], Ref][] = [
      ['kCGWindowNumber', number(id)],
      ['kCGWindowOwnerPID', number(app.pid)],
      ['kCGWindowOwnerName', text(app.name)],
      ['kCGWindowName', text(listedTitle ?? '')],
      ['kCGWindowLayer', number(layer)],
      ['kCGWindowIsOnscreen', boolean(!isElsewhere)],
      ['kCGWindowBounds', make('dictionary', frame)],
    ]
    return holding(
      'dictionary',
      facts.map(([name]) => name),
      facts.map(([, value]) => value),
    )
  }

  // Can be set only until the list of recorders is first read; after that the choice between live
  // and frozen is fixed.
  let hasAudioThread = false
  let firstRecorders: typeof state.recorders | undefined
  /** Without a thread of its own, CoreAudio never learns of a change. */
  function heardRecorders() {
    // The first reading copies the list. Without the thread, a process added later never shows up,
    // while with it the live list is returned.
    firstRecorders ??= [...state.recorders]
    return hasAudioThread ? state.recorders : firstRecorders
  }

  /** The process objects are numbered from 100 on. */
  function audioProperty(object: number, address: bigint): Buffer {
    // The selector is a four-letter code kept as a little-endian number, so its bytes arrive
    // backwards: 'prs#' comes as '#srp' and is reversed to be readable.
    const selector = Buffer.from(koffi.decode(address, 'uint8_t', 4) as number[])
      .reverse()
      .toString('latin1')
    // Read before the selector is looked at, so any property read settles which list counts.
    // Object 101 is then the second recorder.
    const recorders = heardRecorders()
    const recorder = recorders[object - 100]
    // The one property here that is a reference of 8 bytes; the others are 32-bit numbers.
    if (selector === 'pbid') {
      const ref = Buffer.alloc(8)
      ref.writeBigUInt64LE(text(recorder!.bundle))
      return ref
    }
    // The whole table is built for each call, also for objects that are no recorder, hence the
    // fallbacks. An empty connection is padded to four zero bytes and so reads as 0.
    const numbers: Record<string, number[]> = {
      'dIn ': [50],
      tran: [object === 50 ? Buffer.from(state.microphoneConnection.padStart(4, '\0')).readUInt32BE() : 0],
      gone: [Number(recorders.some((each) => !each.usesOtherMicrophone && !each.onlyPlays))],
      'prs#': recorders.map((_, at) => 100 + at),
      piri: [Number(!recorder?.onlyPlays)],
      ppid: [recorder?.pid ?? 0],
    }
    // Four bytes for each number, so two recorders make 8 bytes. A selector missing from the table
    // throws.
    return Buffer.from(Uint32Array.from(numbers[selector]!).buffer)
  }

  // The permission is asked for at each opening of a tap, so a later change of state.listens takes
  // effect.
  const taps = createEventTaps(memory, () => state.listens)
  const names = new Map<string, Ref>()
  /** Classes and selectors stay for ever. */
  function nameRef(name: string): Ref {
    // The same name gives the same reference each time, and it is kept in the map.
    const known = names.get(name) ?? text(name)
    names.set(name, known)
    return known
  }
  const capture = createScreenCapture(memory, () => apps.map(({ pid }) => pid))

  const functions = memory.declare({
    ...own,
    ...taps.functions,
    AXIsProcessTrusted: () => state.trusted,
    AXIsProcessTrustedWithOptions: () => state.trusted,
    // An unknown pid still gets a reference, to an empty object that belongs to no app.
    AXUIElementCreateApplication: (pid: number) => copyOf(apps.find((app) => app.pid === pid) ?? {}),
    AXUIElementCreateSystemWide: () => copyOf(desktop),
    AXUIElementSetMessagingTimeout: () => 0,
    // The result is written only on success, and the caller then owns the reference in it.
    AXUIElementCopyAttributeValue(ref: Ref, name: Ref, result: bigint) {
      const value = attributeOf(thingOf(ref), nameOf(name))
      if (value) writeRef(result, value)
      return value ? 0 : NO_VALUE
    },
    // A faulty element fails the whole call. Otherwise each missing attribute keeps its place as
    // an error value, so the third result still belongs to the third name.
    AXUIElementCopyMultipleAttributeValues(ref: Ref, names: Ref, _options: number, result: bigint) {
      const { fault } = thingOf(ref) as StandInElement
      if (fault) return FAULTS[fault]
      const wanted = find(names, 'list').members.map(nameOf)
      writeRef(
        result,
        list(wanted.map((name) => attributeOf(thingOf(ref), name) ?? pair(ERROR, NO_VALUE, 0))),
      )
      return 0
    },
    // In a text area at x 100, the range from 3 with length 2 gives a rectangle at x 130 that is
    // 20 wide. All text counts as one line.
    AXUIElementCopyParameterizedAttributeValue(ref: Ref, _name: Ref, range: Ref, result: bigint) {
      const { role, frame } = thingOf(ref) as StandInElement
      if (role !== 'AXTextArea') return NO_SUCH_ATTRIBUTE
      // Each character is 10 points wide.
      const { location, length } = find(range, 'value').content as CFRange
      writeRef(
        result,
        make('value', { type: RECT, x: frame.x + 10 * location, y: frame.y, w: 10 * length, h: 20 }),
      )
      return 0
    },
    AXUIElementIsAttributeSettable(ref: Ref, name: Ref, result: bigint) {
      koffi.encode(result, 'uint8_t', nameOf(name) !== 'AXValue' || 'value' in thingOf(ref) ? 1 : 0)
      return 0
    },
    AXUIElementSetAttributeValue(ref: Ref, name: Ref, value: Ref) {
      const attribute = nameOf(name)
      if ('windows' in thingOf(ref)) {
        const app = thingOf(ref) as StandInApp
        // A request that is still pending keeps its time, so repeating it doesn't postpone the
        // app, and a request for another app doesn't replace it.
        if (attribute === 'AXFrontmost') coming ??= { app, at: performance.now() + (app.followsMs ?? 0) }
        else if (attribute === app.pagesSwitch) {
          // Setting it to true starts the wait again even if the pages were built; any other value
          // forgets them.
          if (value === constant('kCFBooleanTrue')) pagesAskedAt.set(app, performance.now())
          else pagesAskedAt.delete(app)
        } else if (attribute === 'AXManualAccessibility') return NO_SUCH_ATTRIBUTE
        state.actions.push(attribute)
        return 0
      }
      const element = thingOf(ref) as StandInElement
      if (attribute === 'AXValue') element.value = find(value).content as string | number
      // The text is added at the end of the value, whatever is selected. An element that drops
      // text still returns success below.
      if (attribute === 'AXSelectedText' && !element.dropsText)
        element.value = `${element.value ?? ''}${find(value).content}`
      if (attribute === 'AXFocused' && element.role === 'AXWindow') return NO_SUCH_ATTRIBUTE
      const app = appOf(element)!
      // Focus given to an app behind is kept apart, so state.focused stays where the user's keys
      // go.
      if (attribute === 'AXFocused' && app !== frontApp()) focusedBehind.set(app, element)
      else if (attribute === 'AXFocused') state.focused = element
      else if (!element.dropsText) element.taken?.()
      // Only points and sizes have these parts; for a text or a number both fall back to 0 and go
      // unused.
      const { x = 0, y = 0 } = find(value).content as Partial<Point>
      if (attribute === 'AXPosition') element.frame = { ...element.frame, x, y }
      if (attribute === 'AXSize') element.frame = { ...element.frame, w: x, h: y }
      state.actions.push(attribute)
      return 0
    },
    // A disabled element returns before anything is recorded, so state.actions shows whether a
    // press really arrived.
    AXUIElementPerformAction(ref: Ref, action: Ref) {
      const thing = thingOf(ref) as StandInElement
      const { title, opensDialog } = thing
      // A press on a disabled one returns success, too.
      if (thing.enabled === false) return 0
      thing.taken?.()
      // An app behind another one keeps its last used window.
      const { windows, followsMs = 0 } = frontApp()
      // Only a window of the app in front starts to rise, after that app's delay. Asking again for
      // the same window keeps the first time.
      if (
        nameOf(action) === 'AXRaise' &&
        (windows as StandInElement[]).includes(thing) &&
        rising?.window !== thing
      )
        rising = { window: thing, at: performance.now() + followsMs }
      state.actions.push(`${nameOf(action)} ${title}`)
      // The error comes although the press is already taken and recorded, so a caller must not
      // read it as a press that failed.
      return opensDialog ? FAULTS.hangs : 0
    },
    AXUIElementCopyElementAtPosition(_desktop: Ref, x: number, y: number, result: bigint) {
      const found = elementAt({ x, y })
      if (found) writeRef(result, copyOf(found))
      return found ? 0 : NO_VALUE
    },
    AXUIElementGetPid(ref: Ref, result: bigint) {
      koffi.encode(result, 'int32_t', appOf(thingOf(ref))?.pid ?? 0)
      return 0
    },
    // Writes 0 and returns an error for an element outside all windows, such as an app.
    _AXUIElementGetWindow(ref: Ref, result: bigint) {
      const id = (windowOf(thingOf(ref)) as StandInApp['windows'][number] | undefined)?.id
      koffi.encode(result, 'uint32_t', id ?? 0)
      return id ? 0 : NO_VALUE
    },
    AXValueGetType: (ref: Ref) => (find(ref, 'value').content as { type: number }).type,
    // A missing width tells a point or a size, with two doubles, from a rectangle with four.
    AXValueGetValue(ref: Ref, _type: number, result: bigint) {
      const { x, y, w, h } = find(ref, 'value').content as Frame
      koffi.encode(result, 'double', w === undefined ? [x, y] : [x, y, w, h], w === undefined ? 2 : 4)
      return true
    },
    // Every type but a range is read as two doubles, so a size ends up in x and y, where setting
    // AXSize looks for it.
    AXValueCreate: (type: number, value: bigint) =>
      make('value', { type, ...koffi.decode(value, type === RANGE ? RANGE_TYPE : POINT_TYPE) }),
    // Option 0 lists the windows of all desktops, any other only those on this one. They come in
    // the order of the apps, the front one's first.
    CGWindowListCopyWindowInfo: (options: number) =>
      list(
        apps.flatMap((app) =>
          app.windows
            .filter(({ isElsewhere }) => options === 0 || !isElsewhere)
            .map((window) => windowInfo(app, window)),
        ),
      ),
    CGRectMakeWithDictionaryRepresentation(ref: Ref, result: bigint) {
      koffi.encode(result, RECT_TYPE, find(ref, 'dictionary').content)
      return true
    },
    CGGetActiveDisplayList(_most: number, displays: bigint, count: bigint) {
      koffi.encode(displays, 'uint32_t', 1)
      koffi.encode(count, 'uint32_t', 1)
      return 0
    },
    CGDisplayBounds: () => ({ origin: { x: 0, y: 0 }, size: { width: 1440, height: 900 } }),
    CGDisplayIsBuiltin: () => 1,
    CGDisplayMirrorsDisplay: () => 0,
    CGDisplayVendorNumber: () => 0,
    CGDisplayModelNumber: () => 0,
    CGDisplaySerialNumber: () => 0,
    CGDisplayCopyDisplayMode: () => make('other', {}),
    // Twice the 1440 points of the display's bounds, so the simulated display has a scale of 2.
    CGDisplayModeGetPixelWidth: () => 2880,
    CGDisplayModeRelease: memory.release,
    CGEventSourceCreate: () => make('other', {}),
    CGEventSourceFlagsState: () => state.flags,
    CGEventSourceKeyState: (_state: number, key: number) => state.held.includes(key),
    // Type 12 has a counter of its own; all other types share the one for presses.
    CGEventSourceCounterForEventType: (_state: number, type: number) =>
      type === 12 ? state.modifierChanges : state.presses,
    // The pointer is moving, and the wheel is turned.
    CGEventSourceSecondsSinceLastEventType: (_state: number, type: number) =>
      type === 5 || type === 22 ? 0 : 10,
    // Lets the program read the pointer's place from a fresh event. A later move replaces the
    // point instead of altering it, so this event keeps its place.
    CGEventCreate: () => event({ at: state.pointer }),
    CGEventGetLocation: (ref: Ref) => (find(ref).content as EventContent).at,
    CGEventCreateKeyboardEvent: (_source: Ref, key: number, down: boolean) => event({ key, down }),
    CGEventKeyboardSetUnicodeString: (ref: Ref, length: number, characters: bigint) =>
      change(ref, { text: koffi.decode(characters, 'char16_t', length) }),
    CGEventCreateMouseEvent: (_source: Ref, type: number, at: CGPoint) => event({ type, at }),
    CGEventSetFlags: (ref: Ref, flags: number) => change(ref, { flags }),
    CGEventSetIntegerValueField: (ref: Ref, field: number, value: number) =>
      change(ref, { fields: { ...(find(ref).content as EventContent).fields, [field]: value } }),
    CGEventGetIntegerValueField: (ref: Ref, field: number) =>
      (find(ref).content as EventContent).fields?.[field] ?? 0,
    // The desk takes the event first, then the taps get it under the pid of the app in front.
    CGEventPost(_place: number, ref: Ref) {
      const content = find(ref).content as EventContent
      receive(content)
      taps.pass(content, frontApp().pid)
    },
    // Goes past the pointer and the focus in front. The taps hear of the event even if no app has
    // this pid.
    CGEventPostToPid(pid: number, ref: Ref) {
      const content = find(ref).content as EventContent
      const app = apps.find((each) => each.pid === pid)
      if (app) receiveBehind(app, content)
      taps.pass(content, pid)
    },
    // Keeps just the pid in the process's first four bytes, where SLPSPostEventRecordTo reads it
    // back.
    GetProcessForPID(pid: number, process: bigint) {
      koffi.encode(process, 'uint32_t', pid)
      return 0
    },
    // Takes the two records that make a window behind others get keys. The step is in byte 8 and
    // the window's id at 0x3c; a malformed record throws instead of being ignored.
    SLPSPostEventRecordTo(process: bigint, address: bigint) {
      const record = Buffer.from(koffi.decode(address, 'uint8_t', 0xf8) as number[])
      const app = apps.find(({ pid }) => pid === koffi.decode(process, 'uint32_t'))
      const window = app?.windows.find(({ id }) => id === record.readUInt32LE(0x3c))
      const step = record[8]!
      if (!app || !window || record[4] !== 0xf8 || record[0x3a] !== 0x10) throw new Error('a wrong record')
      const before = keyWindows.get(app)
      // The second step counts only if the last record for this app named the same window.
      if (step === 2 && before?.window !== window) throw new Error('the first record is missing')
      keyWindows.set(app, { window, step })
      // The window becomes its app's first, while the app itself stays behind.
      if (step === 2) app.windows.unshift(...app.windows.splice(app.windows.indexOf(window), 1))
      return 0
    },
    CGPreflightScreenCaptureAccess: () => true,
    CGPreflightListenEventAccess: () => state.listens,
    AudioObjectGetPropertyDataSize(object: number, address: bigint, _size: number, _by: Ref, size: bigint) {
      koffi.encode(size, 'uint32_t', audioProperty(object, address).length)
      return 0
    },
    // Writes the whole property without regard to the size passed in, so the buffer has to be as
    // large as the size call reported.
    AudioObjectGetPropertyData(...call: [number, bigint, number, Ref, bigint, bigint]) {
      const data = audioProperty(call[0], call[1])
      koffi.encode(call[5], 'uint8_t', [...data], data.length)
      return 0
    },
    AudioObjectSetPropertyData(...call: [number, bigint, number, Ref, number, bigint]) {
      const [object, address, , , size, data] = call
      const selector = koffi.decode(address, 'uint32_t')
      // The value is decoded only if object, selector and size all match, so 8 bytes are there to
      // read. It has to be 0 to count.
      const asksForThread = object === 1 && selector === 0x726e6c70 && size === 8
      // It counts only before any other call.
      if (!firstRecorders) hasAudioThread = asksForThread && Number(koffi.decode(data, 'uint64_t')) === 0
      return 0
    },
    IsSecureEventInputEnabled: () => state.secure,
    TISCopyCurrentKeyboardLayoutInputSource: () => make('other', {}),
    // Returns the source in place of its layout data, which is enough because UCKeyTranslate
    // ignores the layout it gets.
    TISGetInputSourceProperty: (source: Ref) => source,
    LMGetKbdType: () => 0,
    UCKeyTranslate(
      _layout: Ref,
      code: number,
      ...more: [number, number, number, number, bigint, number, bigint, bigint]
    ) {
      // An entry in state.layout goes before the US key. Only its first UTF-16 unit is written, so
      // an entry should be a single character.
      const typed = state.layout[code] ?? US_LAYOUT[code]!
      koffi.encode(more[6], 'uint64_t', typed.length)
      koffi.encode(more[7], 'uint16_t', typed.charCodeAt(0))
      return 0
    },
    objc_getClass: nameRef,
    sel_registerName: nameRef,
    ...capture.functions,
  })

  const clipboard = list([text('public.utf8-plain-text')])
  // Notes a fault and returns null instead of throwing, so a test learns of it only by looking at
  // memory.faults.
  const unknown = (message: string) => () => {
    memory.faults.push(`${message}: it has no stand-in`)
    return null
  }
  const messages = {
    ...capture.messages,
    objectWith: unknown('objectWith'),
    // An empty text stands for a cleared clipboard and undefined for one never cleared. After
    // taking "abc", it refuses a second text until it is cleared again.
    isDoneWith(_board: Ref, _selector: Ref, copied: Ref, type: Ref) {
      // The clipboard takes a text only after it was cleared.
      const isTaken = state.copied === '' && nameOf(type) === 'public.utf8-plain-text'
      if (isTaken) state.copied = nameOf(copied)
      return isTaken
    },
    // Returns the desk's own reference without a retain, so the caller must not release it as its
    // own.
    objectForPid: (_class: Ref, _selector: Ref, pid: number) => {
      const app = apps.find((each) => each.pid === pid)
      // A process that is no app has no bundle.
      return app?.bundle ? refOf(app) : null
    },
    // The order matters: the clipboard's types are answered without a look at the receiver, then
    // the screen capture may answer, and what is left has to be a text or an app.
    objectFor(ref: Ref, selector: Ref) {
      const message = nameOf(selector)
      if (message === 'types') return clipboard
      const captured = capture.objectFor(ref, message)
      if (captured) return captured
      // Classes are texts here as well. Each returns itself, so a chain of messages goes on with
      // the same reference.
      if (find(ref).kind === 'text') return message === 'drain' ? null : ref
      const { name, file, bundle } = thingOf(ref) as StandInApp
      if (message === 'bundleURL')
        return file ? holding('address', null, [text(pathToFileURL(`${file}/`).href)]) : null
      // Any message not handled above gets the bundle, so a new one needs a branch of its own.
      return text(message === 'localizedName' ? name : bundle)
    },
    numberFor(ref: Ref, selector: Ref) {
      const message = nameOf(selector)
      if (message === 'clearContents') state.copied = ''
      // The system's policies: 0 for an app in the Dock, 1 for one without a place there, 2 for
      // one that can't be activated yet. Being in the menu bar goes before starting.
      if (message === 'activationPolicy') {
        const { inMenuBar, isStarting } = thingOf(ref) as StandInApp
        return inMenuBar ? 1 : isStarting ? 2 : 0
      }
      if (message === 'code') return (find(ref).content as { code: number }).code
      return message === 'changeCount' ? 7 : 0
    },
  }
  // Each message is wrapped with its declaration, so its arguments and result pass through C as
  // those of the functions do.
  const system: MacSystem = {
    functions,
    messages: Object.fromEntries(
      Object.entries(MESSAGES).map(([name, declaration]) => [
        name,
        throughC(declaration, messages[name as keyof MacMessages]),
      ]),
    ) as unknown as MacMessages,
    constant,
    table: constant,
  }
  return { system, state, memory, taps, capture }
}
