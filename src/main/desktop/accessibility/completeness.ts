import { asObject } from '../../../shared/util/json.ts'

export const AX_CONTROL_CAP = 1500
export const AX_TEXT_ROW_CAP = 1500

/** The reasons why an element list is incomplete, in the order in which they are reported. */
const CUT_REASONS = [
  'deadline',
  'ax-timeout',
  'tree-unhealthy',
  'rewalk-skipped',
  'feed-partial',
  'node-cap',
  'text-cap',
] as const
/** These omit unusable or invisible elements, so the list still counts as complete. */
const OMISSIONS = ['disabled-omitted', 'offscreen-pruned', 'virtualized'] as const
const REASONS: readonly string[] = [...CUT_REASONS, ...OMISSIONS]

type CompletenessReason = (typeof CUT_REASONS)[number] | (typeof OMISSIONS)[number]

export interface AxCompleteness {
  complete: boolean
  reasons: CompletenessReason[]
  /** Whether the source counts what it leaves out. */
  omissionsReported: boolean
}

export interface CompletenessFacts {
  partial?: boolean
  /** The live feed is behind although its last walk was complete. */
  feedPartial?: boolean
  incomplete?: unknown
  omitted?: unknown
  /** How many enabled controls and texts there were. */
  controls?: number
  textRows?: number
}

export function axCompleteness(facts: CompletenessFacts): AxCompleteness {
  const { partial, feedPartial, incomplete, controls = 0, textRows = 0 } = facts
  const omitted = asObject(facts.omitted)
  const found = new Set<unknown>(Array.isArray(incomplete) ? incomplete : [])
  const omits = (kind: string) => Number.isFinite(omitted?.[kind]) && (omitted![kind] as number) > 0
  if (omits('disabled')) found.add('disabled-omitted')
  if (omits('offscreen')) found.add('offscreen-pruned')
  if (omits('virtualized')) found.add('virtualized')
  const told = ['deadline', 'ax-timeout', 'tree-unhealthy', 'rewalk-skipped'].some((word) => found.has(word))
  if (partial && !told) found.add('deadline')
  if (feedPartial) found.add('feed-partial')
  if (controls >= AX_CONTROL_CAP) found.add('node-cap')
  if (textRows >= AX_TEXT_ROW_CAP) found.add('text-cap')

  const reasons = REASONS.filter((reason) => found.has(reason)) as CompletenessReason[]
  const verdict = { complete: false, reasons, omissionsReported: omitted !== null }
  return { ...verdict, complete: readCut(verdict).length === 0 }
}

/** The reasons for which a read was cut short; none for a complete one. */
export function readCut({ reasons }: AxCompleteness): CompletenessReason[] {
  return reasons.filter((reason) => (CUT_REASONS as readonly string[]).includes(reason))
}
