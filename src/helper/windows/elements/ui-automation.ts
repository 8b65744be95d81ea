import type { Frame, Point } from '../../../shared/desktop/frame.ts'
import { type ElementAction, VALUE_MAX } from '../../program/back.ts'
import { MAYBE_ACTED, Refusal } from '../../program/commands/command.ts'
import { out } from '../system/api.ts'
import { type ComObject, comMethod, newVariant, release, variantValue } from '../system/com.ts'
import type { ComLibrary } from '../system/com-library.ts'
import { packPoint, RECT_SIZE, type Rect, readRect } from '../system/places.ts'
import { createDeadlines } from './deadlines.ts'
import type { ElementSource, SeenElement } from './element.ts'
import { KINDS, KINDS_BY_CONTROL_TYPE } from './kinds.ts'

const PROPERTIES = {
  id: 30000,
  pid: 30002,
  type: 30003,
  name: 30005,
  keys: 30006,
  focused: 30008,
  focusable: 30009,
  enabled: 30010,
  secure: 30019,
  offScreen: 30022,
  hasValue: 30043,
  value: 30045,
  readOnly: 30046,
  scrollX: 30053,
  scrollY: 30055,
  scrollsX: 30057,
  scrollsY: 30058,
  expansion: 30070,
  selected: 30079,
  toggled: 30086,
} as const

const TREE_DESCENDANTS = 4
const VALUE_PATTERN = 10002
const LEGACY_PATTERN = 10018
const SCROLL_ITEM_PATTERN = 10017

const EDIT = 50004
const DOCUMENT = 50030
const SELECTABLE_TAGS = ['row', 'tab', 'radio']

/** How long a program may take to answer for one element. */
const ELEMENT_MS = 1000
const SCROLL_MS = 2500

const FOUND = out('void *')

const automation = {
  elementFromHandle: comMethod(10, 'intptr_t', 'void *', FOUND),
  elementFromPoint: comMethod(11, 'int64_t', 'void *', FOUND),
  focusedElement: comMethod(12, 'void *', FOUND),
  controlViewCondition: comMethod(18, FOUND),
  createCacheRequest: comMethod(20, FOUND),
}

const cacheRequest = { addProperty: comMethod(3, 'int') }

const element = {
  setFocus: comMethod(3),
  findAll: comMethod(8, 'int', 'void *', 'void *', FOUND),
  cachedProperty: comMethod(12, 'int', 'void *'),
  pattern: comMethod(16, 'int', FOUND),
  bounds: comMethod(43, 'void *'),
  cachedBounds: comMethod(75, 'void *'),
}

const elementArray = {
  length: comMethod(3, out('int')),
  at: comMethod(4, 'int', FOUND),
}

const valuePattern = { setValue: comMethod(3, 'void *') }
const legacyPattern = { doDefaultAction: comMethod(4) }
const scrollItemPattern = { scrollIntoView: comMethod(3) }

/** What UI Automation needs of the system around it. */
export interface AutomationSystem extends Pick<ComLibrary, 'clearVariant' | 'withText'> {
  toPixels(point: Point): Point
  toPoints(bounds: Rect): Frame
}

type Found = [ComObject | null]

const AUTOMATION_CLASS = 'ff48dba4-60ef-4201-aa87-54103eef594e'
const AUTOMATION_INTERFACE = '30cbe57d-d9d0-452a-ab13-7ac5ac4825ee'

/** Returns its root object; undefined where the system has none. */
export const openUiAutomation = (com: Pick<ComLibrary, 'create'>): ComObject | undefined =>
  com.create(AUTOMATION_CLASS, AUTOMATION_INTERFACE)

