import { sameValue } from './equality.ts'
import { once, type Release } from './events.ts'

export interface StoreChange<State> {
  /** The keys that changed. `touch` reports none. */
  keys: (keyof State)[]
  /** Only live keys changed: elements follow them without a render. */
  liveOnly: boolean
}

export type StoreListener<State> = (change: StoreChange<State>) => void

type Fanout<State> = (
  change: StoreChange<State>,
  previous: State,
  run: (listener: StoreListener<State>) => void,
) => void

export interface Store<State extends object> {
  get(): State
  /** Writes a patch and calls the subscribers when a value differs. */
  set(patch: Partial<State>): void
  subscribe(listener: StoreListener<State>): Release
  /** Calls the listener after each change of a key that isn't in `skip`. Listeners with the same `skip` form a group. */
  subscribeSkipping(skip: object, listener: StoreListener<State>): Release
  /** Installs the one function that selects further listeners for a change. */
  setFanout(fanout: Fanout<State>): void
  /** Notifies everybody although no key changed. */
  touch(): void
}

/** Adds a listener to the group's set, and drops the set again with its last listener. */
export function join<Group, Listener>(
  groups: Map<Group, Set<Listener>>,
  group: Group,
  listener: Listener,
): Release {
  const set = groups.get(group) ?? new Set()
  groups.set(group, set.add(listener))
  return once(() => {
    set.delete(listener)
    if (set.size === 0 && groups.get(group) === set) groups.delete(group)
  })
}

export function createStore<State extends object>(initial: State, live: (keyof State)[] = []): Store<State> {
  let held = initial
  let fanout: Fanout<State> | undefined
  const listeners = new Set<StoreListener<State>>()
  const skipping = new Map<object, Set<StoreListener<State>>>()

  function notify(keys: (keyof State)[], previous: State) {
    const change = { keys, liveOnly: keys.length > 0 && keys.every((key) => live.includes(key)) }
    const run = (listener: StoreListener<State>) => listener(change)
    for (const listener of [...listeners]) run(listener)
    for (const [skip, group] of [...skipping])
      if (keys.length === 0 || keys.some((key) => !Object.hasOwn(skip, key)))
        for (const each of [...group]) run(each)
    fanout?.(change, previous, run)
  }

  return {
    get: () => held,
    set(patch) {
      const changed = (Object.keys(patch) as (keyof State)[]).filter(
        (key) => !sameValue(patch[key], held[key]),
      )
      if (changed.length === 0) return
      const previous = held
      held = { ...held, ...patch }
      notify(changed, previous)
    },
    subscribe(listener) {
      // A wrapper for each subscription, so that one function can subscribe twice.
      const own: StoreListener<State> = (change) => listener(change)
      listeners.add(own)
      return () => void listeners.delete(own)
    },
    subscribeSkipping: (skip, listener) => join(skipping, skip, listener),
    setFanout(next) {
      fanout = next
    },
    touch: () => notify([], held),
  }
}
