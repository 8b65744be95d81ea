// Before it presses or types, the helper compares the element at the point with the one that was asked for.

import type { Frame } from '../../../shared/desktop/frame.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import type { AxRunReply } from './run-reply.ts'

const FLAG_TAG_MAX = 40
const FLAG_LABEL_MAX = 200
const NOTE_MAX = 80

interface Row {
  tag?: string
  label?: string
  bbox?: Frame
}

/** Names the element for the helper. */
export function axRowFlags({ tag, label, bbox }: Row) {
  const flags: `--row-${'tag' | 'label' | 'frame'}=${string}`[] = []
  if (tag) flags.push(`--row-tag=${tag.slice(0, FLAG_TAG_MAX)}`)
  if (label !== undefined)
    flags.push(`--row-label=${label.replace(/[\r\n]+/g, ' ').slice(0, FLAG_LABEL_MAX)}`)
  const frame = bbox ? [bbox.x, bbox.y, bbox.w, bbox.h] : []
  if (bbox && bbox.w > 0 && bbox.h > 0 && frame.every(Number.isFinite))
    flags.push(`--row-frame=${frame.map((side) => Math.round(side * 10) / 10).join()}`)
  return flags
}

/** Describes how the element at the point differed and the act's outcome. Returns null when it matched. */
export function axGateNote(reply: AxRunReply, row?: Row): string | null {
  const { ok, error, mismatch, underlying, via } = reply
  if (!mismatch) return null
  const asked = row
    ? `${oneLine(row.tag ?? '', NOTE_MAX) || 'element'} "${oneLine(row.label ?? '', NOTE_MAX)}"`
    : 'no row named'
  const under = underlying ? `${underlying.role} "${underlying.label}"` : 'unknown'
  const pointer = via === 'input' ? 'real pointer input at the point, no pattern' : `ok via ${via ?? '?'}`
  const did = ok ? pointer : `refused (${error ?? mismatch})`
  return `act gate ${mismatch}: asked ${asked}; UIA under the point ${under}; ${did}`
}
