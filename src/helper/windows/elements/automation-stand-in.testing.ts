/*
 * Builds COM objects that answer as UI Automation would, so that the client from
 * `createAutomationClient` can run against a made-up tree. `element` makes the nodes, and
 * `clientOf` makes the root object through which the client reaches them. The numeric keys given
 * to `objects.create` are places in an object's method table, so they must match the places the
 * client calls. Each text handed to the client stays in a set until the client gives it back, and
 * `unfreed` adds those left over to the unbalanced objects.
 */
import koffi from 'koffi'
import { createComObjects } from '../system/com-object.testing.ts'
import { createAutomationClient } from './automation-client.ts'

const [VALUE_PATTERN, LEGACY_PATTERN, SCROLL_ITEM_PATTERN] = [10002, 10018, 10017]
const ID = 30000
/**
 * Searches with this scope get the direct children; any other scope gets the whole subtree.
 */
const CHILDREN = 2
/**
 * The general COM failure, 0x80004005; results below zero mean that a call failed.
 */
const FAILED = -2147467259

/** By the numbers of UI Automation's properties. */
type Properties = Record<number, string | number | boolean>

interface Behaviour {
  press?(): void
  setValue?(text: string): void
}

/** Plays the objects of UI Automation, and counts what the client doesn't free. */
export function createAutomationStandIn() {
  const objects = createComObjects()
  /** Texts that were given to the client and not freed. */
  const texts = new Set<bigint>()
  const childrenOf = new Map<bigint, readonly bigint[]>()
  let scrolled = 0
  let lastId = 0

  // Writes UTF-16 with a closing zero, so "Save" takes five units. Going by code units keeps a
  // surrogate pair as two, in step with `length`.
  function textAt(content: string): bigint {
    const units = [...Array(content.length).keys()].map((at) => content.charCodeAt(at))
    const address: bigint = koffi.alloc('uint16_t', units.length + 1)
    koffi.encode(address, 'uint16_t', [...units, 0], units.length + 1)
    texts.add(address)
    return address
  }

  function writeVariant(to: bigint, value: string | number | boolean | undefined): void {
    // The type stands in the first two bytes and the value starts at byte 8. A property that the
    // element lacks gets type 0, an empty variant. The cast only satisfies the type checker.
    const type = { string: 8, number: 3, boolean: 11, undefined: 0 }[typeof value as 'string']
    koffi.encode(to, 'uint16_t', type)
    if (typeof value === 'string') koffi.encode(to, 8, 'void *', textAt(value))
    if (typeof value === 'number') koffi.encode(to, 8, 'int32_t', value)
    // True is -1 in a variant, with all 16 bits set.
    if (typeof value === 'boolean') koffi.encode(to, 8, 'int16_t', value ? -1 : 0)
  }

  /** An array as Windows keeps it, with one number. */
  function writeId(to: bigint, id: number): void {
    const numbers = koffi.alloc('int32_t', 1)
    koffi.encode(numbers, 'int32_t', id)
    const header = koffi.alloc('void *', 4)
    // In the 64-bit layout the pointer to the data is at byte 16 and the number of entries at byte
    // 24.
    koffi.encode(header, 16, 'void *', numbers)
    koffi.encode(header, 24, 'uint32_t', 1)
    // The array flag 0x2000 together with 3, the type of a 32-bit integer.
    koffi.encode(to, 'uint16_t', 0x2003)
    koffi.encode(to, 8, 'void *', header)
  }

  // Lists each element before its own descendants, in the order of the children. The tree must
  // have no cycles, or this wouldn't end.
  const below = (element: bigint, scope: number): bigint[] =>
    (childrenOf.get(element) ?? []).flatMap((child) =>
      scope === CHILDREN ? [child] : [child, ...below(child, scope)],
    )

  const arrayOf = (elements: bigint[]): bigint =>
    objects.create({
      3: [['void *'], (length) => koffi.encode(length, 'int', elements.length)],
      4: [['int', 'void *'], (index, found) => objects.give(elements[index]!, found)],
    })

  /** The properties and the children may be changed later. */
  function element(
    properties: Properties,
    children: readonly bigint[] = [],
    { press = () => {}, setValue = () => {} }: Behaviour = {},
  ): bigint {
    // Stays the same while properties and children change, so a menu can be recognised when it is
    // met again.
    const ownId = ++lastId
    // The id is the one property answered with an array; the others come from `properties` as they
    // are at that moment.
    const writeProperty = (id: number, value: bigint) =>
      id === ID ? writeId(value, ownId) : writeVariant(value, properties[id])
    // Each element offers these three patterns, whatever its type.
    const patterns: Record<number, bigint> = {
      [SCROLL_ITEM_PATTERN]: objects.create({
        3: [
          [],
          () => {
            scrolled += 500
          },
        ],
      }),
      [VALUE_PATTERN]: objects.create({
        3: [['void *'], (text) => setValue(koffi.decode.string16(text))],
      }),
      [LEGACY_PATTERN]: objects.create({ 4: [[], press] }),
    }
    // The methods may refer to `object` because they run only when called, after it has been
    // assigned.
    const object = objects.create({
      8: [
        ['int', 'void *', 'void *', 'void *'],
        (scope, ...[, , found]) => objects.give(arrayOf(below(object, scope)), found),
      ],
      10: [['int', 'void *'], writeProperty],
      12: [['int', 'void *'], writeProperty],
      16: [['int', 'void *'], (id, found) => objects.give(patterns[id]!, found)],
      43: [['void *'], (bounds) => koffi.encode(bounds, 'int32_t', [10, 900 - scrolled, 40, 940], 4)],
      75: [['void *'], (bounds) => koffi.encode(bounds, 'int32_t', [10, 20, 40, 60], 4)],
    })
    // Keeps the caller's array and not a copy, so that items added to it later show up in the next
    // search.
    childrenOf.set(object, children)
    return object
  }

  // Finds the parent by scanning the lists of children, so an element that is in none of them,
  // such as a window, has no parent.
  const parentOf = (element: bigint) =>
    [...childrenOf].find(([, children]) => children.includes(element))?.[0]

  /** A client to which each window has the element that `windowOf` returns. */
  function clientOf(windowOf: (window: number) => bigint, atPoint = 0n) {
    const request = objects.create({ 3: [['int'], () => {}] })
    const condition = objects.create({})
    const walker = objects.create({
      9: [
        ['void *', 'void *', 'void *'],
        (element, ...[, found]) => {
          const parent = parentOf(element)
          // At the top of the tree the call fails and leaves `found` unwritten.
          return parent ? objects.give(parent, found) : FAILED
        },
      ],
    })
    return createAutomationClient(
      objects.create({
        10: [
          ['intptr_t', 'void *', 'void *'],
          (id, ...[, found]) => objects.give(windowOf(Number(id)), found),
        ],
        11: [['int64_t', 'void *', 'void *'], (...[, , found]) => objects.give(atPoint, found)],
        // The client keeps these three.
        14: [['void *'], (found) => koffi.encode(found, 'void *', walker)],
        18: [['void *'], (found) => koffi.encode(found, 'void *', condition)],
        20: [['void *'], (found) => koffi.encode(found, 'void *', request)],
      }),
      {
        // Only a string variant, type 8, owns a counted text; its address is at byte 8.
        clearVariant(variant) {
          if (variant.readUInt16LE() === 8) texts.delete(variant.readBigUInt64LE(8))
        },
        async withText(content, use) {
          const text = textAt(content)
          // The text counts as freed even when `use` rejects, so a failed call doesn't show up in
          // `unfreed`.
          return use(text).finally(() => texts.delete(text))
        },
      },
    )
  }

  return {
    element,
    clientOf,
    /** How many objects and texts of the last calls were not freed. */
    unfreed: () => objects.unbalanced() + texts.size,
    free: objects.free,
  }
}
