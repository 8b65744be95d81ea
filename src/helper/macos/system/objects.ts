/*
 * Turns JavaScript values into Core Foundation and Accessibility objects and reads such objects
 * back. Readers compare the type ID first, so null or an object of another type gives undefined,
 * or an empty list, instead of a bad native call. Creators that pass through `own` add to the
 * shared `owned` list, which the surrounding `release` frees, so they belong inside its work;
 * `name` and `createList` stay out of that list.
 */
import type { Frame, Point } from '../../../shared/desktop/frame.ts'
import type { CFRange, CGRect, MacSystem, Ref } from './functions.ts'

const DOUBLE = 6
const POINT = 1
const SIZE = 2
const RECT = 3
const RANGE = 4

export type Objects = ReturnType<typeof createObjects>

/** Converts the system's objects to values and back, and releases them. */
export function createObjects({ functions: mac, constant, table }: MacSystem) {
  const types = {
    text: mac.CFStringGetTypeID(),
    boolean: mac.CFBooleanGetTypeID(),
    number: mac.CFNumberGetTypeID(),
    address: mac.CFURLGetTypeID(),
    list: mac.CFArrayGetTypeID(),
    dictionary: mac.CFDictionaryGetTypeID(),
    element: mac.AXUIElementGetTypeID(),
    value: mac.AXValueGetTypeID(),
  }
  // Holds one string object for each distinct text, for as long as this closure lives, so it suits
  // a limited set of names and not arbitrary text.
  const names = new Map<string, Ref>()
  // The list of the innermost running `release`, which swaps it on entry and puts the outer one
  // back on exit.
  let owned: Ref[] = []

  // The null check has to come first, because `CFGetTypeID` must not be given null.
  const is = (object: Ref | null | undefined, type: keyof typeof types): object is Ref =>
    Boolean(object) && mac.CFGetTypeID(object!) === types[type]

  /** Has the object released at the end of the current `release`. */
  function own<Object extends Ref | null>(object: Object): Object {
    // A failed creation gives null, which must stay out of the list because `CFRelease` crashes on
    // it.
    if (object) owned.push(object)
    return object
  }

  function createText(text: string): Ref {
    // The length counts UTF-16 units, as JavaScript does: an emoji of length 2 takes 4 bytes in
    // the buffer.
    return mac.CFStringCreateWithCharacters(null, Buffer.from(text, 'utf16le'), text.length)
  }

  function textOf(object: Ref | null | undefined): string | undefined {
    // The URL keeps ownership of this string, so it isn't passed to `own`.
    if (is(object, 'address')) return textOf(mac.CFURLGetString(object))
    if (!is(object, 'text')) return undefined
    const length = mac.CFStringGetLength(object)
    // Two bytes for each unit, so 5 units need 10 bytes. An empty string skips the copy and gives
    // '', not undefined.
    const characters = Buffer.alloc(2 * length)
    if (length > 0) mac.CFStringGetCharacters(object, { location: 0, length }, characters)
    return characters.toString('utf16le')
  }

  function numberOf(object: Ref | null | undefined): number | undefined {
    // The native call writes its result into this one-element array. It returns false when the
    // conversion loses precision, and the number then counts as unread.
    const number: [number | null] = [null]
    const isRead = is(object, 'number') && mac.CFNumberGetValue(object, DOUBLE, number)
    return isRead ? (number[0] ?? undefined) : undefined
  }

  function numbersIn(object: Ref | null | undefined, type: number, count: number): number[] | undefined {
    // `count` must match the structure that `type` names, 2 doubles for a point or a size and 4
    // for a rectangle, because the native call writes without knowing how long the buffer is.
    if (!is(object, 'value') || mac.AXValueGetType(object) !== type) return undefined
    const numbers = new Float64Array(count)
    return mac.AXValueGetValue(object, type, numbers) ? [...numbers] : undefined
  }

  function pairOf(object: Ref | null | undefined, type: number): Point | undefined {
    const [x, y] = numbersIn(object, type, 2) ?? []
    return x === undefined || y === undefined ? undefined : { x, y }
  }

  return {
    own,

    /** Runs the work, and then releases all that it owned. It must not wait for anything. */
    release<Result>(work: () => Result): Result {
      // Nested calls each free only what they own. After a wait, `owned` would already be the
      // outer list again, and later objects would land there. An owned object must not be returned
      // from the work, since it is released before the caller gets it.
      const outer = owned
      owned = []
      try {
        return work()
      } finally {
        for (const object of owned) mac.CFRelease(object)
        owned = outer
      }
    },

    text: (text: string) => own(createText(text)),
    /** The name of an attribute or an action, which is never released. */
    name(text: string): Ref {
      const known = names.get(text) ?? createText(text)
      names.set(text, known)
      return known
    },
    number: (value: number) => own(mac.CFNumberCreate(null, DOUBLE, Float64Array.of(value))),
    yes: () => constant('kCFBooleanTrue'),
    no: () => constant('kCFBooleanFalse'),
    point: ({ x, y }: Point) => own(mac.AXValueCreate(POINT, Float64Array.of(x, y))),
    size: ({ w, h }: Frame) => own(mac.AXValueCreate(SIZE, Float64Array.of(w, h))),
    // The structure holds two 64-bit integers, hence the BigInt array. `BigInt` throws on a
    // fraction, so both numbers must be whole.
    range: ({ location, length }: CFRange) =>
      own(mac.AXValueCreate(RANGE, BigInt64Array.of(BigInt(location), BigInt(length)))),
    /** The caller owns the list. */
    createList: (objects: readonly Ref[]) =>
      mac.CFArrayCreate(null, BigUint64Array.from(objects), objects.length, table('kCFTypeArrayCallBacks')),

    dictionary(entries: readonly (readonly [key: Ref, value: Ref])[]): Ref {
      const keys = BigUint64Array.from(entries, ([key]) => key)
      const values = BigUint64Array.from(entries, ([, value]) => value)
      // With these callbacks the dictionary retains its keys and values, so it stays intact when
      // the same `release` frees them before it.
      const [forKeys, forValues] = [
        table('kCFTypeDictionaryKeyCallBacks'),
        table('kCFTypeDictionaryValueCallBacks'),
      ]
      return own(mac.CFDictionaryCreate(null, keys, values, entries.length, forKeys, forValues))
    },

    textOf,
    numberOf,
    booleanOf: (object: Ref | null | undefined) =>
      is(object, 'boolean') ? mac.CFBooleanGetValue(object) : undefined,
    pointOf: (object: Ref | null | undefined) => pairOf(object, POINT),
    /** Its `x` is the width, and its `y` the height. */
    sizeOf: (object: Ref | null | undefined) => pairOf(object, SIZE),
    rectOf(object: Ref | null | undefined): Frame | undefined {
      // The four numbers come together or not at all, so checking the last one is enough.
      const [x, y, w, h] = numbersIn(object, RECT, 4) ?? []
      return h === undefined ? undefined : { x: x!, y: y!, w: w!, h }
    },
    elementOf: (object: Ref | null | undefined) => (is(object, 'element') ? object : undefined),
    /** The objects stay valid for as long as the list. */
    listOf(object: Ref | null | undefined): Ref[] {
      if (!is(object, 'list')) return []
      return Array.from({ length: mac.CFArrayGetCount(object) }, (_, at) =>
        mac.CFArrayGetValueAtIndex(object, at),
      )
    },
    /** Some places are dictionaries, such as a window's bounds. */
    frameOf(dictionary: Ref | null): Frame | undefined {
      // Filled in by the native call, and complete only when that returns true, so the cast has to
      // stay after the check.
      const rect: Partial<CGRect> = {}
      if (!is(dictionary, 'dictionary') || !mac.CGRectMakeWithDictionaryRepresentation(dictionary, rect))
        return undefined
      const { origin, size } = rect as CGRect
      return { x: origin.x, y: origin.y, w: size.width, h: size.height }
    },
  }
}
