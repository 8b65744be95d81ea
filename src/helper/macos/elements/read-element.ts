import type { Frame } from '../../../shared/desktop/frame.ts'
import type { HelperElement } from '../../../shared/desktop/helper/commands.ts'
import { VALUE_MAX } from '../../../shared/desktop/helper/value-max.ts'
import { tagOf } from '../../program/element-kind.ts'
import type { Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { Attributes } from './attributes.ts'
import { isPassword, isTextField } from './kinds.ts'

const ATTRIBUTES = [
  ...([
    'AXRole',
    'AXSubrole',
    'AXTitle',
    'AXDescription',
    'AXValue',
    'AXPlaceholderValue',
    'AXHelp',
  ] as const),
  ...(['AXPosition', 'AXSize', 'AXEnabled', 'AXFocused', 'AXSelected', 'AXExpanded', 'AXURL'] as const),
  'AXChildren',
] as const

/** An element of another app. */
export interface ReadElement {
  ref: Ref
  role: string
  subrole: string | undefined
  /** Undefined for a container. */
  tag: string | undefined
  label: string
  /** Never a password. */
  value: string | undefined
  frame: Frame | undefined
  enabled: boolean
  focused: boolean
  facts: Pick<HelperElement, 'checked' | 'selected' | 'expanded' | 'url'>
  children: Ref[]
}

export type ElementReader = ReturnType<typeof createElementReader>

/** Returns a function that reads an element with one message to its app. */
export const createElementReader = (objects: Objects, { readAll }: Attributes) =>
  function readElement(ref: Ref): ReadElement {
    const { textOf, numberOf, booleanOf, pointOf, sizeOf, listOf } = objects
    const found = readAll(ref, ATTRIBUTES)
    const role = textOf(found.AXRole) ?? 'AXUnknown'
    const subrole = textOf(found.AXSubrole)
    const tag = tagOf(role, subrole)
    const secure = isPassword(subrole)
    const text = secure ? undefined : textOf(found.AXValue)?.slice(0, VALUE_MAX)
    const number = secure ? undefined : (numberOf(found.AXValue) ?? toNumber(booleanOf(found.AXValue)))
    const isToggle = tag === 'checkbox' || tag === 'switch' || tag === 'radio' || tag === 'tab'
    const named = [found.AXTitle, found.AXDescription].map(textOf).find(Boolean)
    const label = named ?? (role === 'AXStaticText' ? text : undefined) ?? firstText(found)
    const [place, size] = [pointOf(found.AXPosition), sizeOf(found.AXSize)]
    const [selected, expanded, url] = [
      booleanOf(found.AXSelected),
      booleanOf(found.AXExpanded),
      textOf(found.AXURL),
    ]

    function firstText({ AXPlaceholderValue, AXHelp }: typeof found): string {
      return [isTextField(role) ? AXPlaceholderValue : undefined, AXHelp].map(textOf).find(Boolean) ?? ''
    }

    return {
      ref,
      role,
      subrole,
      tag,
      label,
      value: isToggle ? undefined : (text ?? (number === undefined ? undefined : String(number))),
      frame: place && size && { x: place.x, y: place.y, w: size.x, h: size.y },
      enabled: booleanOf(found.AXEnabled) ?? true,
      focused: booleanOf(found.AXFocused) ?? false,
      facts: {
        ...(isToggle && number !== undefined ? { checked: number === 2 ? 'mixed' : number === 1 } : {}),
        ...(selected === undefined ? {} : { selected }),
        ...(expanded === undefined ? {} : { expanded }),
        ...(url ? { url } : {}),
      },
      children: listOf(found.AXChildren),
    }
  }

const toNumber = (value: boolean | undefined) => (value === undefined ? undefined : Number(value))
