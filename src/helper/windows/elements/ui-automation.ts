/*
 * Reads, scrolls and acts on elements through an `AutomationClient`, with a time limit on each
 * call from `createDeadlines`. COM objects are used only inside the client's callbacks; `read`
 * copies what is needed of them into plain `SeenElement`s, which are what callers get. Window
 * readings fill a list in `found` as they go, so that a call whose time is up can still return a
 * part. Lookups and actions at a point share `usingAround`, which climbs from the innermost
 * element to those around it.
 */
import { isDeepStrictEqual } from 'node:util'
import type { Frame, Point } from '../../../shared/desktop/frame.ts'
import { VALUE_MAX } from '../../../shared/desktop/helper/value-max.ts'
import type { ElementAction } from '../../program/back.ts'
import { MAYBE_ACTED, Refusal } from '../../program/commands/command.ts'
import { findText } from '../../program/find-text.ts'
import type { ComObject } from '../system/com.ts'
import type { Rect } from '../system/places.ts'
import type { AutomationClient } from './automation-client.ts'
import { createDeadlines } from './deadlines.ts'
import type { ElementSource, SeenElement } from './element.ts'
import { KINDS, KINDS_BY_CONTROL_TYPE } from './kinds.ts'

const EDIT = 50004
const DOCUMENT = 50030
const SELECTABLE_TAGS = ['row', 'tab', 'radio']

/** How long a program may take to answer for one element. */
const ELEMENT_MS = 1000
const SCROLL_MS = 2500
/** A caption may lie some elements below its control. */
const MAX_PARENTS = 6

/** What UI Automation needs of the system around it. */
interface AutomationSystem {
  toPixels(point: Point): Point
  toPoints(bounds: Rect): Frame
}

