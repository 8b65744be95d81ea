import type { Point } from '../../../shared/desktop/frame.ts'
import { Refusal } from '../../program/commands/command.ts'
import { out } from '../system/api.ts'
import { type ComObject, comMethod, newVariant, release, variantValue } from '../system/com.ts'
import type { ComLibrary } from '../system/com-library.ts'
import { packPoint, RECT_SIZE, type Rect, readRect } from '../system/places.ts'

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

type Property = keyof typeof PROPERTIES

const TREE = { children: 2, descendants: 4 } as const

const VALUE_PATTERN = 10002
const LEGACY_PATTERN = 10018
const SCROLL_ITEM_PATTERN = 10017

const FOUND = out('void *')

const automation = {
  elementFromHandle: comMethod(10, 'intptr_t', 'void *', FOUND),
  elementFromPoint: comMethod(11, 'int64_t', 'void *', FOUND),
  focusedElement: comMethod(12, 'void *', FOUND),
  controlViewWalker: comMethod(14, FOUND),
  controlViewCondition: comMethod(18, FOUND),
  createCacheRequest: comMethod(20, FOUND),
}

const treeWalker = { parent: comMethod(9, 'void *', 'void *', FOUND) }

const cacheRequest = { addProperty: comMethod(3, 'int') }

const element = {
  setFocus: comMethod(3),
  findAll: comMethod(8, 'int', 'void *', 'void *', FOUND),
  currentProperty: comMethod(10, 'int', 'void *'),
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

type Found = [ComObject | null]
type Use<T> = (object: ComObject) => T | Promise<T>

const AUTOMATION_CLASS = 'ff48dba4-60ef-4201-aa87-54103eef594e'
const AUTOMATION_INTERFACE = '30cbe57d-d9d0-452a-ab13-7ac5ac4825ee'

export type AutomationClient = ReturnType<typeof createAutomationClient>

/**
 * The calls of UI Automation that Jarn needs. Objects are valid only within the callback that gets them. Whatever asks
 * another program returns a promise, because that program may hang.
 */
export function createAutomationClient(
  root: ComObject,
  system: Pick<ComLibrary, 'clearVariant' | 'withText'>,
) {
  const condition: Found = [null]
  const request: Found = [null]
  const walker: Found = [null]
  try {
    automation.controlViewWalker.call(root, walker)
  } catch {
    // Elements are found without those around them.
  }
  automation.controlViewCondition.call(root, condition)
  automation.createCacheRequest.call(root, request)
  for (const property of [30001, ...Object.values(PROPERTIES)])
    cacheRequest.addProperty.call(request[0]!, property)

  /** Runs a method that finds an object, and releases what it found after use. */
  async function using<T>(find: (found: Found) => Promise<void>, use: Use<T>): Promise<T | undefined> {
    const found: Found = [null]
    await find(found)
    if (!found[0]) return undefined
    try {
      return await use(found[0])
    } finally {
      release(found[0])
    }
  }

  function readVariant(variant: Buffer) {
    try {
      return variantValue(variant)
    } finally {
      system.clearVariant(variant)
    }
  }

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

  return {
    /** Reads a property as it was when the element was found. */
    property(object: ComObject, name: Property) {
      const variant = newVariant()
      element.cachedProperty.call(object, PROPERTIES[name], variant)
      return readVariant(variant)
    },
    async propertyNow(object: ComObject, name: Property) {
      const variant = newVariant()
      await element.currentProperty.start(object, PROPERTIES[name], variant)
      return readVariant(variant)
    },
    bounds(object: ComObject): Rect {
      const bounds = Buffer.alloc(RECT_SIZE)
      element.cachedBounds.call(object, bounds)
      return readRect(bounds)
    },
    boundsNow(object: ComObject): Rect {
      const bounds = Buffer.alloc(RECT_SIZE)
      element.bounds.call(object, bounds)
      return readRect(bounds)
    },

    usingWindow: <T>(window: number, use: Use<T>) =>
      using((found) => automation.elementFromHandle.start(root, window, request[0], found), use),
    usingFocused: <T>(use: Use<T>) =>
      using((found) => automation.focusedElement.start(root, request[0], found), use),
    /** The place is in pixels. */
    usingPoint: <T>(point: Point, use: Use<T>) =>
      using((found) => automation.elementFromPoint.start(root, packPoint(point), request[0], found), use),

    /** Resolves with undefined for an element that nothing is around, or whose program can't tell. */
    usingParent: async <T>(object: ComObject, use: Use<T>) =>
      walker[0]
        ? using(
            (found) => treeWalker.parent.start(walker[0]!, object, request[0], found).catch(() => {}),
            use,
          )
        : undefined,

    /** Passes the elements below one on, as an array of UI Automation with their number. */
    usingAll: <T>(
      object: ComObject,
      which: keyof typeof TREE,
      use: (array: ComObject, length: number) => Promise<T>,
    ) =>
      using(
        (found) => element.findAll.start(object, TREE[which], condition[0], request[0], found),
        (array) => {
          const length: [number | null] = [null]
          elementArray.length.call(array, length)
          return use(array, length[0]!)
        },
      ),
    usingItem: <T>(array: ComObject, index: number, use: Use<T>) =>
      using(async (found) => elementArray.at.call(array, index, found), use),

    focus: (object: ComObject) => element.setFocus.start(object),
    press: (object: ComObject) =>
      withPattern(object, LEGACY_PATTERN, (pattern) => legacyPattern.doDefaultAction.start(pattern)),
    scrollIntoView: (object: ComObject) =>
      withPattern(object, SCROLL_ITEM_PATTERN, (pattern) => scrollItemPattern.scrollIntoView.start(pattern)),
    setValue: (object: ComObject, value: string) =>
      withPattern(object, VALUE_PATTERN, (pattern) =>
        system.withText(value, (text) => valuePattern.setValue.start(pattern, text)),
      ),
  }
}

/** Undefined where the system has no UI Automation. */
export function openUiAutomation(com: ComLibrary): AutomationClient | undefined {
  const root = com.create(AUTOMATION_CLASS, AUTOMATION_INTERFACE)
  return root ? createAutomationClient(root, com) : undefined
}
