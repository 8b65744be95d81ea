import type { SyntheticEvent } from 'react'
import { on, type Release, releaseAll } from '../kernel/events.ts'
import { type AnyPart, type AnySlotRule, partHandlers } from '../kernel/part.ts'
import type { AnyHandle } from './use-primitive.tsx'

/** Events that come through React, so that the author's handlers run first. The kit listens to the others itself. */
const EVENT_PROPS: Record<string, string> = {
  click: 'onClick',
  keydown: 'onKeyDown',
  keyup: 'onKeyUp',
  mousedown: 'onMouseDown',
  pointerdown: 'onPointerDown',
}

/** A part with what ties it to its element. */
export interface BoundPart {
  part: AnyPart
  eventProps: Record<string, (event: SyntheticEvent) => void>
  /** A React ref. */
  ref(el: HTMLElement): Release
  /** Takes over the properties of a render. */
  commit(props: object): void
}

export function createBoundPart({ instance, primitive }: AnyHandle, slot: string, key: string): BoundPart {
  const rule = primitive.slots[slot] as AnySlotRule
  const renders = new Set<() => void>()
  const part: AnyPart = {
    id: instance.id,
    slot,
    key,
    api: instance.api,
    store: instance.store,
    props: {},
    onProps(listener) {
      renders.add(listener)
      return () => void renders.delete(listener)
    },
  }
  const handlers = partHandlers(rule, part)
  let attached: HTMLElement | undefined
  let unbind: Release | undefined

  function bind(el: HTMLElement): Release {
    part.el = el
    instance.parts.add(part)
    const releases = [...handlers]
      .filter(([type]) => !EVENT_PROPS[type])
      .map(([type, handler]) => on(el, type as 'focusin', handler))
    releases.push(rule.bind?.(el, part) ?? (() => {}))
    return () => {
      releaseAll(releases)()
      part.el = undefined
      instance.parts.delete(part)
    }
  }

  const eventProps = Object.fromEntries(
    [...handlers]
      .filter(([type]) => EVENT_PROPS[type])
      .map(([type, handler]) => [
        EVENT_PROPS[type],
        (event: SyntheticEvent) => {
          // React also passes on the events of popups that are rendered from inside this element.
          if (!part.el?.contains(event.target as Node)) return
          handler(event.nativeEvent)
          if (event.nativeEvent.defaultPrevented) event.preventDefault()
        },
      ]),
  )

  return {
    part,
    eventProps,
    ref(el) {
      attached = el
      if (part.el !== el) {
        unbind?.()
        unbind = bind(el)
      }
      return () => {
        attached = undefined
        // React detaches a ref and attaches it again when the author passes a new function.
        queueMicrotask(() => {
          if (attached) return
          unbind?.()
          unbind = undefined
        })
      }
    },
    commit(props) {
      part.props = props
      for (const listener of renders) listener()
    },
  }
}
