/*
 * Defines the steps by which an ax-step state is made smaller. degradeLevelsFor lists the levels
 * for an input, and the caller tries them in order, using shedContext for the memory and the
 * selection and degradeRow for each row. Each level is applied to the same original input, so
 * these functions return copies.
 */
import type { ObservedRow, VerdictInput } from '../input.ts'
import { keepChars } from './observed.ts'

/** What is given up to make an "ax-step" state fit. */
export interface DegradeLevel {
  drop: ('memory' | 'selection' | 'values')[]
  labelChars?: number
}

const CONTEXT_SHED_ORDER = ['memory', 'selection'] as const
/**
 * Values go before labels are shortened, and each level keeps the losses of the one before.
 */
const ROW_DEGRADE_LEVELS: DegradeLevel[] = [
  { drop: ['values'] },
  { drop: ['values'], labelChars: 60 },
  { drop: ['values'], labelChars: 24 },
]

export const degradesRows = ({ drop, labelChars }: DegradeLevel): boolean =>
  drop.includes('values') || labelChars !== undefined

/** From the level that loses nothing to the one that loses most. */
export function degradeLevelsFor({ memory, observed: { selection } }: VerdictInput): DegradeLevel[] {
  const has = {
    memory: typeof memory === 'string' && memory.trim() !== '',
    selection: typeof selection === 'string' && selection !== '',
  }
  // Leaves out context that the input lacks, so no level repeats the one before. With memory alone
  // there are five levels: nothing, memory, then memory with each of the three row levels.
  const present = CONTEXT_SHED_ORDER.filter((name) => has[name])
  return [
    { drop: [] },
    ...present.map((_, at) => ({ drop: present.slice(0, at + 1) })),
    ...ROW_DEGRADE_LEVELS.map((level) => ({ ...level, drop: [...present, ...level.drop] })),
  ]
}

export function shedContext(input: VerdictInput, { drop }: DegradeLevel): VerdictInput {
  // `observed` is copied too, since deleting the selection would otherwise change the caller's
  // input.
  const shed: VerdictInput = { ...input, observed: { ...input.observed } }
  if (drop.includes('memory')) delete shed.memory
  if (drop.includes('selection')) delete shed.observed.selection
  return shed
}

export function degradeRow(row: ObservedRow, { drop, labelChars = Infinity }: DegradeLevel): ObservedRow {
  const degraded = { ...row, label: keepChars(row.label, labelChars) }
  if (drop.includes('values')) delete degraded.value
  return degraded
}
