import {
  type Context,
  createContext,
  type ReactNode,
  use,
  useId,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react'
import { sameValue } from '../kernel/equality.ts'
import type { Kinds, ValuesOf } from '../kernel/kinds.ts'
import type { Instance, Primitive } from '../kernel/primitive.ts'

// biome-ignore lint/suspicious/noExplicitAny: a primitive of any kind
export type AnyPrimitive = Primitive<any, any, any, any>

/** A component's hold on an instance. */
export interface Handle<State extends object = object, Api = unknown> {
  primitive: AnyPrimitive
  // biome-ignore lint/suspicious/noExplicitAny: the options of any primitive
  instance: Instance<any, State, Api>
  api: Api
  /** The state to render: the instance's, with the options of a render that isn't committed yet. */
  state: State
}

// biome-ignore lint/suspicious/noExplicitAny: an instance of any primitive
export type AnyHandle = Handle<any, any>

type ApiOf<P> = P extends Primitive<infer _O, infer _S, infer Api, infer _Slots> ? Api : never
type StateOf<P> = P extends Primitive<infer _O, infer State, infer _A, infer _Slots> ? State : never
export type HandleOf<P> = Handle<StateOf<P>, ApiOf<P>>

const scopes = new WeakMap<AnyPrimitive, Context<AnyHandle | undefined>>()

function scopeOf(primitive: AnyPrimitive): Context<AnyHandle | undefined> {
  if (!scopes.has(primitive)) scopes.set(primitive, createContext<AnyHandle | undefined>(undefined))
  return scopes.get(primitive)!
}

/** Makes an instance reachable for the parts below. */
export function HandleScope({ handle, children }: { handle: AnyHandle; children?: ReactNode }) {
  const Scope = scopeOf(handle.primitive)
  return <Scope value={handle}>{children}</Scope>
}

/** The nearest instance of a primitive above, or nothing. */
export const useNearest = <P extends AnyPrimitive>(primitive: P) =>
  use(scopeOf(primitive)) as HandleOf<P> | undefined

/** Mounts an instance of a primitive for a component. */
export function usePrimitive<Options extends Kinds, State extends object, Api, Slots>(
  primitive: Primitive<Options, State, Api, Slots>,
  options: ValuesOf<Options>,
): Handle<State, Api> {
  const id = `ui-sdk-${useId()}`
  const [instance] = useState(() => primitive.create(id, options))
  const settled = useMemo(
    () => ({
      primitive,
      instance,
      api: instance.api,
      get state() {
        return instance.store.get()
      },
    }),
    [primitive, instance],
  )

  useLayoutEffect(() => instance.keep(), [instance])
  const preview = { isLanded: false }
  useLayoutEffect(() => {
    instance.setOptions(options)
    preview.isLanded = true
  })

  // The parts below render again only for options that change something.
  if (sameValue(instance.preview(options), instance.store.get())) return settled
  return {
    ...settled,
    get state() {
      return preview.isLanded ? instance.store.get() : instance.preview(options)
    },
  }
}
