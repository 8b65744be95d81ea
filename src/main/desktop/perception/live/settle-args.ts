/*
 * Copies the usable fields of a quiet wait's result into one flat record, leaving out those that
 * are absent or malformed.
 */
import type { QuietWaitResult } from './records.ts'

const COUNTERS = ['caretFrames', 'axChanges', 'notifies', 'stillRects'] as const
const MOVERS: readonly unknown[] = ['pixels', 'ax', 'notify', 'none']

/** Flattens what kept the screen moving into trace arguments. */
export function settleWhereArgs(result: Partial<QuietWaitResult>): Record<string, number | string> {
  const args: Record<string, number | string> = {}
  for (const name of COUNTERS) if (Number.isFinite(result[name])) args[name] = result[name]!
  if (MOVERS.includes(result.movedBy)) args.movedBy = result.movedBy!
  const top = result.dirtyTop
  // The area goes in whole or not at all: one number that isn't finite drops all five of its
  // arguments.
  if (!top || ![top.x, top.y, top.w, top.h, top.frames].every(Number.isFinite)) return args
  const { x: dirtyTopX, y: dirtyTopY, w: dirtyTopW, h: dirtyTopH, frames: dirtyTopFrames } = top
  return { ...args, dirtyTopX, dirtyTopY, dirtyTopW, dirtyTopH, dirtyTopFrames }
}
