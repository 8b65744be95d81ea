import { z } from 'zod'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { isPlainObject } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import {
  type ControlGroup,
  groupKind,
  groupKindFrom,
  groupName,
  nameVerdict,
  roleTag,
} from './control-names.ts'

const ORDER_MAX = 999
const SEEN_MAX = 1_000_000
const PACK_MAX = 80

const trimmed = (pattern: RegExp) => z.string().trim().regex(pattern)
const UiMapKey = z.object({
  bundleId: trimmed(/^[A-Za-z\d][\w.-]{0,199}$/),
  /** "17.2.1 (8617)" */
  version: trimmed(/^[\w.+() -]{1,60}$/),
  /** What kind of window it is, whatever it shows. */
  windowClass: trimmed(/^[A-Za-z][\w.-]{0,79}$/),
})
/** Where learned controls belong: windows of one kind in one version of an application. */
export type UiMapKey = z.output<typeof UiMapKey>

export const cleanUiMapKey = (raw: unknown): UiMapKey | undefined => UiMapKey.safeParse(raw).data

/** A control of an application's windows, and where it is in them. */
export interface UiMapControl {
  label: string
  /** Whether the application names it, or only its tooltip. */
  source: 'ax' | 'tooltip'
  role: string
  /** The name of the group that it stands in; empty without one. */
  group: string
  groupKind: string
  /** In fractions of the window. */
  rel: Frame
  order: number
  /** What the application's documentation calls it. */
  pack?: string
  seen: number
  at: number
}

const fraction = z.number().transform((value) => Math.round(clamp(value, 0, 1) * 100) / 100)
const Rel = z.object({ x: fraction, y: fraction, w: fraction, h: fraction })

/** Undefined for what isn't in the window. */
export function relativeFrame(frame: Frame, window: Frame): Frame | undefined {
  const [x, y] = [frame.x - window.x, frame.y - window.y]
  if (x >= window.w || y >= window.h || x + frame.w <= 0 || y + frame.h <= 0) return undefined
  return Rel.safeParse({
    x: x / window.w,
    y: y / window.h,
    w: frame.w / window.w,
    h: frame.h / window.h,
  }).data
}

const wholeOr = (value: unknown, other: number) =>
  Number.isFinite(value) ? Math.trunc(value as number) : other

/** Reads a control as it was recorded; undefined when it can't be one. */
export function parseUiMapControl(raw: unknown): UiMapControl | undefined {
  if (!isPlainObject(raw)) return undefined
  const { source } = raw
  const textOf = (key: string) => (typeof raw[key] === 'string' ? oneLine(raw[key]) : '')
  const label = textOf('label')
  if (source !== 'ax' && source !== 'tooltip') return undefined
  if (nameVerdict(label, source === 'ax' ? 'title' : source) !== 'name') return undefined
  const rel = Rel.safeParse(raw.rel).data
  if (!rel) return undefined
  const pack = textOf('pack').slice(0, PACK_MAX)
  return {
    label,
    source,
    role: roleTag(textOf('role')),
    group: groupName(textOf('group')),
    groupKind: groupKindFrom(textOf('groupKind')) || 'group',
    rel,
    order: clamp(wholeOr(raw.order, 0), 0, ORDER_MAX),
    ...(pack && { pack }),
    seen: clamp(wholeOr(raw.seen, 1), 1, SEEN_MAX),
    at: Number.isFinite(raw.at) ? Math.max(0, raw.at as number) : 0,
  }
}

export interface ScannedWindow {
  role: string
  subrole?: string
  title?: string
  frame: Frame
}

/** Undefined when the control has no place in the window. */
export function learnedControl(
  row: { role: string; group: ControlGroup; frame: Frame; order: number },
  window: ScannedWindow,
  label: string,
  source: UiMapControl['source'],
  pack: string | undefined,
  at: number,
): UiMapControl | undefined {
  const rel = relativeFrame(row.frame, window.frame)
  return parseUiMapControl({
    label,
    source,
    role: row.role,
    group: groupName(row.group.label, window.title),
    groupKind: groupKind(row.group),
    rel,
    order: row.order,
    pack,
    seen: 1,
    at,
  })
}
