import { inDocumentOrder } from './document-order.ts'
import { type Release, releaseAll } from './events.ts'
import type { Kinds, ValuesOf } from './kinds.ts'
import type { AnyPart, AnySlotRule, SlotRule } from './part.ts'
import { type Source, withSource } from './source.ts'
import { createStore, type Store } from './store.ts'

export type BoundPart = AnyPart & { el: HTMLElement }

/** What the api of an instance is built from. */
export interface Context<Options, State extends object> {
  id: string
  store: Store<State>
  options(): Options
  /**
   * Calls the listener with the state that follows new options, before the store takes it over. The listener may return
   * the source of the change that asked for it.
   */
  onOptions(listener: (synced: Partial<State>) => Source | undefined): void
  /** Runs `start` when the instance's component is mounted, and the clean-up that it returns on unmount. */
  whenKept(start: () => Release | undefined): void
  /** The parts of a slot whose elements are in the page, in document order. */
  parts(slot: string): BoundPart[]
  /** The element of a part. Without a key, the first of the slot. */
  element(slot: string, key?: string): HTMLElement | undefined
}

export type SlotMaker<State extends object, Api> = <Map extends Kinds = Record<never, never>, Shown = object>(
  rule: SlotRule<ValuesOf<Map>, Shown, State, Api> & { props?: Map },
) => SlotRule<ValuesOf<Map>, Shown, State, Api> & { props?: Map }

interface Declaration<Options extends Kinds, State extends object, Api, Slots> {
  /** The value of "data-slot" on the root part, and its beginning on the others. */
  name: string
  options: Options
  state(options: ValuesOf<Options>): State
  /** The state that follows the options. `given` leaves out what the page leaves to the instance. */
  sync?(options: ValuesOf<Options>): Partial<State>
  /** State keys whose changes reach the elements without a render. */
  live?: (keyof State)[]
  api(context: Context<ValuesOf<Options>, State>): Api
  slots(slot: SlotMaker<State, Api>): Slots
}

export interface Instance<Options, State extends object, Api> {
  id: string
  store: Store<State>
  api: Api
  /** The state that `setOptions` would lead to. */
  preview(options: Options): State
  setOptions(options: Options): void
  /** Starts the instance. It stops with its last release. */
  keep(): Release
  /** The bound parts. */
  parts: Set<AnyPart>
  /** Ids that the kit made for parts, with those that authors gave the elements instead. */
  authorIds: Map<string, string>
}

export interface Primitive<
  Options extends Kinds = Kinds,
  State extends object = object,
  Api = unknown,
  Slots = Record<string, AnySlotRule>,
> {
  name: string
  options: Options
  slots: Slots
  create(id: string, options: ValuesOf<Options>): Instance<ValuesOf<Options>, State, Api>
}

/** Leaves out the unset entries of a record. */
export const given = <T extends object>(record: T): { [Key in keyof T]?: NonNullable<T[Key]> } =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as typeof record &
    object

/** Declares a control: its options, state and behaviour, and the parts that it renders. */
export function definePrimitive<Options extends Kinds, State extends object, Api, Slots>(
  declaration: Declaration<Options, State, Api, Slots>,
): Primitive<Options, State, Api, Slots> {
  const { name, options: kinds, live, sync } = declaration

  function create(id: string, initial: ValuesOf<Options>): Instance<ValuesOf<Options>, State, Api> {
    let options = initial
    let holders = 0
    let stop: Release | undefined
    const store = createStore(declaration.state(initial), live)
    const parts = new Set<AnyPart>()
    const starts: (() => Release | undefined)[] = []
    const optionListeners: ((synced: Partial<State>) => Source | undefined)[] = []

    const connected = (slot: string) =>
      [...parts].filter((part): part is BoundPart => part.slot === slot && part.el?.isConnected === true)

    const api = declaration.api({
      id,
      store,
      options: () => options,
      onOptions: (listener) => void optionListeners.push(listener),
      whenKept: (start) => void starts.push(start),
      parts: (slot) => inDocumentOrder(connected(slot)),
      element: (slot, key) => connected(slot).find((part) => key === undefined || part.key === key)?.el,
    })

    return {
      id,
      store,
      api,
      parts,
      authorIds: new Map(),
      preview: (next) => ({ ...store.get(), ...sync?.(next) }),
      setOptions(next) {
        options = next
        const synced = sync?.(next) ?? {}
        const sources = optionListeners.map((listener) => listener(synced as Partial<State>))
        const source = sources.findLast(Boolean)
        const land = () => store.set(synced as Partial<State>)
        if (source) withSource(source, land)
        else land()
      },
      keep() {
        holders += 1
        stop ??= releaseAll(starts.map((start) => start()))
        return () => {
          holders -= 1
          // A component that is mounted again in the same task keeps its instance running.
          queueMicrotask(() => {
            if (holders > 0) return
            stop?.()
            stop = undefined
          })
        }
      },
    }
  }

  return { name, options: kinds, slots: declaration.slots((rule) => rule), create }
}
