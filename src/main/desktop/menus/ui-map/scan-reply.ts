/*
 * Turns the helper's untyped reply into a window and its rows of controls. Descriptive fields fall
 * back to a neutral value when they are malformed, whereas an invalid id or frame costs the whole
 * row. Without a valid window there is no result at all.
 */
import { z } from 'zod'
import { SOURCES } from './control-names.ts'
import type { ScannedWindow } from './learned-control.ts'

const ROWS_MAX = 400

/**
 * Zero is refused because relativeFrame divides by the window's width and height.
 */
const size = z.number().positive()
const Frame = z.object({ x: z.number(), y: z.number(), w: size, h: size })
const text = (max: number) =>
  z
    .string()
    .catch('')
    .transform((value) => value.slice(0, max))
/** Absent when empty. */
const detail = (max: number) => text(max).transform((value) => value || undefined)
const flag = z.boolean().catch(false)

/**
 * `enabled` keeps nothing but an explicit false, so a row without it isn't known to be disabled.
 */
const ScanRow = z.object({
  id: z.int().min(0),
  role: text(40),
  label: text(120),
  labelSource: z.enum(SOURCES).catch('none'),
  frame: Frame,
  group: z
    .object({ role: text(40), label: text(80), roleDescription: detail(40) })
    .catch({ role: '', label: '', roleDescription: undefined }),
  order: z.int().catch(0),
  inContent: flag,
  inToolbar: flag,
  enabled: z.literal(false).optional().catch(undefined),
  subrole: detail(40),
  roleDescription: detail(40),
  help: detail(160),
  identifier: detail(80),
})
/** A control as the helper saw it. `id` is valid only in its scan. */
export type UiMapScanRow = z.output<typeof ScanRow>

const ScannedWindowReply = z.object({
  role: text(40).transform((role) => role || 'AXWindow'),
  subrole: detail(40),
  title: detail(200),
  frame: Frame,
})

export interface UiMapScan {
  window: ScannedWindow
  rows: UiMapScanRow[]
  partial: boolean
}

/** Reads the helper's reply; null when it saw no window. */
export function readScanReply(reply: Record<string, unknown>): UiMapScan | null {
  const window = ScannedWindowReply.safeParse(reply.window).data
  if (!window) return null
  // The cut comes before validation, so invalid rows use up the limit too: if 10 of the first 400
  // fail, 390 remain, however many followed.
  const rows = Array.isArray(reply.rows) ? reply.rows.slice(0, ROWS_MAX) : []
  return {
    window,
    rows: rows.flatMap((row) => ScanRow.safeParse(row).data ?? []),
    partial: reply.partial === true,
  }
}