/** Reads elements through Windows' UI Automation. */
export function createUiAutomation(client: AutomationClient, system: AutomationSystem): ElementSource {
  const within = createDeadlines()
  // Gives each act a key of its own. With a shared key a second press would join the first and
  // pass for done without having happened.
  let acts = 0
  /** What the readings that still run have found, by their windows. */
  const found = new Map<number, (SeenElement | undefined)[]>()

  // Returns undefined for a container, which is an element without a known kind that doesn't
  // scroll.
  function read(object: ComObject): SeenElement | undefined {
    const property = (name: Parameters<typeof client.property>[1]) => client.property(object, name)
    const type = property('type') as number
    const text = property('value')
    const value = typeof text === 'string' ? text : ''
    const isWebPage = type === DOCUMENT && /^[a-z][a-z\d+.-]+:\/?\/?\S+$/i.test(value)
    const scrolls = { v: property('scrollsY') === true, h: property('scrollsX') === true }
    const secure = property('secure') === true
    // The order decides: a password field wins over a web page, and that over the table. Scrolling
    // makes a kind only for types that the table lacks, so a list row that scrolls stays a row.
    const kind = secure
      ? KINDS.password
      : isWebPage
        ? KINDS.webPage
        : (KINDS_BY_CONTROL_TYPE[type] ?? (scrolls.v || scrolls.h ? KINDS.scrollArea : undefined))
    if (!kind) return undefined

    const isField = (type === EDIT || type === DOCUMENT) && !isWebPage
    const hasValue = property('hasValue') === true
    // A field with a value must not be read-only; one without has to be able to take the focus.
    const acceptsValue = hasValue ? property('readOnly') !== true : property('focusable') === true
    const expansion = property('expansion') as number
    const toggled = property('toggled') as number
    const selected = property('selected') === true
    const keys = property('keys')
    // A property without an answer counts as enabled, just as a missing `offScreen` counts as
    // visible below.
    const enabled = property('enabled') !== false
    // Optional facts are left out instead of set to undefined. An empty value is kept only for a
    // field that has one: an empty "To" field gives "", while a button gives no value.
    return {
      id: (property('id') as number[] | undefined)?.join('.') ?? '',
      kind,
      label: String(property('name') ?? ''),
      ...(secure || isWebPage || (!value && !(isField && hasValue))
        ? {}
        : { value: value.slice(0, VALUE_MAX) }),
      frame: system.toPoints(client.bounds(object)),
      pid: property('pid') as number,
      enabled,
      focused: property('focused') === true,
      editable: isField && enabled && acceptsValue,
      secure,
      visible: property('offScreen') !== true,
      facts: {
        ...(isWebPage && { url: value }),
        ...(kind.tag === 'checkbox' && { checked: toggled === 2 ? 'mixed' : toggled === 1 }),
        ...(kind.tag === 'button' && toggled === 1 && { checked: true }),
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

  /** Has undefined in the place of each container. The elements are added to the given list as they are read. */
  async function readAll(
    array: ComObject,
    length: number,
    elements: (SeenElement | undefined)[] = [],
  ): Promise<(SeenElement | undefined)[]> {
    // Containers are added as undefined so that a place in the list stays the index in the UI
    // Automation array, which `scrollToText` needs to get the object again.
    for (let index = 0; index < length; index++) elements.push(await client.usingItem(array, index, read))
    return elements
  }

  /** Passes all elements of the window on, as an array of UI Automation. */
  const usingElements = <T>(window: number, use: (array: ComObject, length: number) => Promise<T>) =>
    client.usingWindow(window, (top) => client.usingAll(top, 'descendants', use))

  interface Around {
    object: ComObject
    seen: SeenElement
  }

  /** Passes the element at the point and those around it on, without the containers. */
  async function usingAround<T>(point: Point, use: (around: Around[]) => Promise<T>): Promise<T | undefined> {
    // The calls nest: `use` runs inside the callbacks of all the elements climbed so far, so that
    // `act` can still use the object of any of them.
    async function climb(object: ComObject, below: Around[], left: number): Promise<{ result: T }> {
      const seen = read(object)
      const around = seen ? [...below, { object, seen }] : below
      // Containers count as steps too, so at most seven elements are read: the one at the point
      // and six above it.
      const above =
        left > 0 && (await client.usingParent(object, (parent) => climb(parent, around, left - 1)))
      // The wrapper object is truthy even when the result itself is undefined. A falsy `above`
      // therefore means that no parent has taken over, and `use` runs exactly once, at the top of
      // the climb.
      return above || { result: await use(around) }
    }
    const used = await client.usingPoint(system.toPixels(point), (object) => climb(object, [], MAX_PARENTS))
    return used?.result
  }

  async function perform(object: ComObject, action: ElementAction): Promise<void> {
    if (action.kind === 'focus') await client.focus(object)
    else if (action.kind === 'scroll-to-visible') await client.scrollIntoView(object)
    else if (action.kind === 'set-value') await client.setValue(object, action.text)
    else if (action.kind === 'show-menu') throw new Refusal('not-supported')
    else await client.press(object)
  }

  return {
    async readWindow(window, budgetMs) {
      // A call joins the reading that an earlier one has begun.
      const elements = found.get(window) ?? []
      // The callback runs at once within the first call, so a call right after it already finds
      // the list in `found`. For a call that joins, it doesn't run at all.
      const whole = await within(`window ${window}`, budgetMs, () => {
        found.set(window, elements)
        return usingElements(window, (array, length) => readAll(array, length, elements)).finally(() =>
          found.delete(window),
        )
      })
      // `whole` is undefined when the time is up or too much is still running; the list then has
      // what was read so far, or nothing if no reading could begin. An empty window gives an empty
      // list, which isn't partial. The filter makes a copy, so elements read later don't change
      // the reply.
      return { elements: (whole ?? elements).filter((each) => each !== undefined), partial: !whole }
    },
    async scrollToText(window, wanted) {
      const scrolled = await within(`scroll ${window}`, SCROLL_MS, () =>
        usingElements(window, async (array, length) => {
          // The index is taken before the containers are dropped: with a container at 0 and the
          // button "Order" at 1, the button keeps 1.
          const elements = (await readAll(array, length)).flatMap((seen, index) =>
            seen ? [{ label: seen.label, tag: seen.kind.tag, index }] : [],
          )
          const { found, exact = false } = findText(elements, wanted) ?? {}
          if (!found) throw new Refusal('text-not-found')
          return client.usingItem(array, found.index, async (object) => {
            // Asked for right before and right after the scrolling; equal bounds mean that nothing
            // has moved, and give `changed: false`.
            const before = client.boundsNow(object)
            await client.scrollIntoView(object)
            return { changed: !isDeepStrictEqual(before, client.boundsNow(object)), exact }
          })
        }),
      )
      if (!scrolled) throw new Refusal('not-responding')
      return scrolled
    },
    focused: () => within('focused', ELEMENT_MS, () => client.usingFocused(read)),
    // Calls for the same point join. A program that doesn't answer in time gives an empty list,
    // for which `createElements` answers with the window itself.
    around: async (point) =>
      (await within(`at ${point.x} ${point.y}`, ELEMENT_MS, () =>
        usingAround(point, async (around) => around.map(({ seen }) => seen)),
      )) ?? [],
    async act(at, action, choose) {
      // Tells a timeout before the action, after which another attempt can't act twice, from one
      // where the action may have happened.
      let begun = false
      const acted = await within(`act ${++acts}`, ELEMENT_MS, (isLate) =>
        usingAround(at, async (around) => {
          if (around.length === 0) throw new Refusal('nothing-there')
          // Whatever `choose` throws ends the act before the program is touched.
          const seen = choose(around.map((each) => each.seen))
          // The caller has given up, and may have tried another way.
          if (isLate()) return seen
          begun = true
          // Found by identity, so `choose` has to return one of the objects it was given.
          await perform(around.find((each) => each.seen === seen)!.object, action)
          return seen
        }),
      )
      // A button that opens a dialog may answer only when that is closed.
      if (!acted) throw new Refusal(begun ? MAYBE_ACTED : 'not-responding')
      // Describes the element as it was read before the action, so a value that was just set isn't
      // in it.
      return acted
    },
  }
}
