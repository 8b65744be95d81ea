import { isComposing, type Release } from './events.ts'
import type { Kinds } from './kinds.ts'
import type { Store } from './store.ts'

/** Attributes as in markup. An empty string is a present boolean attribute, and an unset value an absent one. */
export type Attributes = Record<string, string | undefined>

/** One rendered slot of an instance. */
export interface Part<Props, State extends object, Api> {
  /** The instance's id, which the ids of its parts begin with. */
  id: string
  slot: string
  /** Tells parts of the same slot apart. Empty for a slot with one part. */
  key: string
  api: Api
  store: Store<State>
  props: Props
  el?: HTMLElement | undefined
  /** Calls the listener after each render of the part. */
  onProps(listener: () => void): Release
}

type PartEvents = Pick<
  HTMLElementEventMap,
  | 'click'
  | 'focusin'
  | 'focusout'
  | 'keydown'
  | 'keyup'
  | 'mousedown'
  | 'pointerdown'
  | 'pointerenter'
  | 'pointerleave'
>

export interface SlotRule<Props, Shown, State extends object, Api> {
  /** What `className`, `style`, `children` and `render` get when they are functions. */
  state?(state: State, part: Part<Props, State, Api>): Shown
  attrs?(state: State, part: Part<Props, State, Api>): Attributes
  role?: string | ((state: State, part: Part<Props, State, Api>) => string | undefined)
  /** A part that isn't present renders nothing. */
  present?(state: State, part: Part<Props, State, Api>): boolean
  on?: { [Type in keyof PartEvents]?: (event: PartEvents[Type], part: Part<Props, State, Api>) => void }
  /** Runs on a click, unless `on` has a handler for it. */
  press?(part: Part<Props, State, Api>, event: MouseEvent): void
  /** Behaviour that needs the element. Returns its clean-up. */
  bind?(el: HTMLElement, part: Part<Props, State, Api>): Release | undefined
  /** Narrows which changes of the store the part is checked for. */
  selects?: Selection<Part<Props, State, Api>>
}

export interface Selection<OnePart> {
  /** Changes when the part depends on other values, and is then subscribed again. */
  selection(part: OnePart): string
  subscribe(part: OnePart, listener: (change: { liveOnly: boolean }) => void): Release
}

// biome-ignore lint/suspicious/noExplicitAny: a part of any primitive
export type AnyPart = Part<any, any, any>
// biome-ignore lint/suspicious/noExplicitAny: a slot of any primitive
export type AnySlotRule = SlotRule<any, any, any, any> & { props?: Kinds }

/** Attributes that hold ids of other elements. */
const ID_REFERENCES = [
  'aria-controls',
  'aria-describedby',
  'aria-details',
  'aria-labelledby',
  'aria-owns',
  'for',
]

/** The attributes of a part. `authorIds` maps the ids that the kit made to those that authors gave the elements. */
export function partAttributes(
  name: string,
  rule: AnySlotRule,
  part: AnyPart,
  state: object,
  authorIds: ReadonlyMap<string, string>,
): Attributes {
  const role = typeof rule.role === 'function' ? rule.role(state, part) : rule.role
  const attributes: Attributes = {
    'data-slot': part.slot === 'root' ? name : `${name}-${part.slot}`,
    ...rule.attrs?.(state, part),
    ...(role && { role }),
  }
  if (authorIds.size > 0)
    for (const reference of ID_REFERENCES)
      attributes[reference] &&= attributes[reference]
        .split(' ')
        .map((id) => authorIds.get(id) ?? id)
        .join(' ')
  return attributes
}

type Handler = (event: Event) => void

/** The listeners of a part by event type. */
export function partHandlers(rule: AnySlotRule, part: AnyPart): Map<string, Handler> {
  const handlers = new Map<string, Handler>()
  for (const [type, handler] of Object.entries(rule.on ?? {}))
    handlers.set(type, (event) => {
      if (!event.defaultPrevented && !isComposing(event))
        (handler as (event: Event, part: AnyPart) => void)(event, part)
    })
  if (rule.press && !handlers.has('click'))
    handlers.set('click', (event) => {
      if (!event.defaultPrevented) rule.press!(part, event as MouseEvent)
    })
  return handlers
}