/** Reads elements through Windows' UI Automation. */
export function createUiAutomation(root: ComObject, system: AutomationSystem): ElementSource {
  const within = createDeadlines()
  let acts = 0
  const condition: Found = [null]
  const request: Found = [null]
  automation.controlViewCondition.call(root, condition)
  automation.createCacheRequest.call(root, request)
  for (const property of [30001, ...Object.values(PROPERTIES)])
    cacheRequest.addProperty.call(request[0]!, property)

  function read(object: ComObject): SeenElement | undefined {
    const property = (name: keyof typeof PROPERTIES) => {
      const variant = newVariant()
      element.cachedProperty.call(object, PROPERTIES[name], variant)
      try {
        return variantValue(variant)
      } finally {
        system.clearVariant(variant)
      }
    }
    const bounds = Buffer.alloc(RECT_SIZE)
    element.cachedBounds.call(object, bounds)
    const type = property('type') as number
    const text = property('value')
    const value = typeof text === 'string' ? text : ''
    const isWebPage = type === DOCUMENT && /^[a-z][a-z\d+.-]+:\/?\/?\S+$/i.test(value)
    const scrolls = { v: property('scrollsY') === true, h: property('scrollsX') === true }
    const secure = property('secure') === true
    const kind = secure
      ? KINDS.password
      : isWebPage
        ? KINDS.webPage
        : (KINDS_BY_CONTROL_TYPE[type] ?? (scrolls.v || scrolls.h ? KINDS.scrollArea : undefined))
    if (!kind) return undefined

    const isField = (type === EDIT || type === DOCUMENT) && !isWebPage
    const hasValue = property('hasValue') === true
    const acceptsValue = hasValue ? property('readOnly') !== true : property('focusable') === true
    const expansion = property('expansion') as number
    const toggled = property('toggled') as number
    const selected = property('selected') === true
    const keys = property('keys')
    const enabled = property('enabled') !== false
    return {
      id: (property('id') as number[] | undefined)?.join('.') ?? '',
      kind,
      label: String(property('name') ?? ''),
      ...(secure || isWebPage || (!value && !(isField && hasValue))
        ? {}
        : { value: value.slice(0, VALUE_MAX) }),
      frame: system.toPoints(readRect(bounds)),
      pid: property('pid') as number,
      enabled,
      focused: property('focused') === true,
      editable: isField && enabled && acceptsValue,
      secure,
      visible: property('offScreen') !== true,
      facts: {
        ...(isWebPage && { url: value }),
        ...(kind.tag === 'checkbox' && { checked: toggled === 2 ? 'mixed' : toggled === 1 }),
        ...(SELECTABLE_TAGS.includes(kind.tag) && { selected }),
        ...((expansion === 0 || expansion === 1) && { expanded: expansion === 1 }),
        ...(typeof keys === 'string' && keys && { keys }),
        ...((scrolls.v || scrolls.h) && {
          scroll: {
            ...(scrolls.v && { v: property('scrollY') as number }),
            ...(scrolls.h && { h: property('scrollX') as number }),
          },
        }),
      },
    }
  }

  /** Runs a method that finds an object, and releases what it found after use. */
  async function using<T>(
    find: (found: Found) => Promise<void>,
    use: (object: ComObject) => T | Promise<T>,
  ): Promise<T | undefined> {
    const found: Found = [null]
    await find(found)
    if (!found[0]) return undefined
    try {
      return await use(found[0])
    } finally {
      release(found[0])
    }
  }

  const itemAt = (array: ComObject, index: number) => async (found: Found) =>
    elementArray.at.call(array, index, found)

  /** Has undefined in the place of each container. The elements are added to the given list as they are read. */
  async function readAll(
    array: ComObject,
    elements: (SeenElement | undefined)[] = [],
  ): Promise<(SeenElement | undefined)[]> {
    const length: [number | null] = [null]
    elementArray.length.call(array, length)
    for (let index = 0; index < length[0]!; index++) elements.push(await using(itemAt(array, index), read))
    return elements
  }

  /** Passes all elements of the window on, as an array of UI Automation. */
  const usingElements = <T>(window: number, use: (array: ComObject) => Promise<T>) =>
    using(
      (found) => automation.elementFromHandle.start(root, window, request[0], found),
      (top) =>
        using((found) => element.findAll.start(top, TREE_DESCENDANTS, condition[0], request[0], found), use),
    )

  function placeOf(object: ComObject): Buffer {
    const bounds = Buffer.alloc(RECT_SIZE)
    element.bounds.call(object, bounds)
    return bounds
  }

  const findAt = (point: Point) => (found: Found) =>
    automation.elementFromPoint.start(root, packPoint(system.toPixels(point)), request[0], found)

  async function withPattern(object: ComObject, id: number, use: (pattern: ComObject) => Promise<void>) {
    const used = await using(
      (found) => element.pattern.start(object, id, found),
      async (pattern) => {
        await use(pattern)
        return true
      },
    )
    if (!used) throw new Refusal('not-supported')
  }

  async function perform(object: ComObject, action: ElementAction): Promise<void> {
    if (action.kind === 'focus') await element.setFocus.start(object)
    else if (action.kind === 'scroll-to-visible')
      await withPattern(object, SCROLL_ITEM_PATTERN, (pattern) =>
        scrollItemPattern.scrollIntoView.start(pattern),
      )
    else if (action.kind === 'set-value')
      await withPattern(object, VALUE_PATTERN, (pattern) =>
        system.withText(action.text, (text) => valuePattern.setValue.start(pattern, text)),
      )
    else if (action.kind === 'show-menu') throw new Refusal('not-supported')
    else await withPattern(object, LEGACY_PATTERN, (pattern) => legacyPattern.doDefaultAction.start(pattern))
  }

  return {
    async readWindow(window, budgetMs) {
      const elements: (SeenElement | undefined)[] = []
      const whole = await within(`window ${window}`, budgetMs, () =>
        usingElements(window, (array) => readAll(array, elements)),
      )
      return { elements: elements.filter((each) => each !== undefined), partial: !whole }
    },
    async scrollToText(window, text) {
      const scrolled = await within(`scroll ${window}`, SCROLL_MS, () =>
        usingElements(window, async (array) => {
          const labels = (await readAll(array)).map((seen) => seen?.label.trim().toLowerCase())
          const exact = labels.indexOf(text)
          const index = exact < 0 ? labels.findIndex((label) => label?.includes(text)) : exact
          if (index < 0) throw new Refusal('text-not-found')
          return using(itemAt(array, index), async (object) => {
            const before = placeOf(object)
            await perform(object, { kind: 'scroll-to-visible' })
            return { changed: !before.equals(placeOf(object)), exact: exact >= 0 }
          })
        }),
      )
      if (!scrolled) throw new Refusal('not-responding')
      return scrolled
    },
    focused: () =>
      within('focused', ELEMENT_MS, () =>
        using((found) => automation.focusedElement.start(root, request[0], found), read),
      ),
    at: (point) => within(`at ${point.x} ${point.y}`, ELEMENT_MS, () => using(findAt(point), read)),
    async act(at, action, check) {
      let begun = false
      const acted = await within(`act ${++acts}`, ELEMENT_MS, (isLate) =>
        using(findAt(at), async (object) => {
          const seen = read(object)
          if (!seen) throw new Refusal('nothing-there')
          check(seen)
          // The caller has given up, and may have tried another way.
          if (isLate()) return seen
          begun = true
          await perform(object, action)
          return seen
        }),
      )
      // A button that opens a dialog may answer only when that is closed.
      if (!acted) throw new Refusal(begun ? MAYBE_ACTED : 'not-responding')
      return acted
    },
  }
}
