import { type ReactNode, useId, useLayoutEffect, useMemo, useReducer, useRef } from 'react'
import { sameValue } from '../kernel/equality.ts'
import { type Kinds, splitProps } from '../kernel/kinds.ts'
import { type AnyPart, type AnySlotRule, type Attributes, partAttributes } from '../kernel/part.ts'
import { type BoundPart, createBoundPart } from './bound-part.ts'
import { toReactProps } from './dom-props.ts'
import { mergeProps, type Props } from './props.ts'
import { renderElement } from './render-element.ts'
import { type AnyHandle, type AnyPrimitive, useNearest } from './use-primitive.tsx'

/** What a render of a part showed. */
interface Shown {
  isPresent: boolean
  attributes: Attributes
  state: Record<string, unknown>
  /** The keys of `state` that the author's functions read. */
  read: Set<string>
}

function readPart(
  { instance, primitive, state }: AnyHandle,
  part: AnyPart,
  props: object,
): Omit<Shown, 'read'> {
  const rule = primitive.slots[part.slot] as AnySlotRule
  const view = { ...part, props }
  return {
    isPresent: rule.present?.(state, view) ?? true,
    attributes: partAttributes(primitive.name, rule, view, state, instance.authorIds),
    state: (rule.state?.(state, view) ?? {}) as Record<string, unknown>,
  }
}

const recordReads = (state: Record<string, unknown>, read: Set<string>) =>
  new Proxy(state, {
    get(target, key: string) {
      read.add(key)
      return target[key]
    },
  })

/** Writes the attributes that differ, without a render. */
function follow(el: HTMLElement, before: Attributes, after: Attributes) {
  for (const name of Object.keys({ ...before, ...after })) {
    const value = after[name]
    if (before[name] === value) continue
    if (value === undefined) el.removeAttribute(name)
    else el.setAttribute(name, value)
  }
}

/** An author's id takes the place of the one that the kit made, also where other parts refer to it. */
function takeAuthorId({ instance }: AnyHandle, el: HTMLElement | undefined, madeId: string | undefined) {
  if (!madeId) return
  const { authorIds, store } = instance
  const authorId = el?.id && el.id !== madeId ? el.id : undefined
  if (authorIds.get(madeId) === authorId) return
  if (authorId) authorIds.set(madeId, authorId)
  else authorIds.delete(madeId)
  store.touch()
}

function usePartKey(kinds: Kinds, named: Props): { key: string; slotProps: Props } {
  const generated = useId()
  const idName = Object.keys(kinds).find((name) => kinds[name] === 'id')
  const keyName = Object.keys(kinds).find((name) => kinds[name] === 'key') ?? idName
  const slotProps = idName ? { ...named, [idName]: named[idName] ?? generated } : named
  return { key: keyName ? String(slotProps[keyName]) : '', slotProps }
}

/**
 * Renders one part of an instance, or nothing while the part isn't present. Given a primitive, it takes the nearest
 * instance above. `props` are the slot's own properties and those of the element.
 */
export function usePart(
  owner: AnyHandle | AnyPrimitive,
  slot: string,
  props: object,
  tag: keyof HTMLElementTagNameMap = 'div',
): ReactNode {
  const primitive = 'create' in owner ? owner : owner.primitive
  const nearest = useNearest(primitive)
  const handle = 'create' in owner ? nearest : owner
  if (!handle) throw new Error(`The ${primitive.name} ${slot} part must be used inside its root.`)

  const { instance } = handle
  const rule = primitive.slots[slot] as AnySlotRule
  const { named, rest } = splitProps(rule.props ?? {}, props)
  const { key, slotProps } = usePartKey(rule.props ?? {}, named)
  const { render, ...author }: Props = 'id' in props ? { id: props.id, ...rest } : rest
  // biome-ignore lint/correctness/useExhaustiveDependencies: an instance keeps its primitive
  const bound: BoundPart = useMemo(() => createBoundPart(handle, slot, key), [instance, slot, key])
  const { part } = bound
  // The element is bound before the layout effect that takes over the properties of this render.
  if (!part.el) part.props = slotProps
  const [, renderAgain] = useReducer((count: number) => count + 1, 0)

  const shown: Shown = { ...readPart(handle, part, slotProps), read: new Set() }
  const latest = useRef({ shown, check() {} })

  useLayoutEffect(() => {
    bound.commit(slotProps)
    takeAuthorId(handle, part.el, shown.attributes.id)
    const check = () => {
      const now = readPart(handle, part, slotProps)
      const isOutdated =
        now.isPresent !== shown.isPresent ||
        (now.isPresent && !sameValue(now.attributes, shown.attributes)) ||
        [...shown.read].some((name) => !sameValue(now.state[name], shown.state[name]))
      if (isOutdated) renderAgain()
    }
    latest.current = { shown, check }
    check()
  })

  const selection = rule.selects?.selection({ ...part, props: slotProps }) ?? ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new selection needs a new subscription
  useLayoutEffect(() => {
    const listener = ({ liveOnly }: { liveOnly: boolean }) => {
      const { shown, check } = latest.current
      if (liveOnly && part.el) {
        const { attributes } = readPart(handle, part, part.props)
        follow(part.el, shown.attributes, attributes)
        shown.attributes = attributes
      }
      check()
    }
    return rule.selects ? rule.selects.subscribe(part, listener) : instance.store.subscribe(listener)
  }, [instance, part, rule, selection])

  if (!shown.isPresent) return null
  const elementProps = mergeProps(bound.eventProps, author, toReactProps(shown.attributes, author), {
    ref: bound.ref,
  })
  return renderElement(tag, elementProps, render, recordReads(shown.state, shown.read))
}
