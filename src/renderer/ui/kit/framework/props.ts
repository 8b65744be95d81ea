import type { ComponentPropsWithRef, CSSProperties, JSX, ReactElement, ReactNode, Ref } from 'react'
import { releaseAll } from '../kernel/events.ts'
import type { Kinds, ValuesOf } from '../kernel/kinds.ts'
import type { SlotRule } from '../kernel/part.ts'

/** What a part takes in place of plain values: a function of its state. */
export interface Rendered<State> {
  className?: string | undefined | ((state: State) => string | undefined)
  style?: CSSProperties | undefined | ((state: State) => CSSProperties | undefined)
  children?: ReactNode | ((state: State) => ReactNode)
  /** Renders the part as another element, or as what the function returns. */
  render?: ReactElement | undefined | ((props: object, state: State) => ReactNode)
}

type SlotProps<Slot> = Slot extends { props?: infer Map extends Kinds } ? ValuesOf<Map> : object
type SlotState<Slot> = Slot extends SlotRule<infer _P, infer State, infer _S, infer _A> ? State : object

/** The properties of a part's component: the slot's own, and those of the element that it renders. */
export type PartProps<Slot, Tag extends keyof JSX.IntrinsicElements> = SlotProps<Slot> &
  Rendered<SlotState<Slot>> &
  Omit<ComponentPropsWithRef<Tag>, keyof SlotProps<Slot> | keyof Rendered<unknown>>

export type Props = Record<string, unknown>
type AnyFunction = (...args: unknown[]) => unknown

const isFunction = (value: unknown): value is AnyFunction => typeof value === 'function'
const resolve = (value: unknown, state: unknown) => (isFunction(value) ? value(state) : value)
const isPrevented = (event: unknown) => (event as Event | undefined)?.defaultPrevented === true

function mergeStyles(earlier: unknown, later: unknown) {
  const merge = (state?: unknown) => ({
    ...(resolve(earlier, state) as object),
    ...(resolve(later, state) as object),
  })
  return isFunction(earlier) || isFunction(later) ? merge : merge()
}

function mergeClassNames(earlier: unknown, later: unknown) {
  const merge = (state?: unknown) =>
    [resolve(earlier, state), resolve(later, state)].filter(Boolean).join(' ')
  return isFunction(earlier) || isFunction(later) ? merge : merge()
}

/** The later handler runs first and may stop the earlier one by preventing the event's default. */
const chain =
  (earlier: AnyFunction, later: AnyFunction): AnyFunction =>
  (...args) => {
    later(...args)
    if (!isPrevented(args[0])) earlier(...args)
  }

const mergedRefs = new WeakMap<object, WeakMap<object, Ref<unknown>>>()

function setRef<T>(ref: Exclude<Ref<T>, null>, el: T): () => void {
  if (typeof ref !== 'function') {
    ref.current = el
    return () => {
      ref.current = null
    }
  }
  const cleanUp = ref(el)
  return typeof cleanUp === 'function' ? cleanUp : () => void ref(null)
}

/** One ref that sets both. The same pair gives the same ref, because React attaches a new one again. */
export function mergeRefs<T>(a?: Ref<T>, b?: Ref<T>): Ref<T> | undefined {
  if (!a || !b) return a ?? b ?? undefined
  const known = mergedRefs.get(a) ?? new WeakMap()
  mergedRefs.set(a, known)
  if (!known.has(b))
    known.set(b, (el: T) => {
      return releaseAll([setRef(a, el), setRef(b, el)])
    })
  return known.get(b) as Ref<T>
}

/** Merges element properties. Later ones win; class names, styles, refs and event handlers are combined. */
export function mergeProps(...sources: (object | undefined)[]): Props {
  const merged: Props = {}
  for (const source of sources)
    for (const [name, value] of Object.entries(source ?? {})) {
      if (value === undefined) continue
      const earlier = merged[name]
      if (earlier === undefined) merged[name] = value
      else if (name === 'className') merged[name] = mergeClassNames(earlier, value)
      else if (name === 'style') merged[name] = mergeStyles(earlier, value)
      else if (name === 'ref') merged[name] = mergeRefs(earlier as Ref<unknown>, value as Ref<unknown>)
      else if (/^on[A-Z]/.test(name) && isFunction(earlier) && isFunction(value))
        merged[name] = chain(earlier, value)
      else merged[name] = value
    }
  return merged
}
