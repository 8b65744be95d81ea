import { isPlainRecord } from './equality.ts'
import { type Release, releaseAll } from './events.ts'
import type { AnyPart, Selection } from './part.ts'
import { join, type Store, type StoreListener } from './store.ts'

/**
 * Notifies of each value that a change of a state key touched. When it returns true, all parts that joined it are
 * checked.
 */
type Mover = (before: unknown, after: unknown, notify: (value: unknown) => void) => unknown

/** The values of a state key that a part depends on. A part that lists none never hears of the key. */
type Read<OnePart> =
  | readonly unknown[]
  | ((part: OnePart) => readonly unknown[])
  | { values(part: OnePart): readonly unknown[]; moved: Mover }

// biome-ignore lint/suspicious/noExplicitAny: the state of any primitive
type AnyStore = Store<any>
// biome-ignore lint/suspicious/noExplicitAny: the state of any primitive
type Listener = StoreListener<any>

interface Narrowed {
  /** The listeners by `selectorOf` the values that they depend on. */
  selectors: Map<string, Set<Listener>>
  movers: Map<string, Map<Mover, Set<Listener>>>
}

const narrowedStores = new WeakMap<AnyStore, Narrowed>()

const selectorOf = (key: string, value: unknown) => `${key}:${value}`

function narrowedOf(store: AnyStore): Narrowed {
  const known = narrowedStores.get(store)
  if (known) return known
  const made: Narrowed = { selectors: new Map(), movers: new Map() }
  narrowedStores.set(store, made)
  store.setFanout(({ keys }, previous, run) => {
    const woken = new Set<Listener>()
    const wake = (listeners: Iterable<Listener> = []) => {
      for (const listener of listeners) woken.add(listener)
    }
    for (const key of keys as string[])
      for (const [moved, joined] of made.movers.get(key) ?? []) {
        const notify = (value: unknown) => wake(made.selectors.get(selectorOf(key, value)))
        if (moved(previous[key], store.get()[key], notify) === true) wake(joined)
      }
    for (const listener of woken) run(listener)
  })
  return made
}

function joinMover(store: AnyStore, key: string, moved: Mover, listener: Listener): Release {
  const { movers } = narrowedOf(store)
  const ofKey = movers.get(key) ?? new Map<Mover, Set<Listener>>()
  movers.set(key, ofKey)
  const leave = join(ofKey, moved, listener)
  return () => {
    leave()
    if (ofKey.size === 0 && movers.get(key) === ofKey) movers.delete(key)
  }
}

const emptyLike = (value: unknown) => (Array.isArray(value) ? [] : isPlainRecord(value) ? {} : undefined)

/** Notifies of the names that differ in a record, of the stretch that differs in a list, else of both values. */
export function eachMoved(before: unknown, after: unknown, notify: (value: unknown) => void): void {
  const from = before ?? emptyLike(after) ?? before
  const to = after ?? emptyLike(before) ?? after
  if (isPlainRecord(from) && isPlainRecord(to)) {
    for (const name of Object.keys({ ...from, ...to }))
      if (Object.hasOwn(from, name) !== Object.hasOwn(to, name) || !Object.is(from[name], to[name]))
        notify(name)
    return
  }
  if (!(Array.isArray(from) && Array.isArray(to))) {
    notify(from)
    notify(to)
    return
  }
  const shorter = Math.min(from.length, to.length)
  let start = 0
  while (start < shorter && from[start] === to[start]) start += 1
  let end = 0
  while (end < shorter - start && from.at(-1 - end) === to.at(-1 - end)) end += 1
  for (const list of [from, to]) for (const value of list.slice(start, list.length - end)) notify(value)
}

/**
 * Declares on which values of some state keys the parts of a slot depend, so that a change reaches only the parts that
 * it concerns. Of the keys that it doesn't name, the parts hear every change.
 */
export function selects<OnePart extends AnyPart>(reads: Record<string, Read<OnePart>>): Selection<OnePart> {
  const narrowing = Object.entries(reads).filter(([, read]) => !(Array.isArray(read) && read.length === 0))
  const valuesFor = (part: OnePart) =>
    narrowing.map(([key, read]) => {
      if (typeof read === 'function') return { key, values: read(part), moved: eachMoved }
      return 'moved' in read
        ? { key, values: read.values(part), moved: read.moved }
        : { key, values: read, moved: eachMoved }
    })
  return {
    selection: (part) => JSON.stringify(valuesFor(part).map(({ key, values }) => [key, values])),
    subscribe: (part, listener) =>
      releaseAll([
        part.store.subscribeSkipping(reads, listener),
        ...valuesFor(part).flatMap(({ key, values, moved }) => [
          joinMover(part.store, key, moved, listener),
          ...values.map((value) => join(narrowedOf(part.store).selectors, selectorOf(key, value), listener)),
        ]),
      ]),
  }
}
