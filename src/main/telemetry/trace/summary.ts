/*
 * Turns the spans of the traces in memory into a short list and into a detailed breakdown of one
 * trace. The breakdown keeps the complete spans, links them into a tree by parent id, picks a root
 * and derives the critical path, time per category, overruns and unexplained time from that tree.
 * Spans carry microseconds, and each result is divided by 1000 on its way out. Everything is
 * computed anew on a call, and no state is kept here.
 */
import { traceBudgetMs, traceDefinition, traceTargetMs } from '../../../shared/trace-catalog/catalog.ts'
import type { TraceSpan } from '../../../shared/trace-catalog/span.ts'
import { originUs } from './export.ts'
import { type LiveTrace, type TraceClock, tracing } from './state.ts'
import { heldTraces } from './store.ts'

interface TraceListEntry {
  askId: string
  kind: LiveTrace['kind']
  sessionId: string
  startedAt: string
  outcome?: string
  ended: boolean
  durationMs: number
  spans: number
  recorded: number
  dropped: number
  capped: boolean
}

/** All times in milliseconds with fractions. */
interface TraceSummary {
  askId: string
  sessionId: string
  outcome?: string
  ended: boolean
  /**
   * The duration of the root span. Without a root it runs from the trace's origin to the latest
   * end.
   */
  wallMs: number
  /** Complete spans. */
  spans: number
  /**
   * What is left after complete spans and flow ends are taken out.
   */
  instants: number
  recorded: number
  dropped: number
  capped: boolean
  turns: number
  modelCalls: number
  /**
   * Leaves out the root and remote spans. totalMs counts nested spans of one category twice,
   * selfMs takes the time of direct children off.
   */
  byCategory: Record<string, { totalMs: number; selfMs: number }>
  /** The path from the root that always follows the child that ended last. */
  criticalPath: {
    id: string
    name: string
    cat: string
    lane: string
    /**
     * Relative to the origin of the trace, not to the root.
     */
    startMs: number
    durMs: number
    selfMs: number
  }[]
  /**
   * Remote and background spans are checked too, unlike in the category times.
   */
  violations: { spanId: string; name: string; durMs: number; budgetMs: number; targetMs?: number }[]
  /** Time within the ask that no span explains. */
  unattributedMs: number
  clock: TraceClock | null
}

/**
 * An instant has no duration and ends where it starts.
 */
const endOf = (span: TraceSpan) => span.ts + (span.dur ?? 0)
/**
 * Starts from the origin, so a trace without spans gets a length of 0 and not a negative one.
 */
const latestEnd = (spans: readonly TraceSpan[], origin: number) =>
  spans.reduce((latest, span) => Math.max(latest, endOf(span)), origin)

/** The traces in memory, the newest ask first and the session last. */
export function listTraces(): TraceListEntry[] {
  // The order rests on heldTraces, which has to give the session first and then the asks from old
  // to new.
  return heldTraces()
    .reverse()
    .map((trace) => {
      // The origin is in microseconds since the epoch, while Date takes milliseconds.
      const origin = originUs(trace)
      return {
        askId: trace.askId,
        kind: trace.kind,
        sessionId: trace.sessionId,
        startedAt: new Date(Math.floor(origin / 1000)).toISOString(),
        outcome: trace.outcome,
        ended: trace.ended,
        durationMs: Math.round((latestEnd(trace.spans, origin) - origin) / 1000),
        spans: trace.spans.length,
        recorded: trace.recorded,
        dropped: trace.dropped,
        capped: trace.capped,
      }
    })
}

/** The length that the intervals cover together. */
export function unionLength(intervals: readonly (readonly [start: number, end: number])[]): number {
  // Sweeps the intervals by start and adds the part of each that lies beyond the end reached so
  // far. With 0–10 and 5–15 it adds 10 and then 15 - 10 = 5.
  let length = 0
  let covered = Number.NEGATIVE_INFINITY
  // Sorts a copy, because the caller's array is read-only. Without the order an early interval
  // that comes late would be cut off at covered.
  for (const [start, end] of [...intervals].sort((a, b) => a[0] - b[0])) {
    // Skips empty and reversed intervals, and those that lie within what is already counted.
    if (end <= start || end <= covered) continue
    length += end - Math.max(start, covered)
    covered = end
  }
  return length
}

/** The complete spans of a trace as a tree. */
function treeOf(spans: readonly TraceSpan[]) {
  const byId = new Map(spans.map((span) => [span.id, span]))
  // A parent that isn't among the given spans, such as an instant, counts as no parent, so its
  // children can become the root.
  const parentOf = (span: TraceSpan) => (span.parent === undefined ? undefined : byId.get(span.parent))
  const children = new Map<TraceSpan, TraceSpan[]>()
  for (const span of spans) {
    const parent = parentOf(span)
    const siblings = parent && children.get(parent)
    if (siblings) siblings.push(span)
    else if (parent) children.set(parent, [span])
  }
  const childrenOf = (span: TraceSpan) => children.get(span) ?? []
  // Subtracts direct children only, as theirs are already part of them. Children that overlap can
  // add up to more than the span itself, hence the floor of 0.
  const selfMs = (span: TraceSpan) =>
    Math.max(
      0,
      childrenOf(span).reduce((rest, child) => rest - (child.dur ?? 0), span.dur ?? 0),
    ) / 1000
  return { parentOf, childrenOf, selfMs }
}

type Tree = ReturnType<typeof treeOf>

function rootOf(spans: readonly TraceSpan[], { parentOf }: Tree): TraceSpan | undefined {
  // An ask span is the root even if other spans start before it.
  const ask = spans.find((span) => span.name === 'ask')
  if (ask) return ask
  let first: TraceSpan | undefined
  // The strict comparison keeps the earlier list entry on a tie. The result is undefined if there
  // are no spans or each has a parent in the list.
  for (const span of spans) if (!parentOf(span) && (!first || span.ts < first.ts)) first = span
  return first
}

function criticalPathOf(root: TraceSpan | undefined, { childrenOf, selfMs }: Tree, origin: number) {
  const path: TraceSummary['criticalPath'] = []
  // Parent ids come from the recorded data and can form a loop, which would otherwise never end.
  const seen = new Set<TraceSpan>()
  let span = root
  while (span && !seen.has(span)) {
    seen.add(span)
    path.push({
      id: span.id,
      name: span.name,
      cat: categoryOf(span),
      lane: span.lane,
      startMs: (span.ts - origin) / 1000,
      durMs: (span.dur ?? 0) / 1000,
      selfMs: selfMs(span),
    })
    let last: TraceSpan | undefined
    // Of children that end together, the first in the list is followed.
    for (const child of childrenOf(span)) if (!last || endOf(child) > endOf(last)) last = child
    span = last
  }
  return path
}

/**
 * A name that the catalog doesn't define is counted under ui.
 */
const categoryOf = (span: TraceSpan) => traceDefinition(span.name)?.cat ?? 'ui'

/** The budget that the span overran. */
function overrunBudget(span: TraceSpan): number | undefined {
  // The budget can depend on the span's args, as with a capMs. A span that takes exactly its
  // budget has not overrun, and one without a budget can't.
  const budgetMs = traceBudgetMs(span.name, span.args)
  return budgetMs !== undefined && (span.dur ?? 0) / 1000 > budgetMs ? budgetMs : undefined
}

/** One overrun within another of the same name is the same fault. */
function isNestedOverrun(span: TraceSpan, { parentOf }: Tree): boolean {
  // Starts with the span itself, so a loop of parents ends the walk.
  const seen = new Set([span])
  for (let above = parentOf(span); above && !seen.has(above); above = parentOf(above)) {
    // Spans of other names in between don't stop the search, and an ancestor of the same name that
    // kept its budget doesn't hide the overrun.
    if (above.name === span.name && overrunBudget(above) !== undefined) return true
    seen.add(above)
  }
  return false
}

function violationsOf(spans: readonly TraceSpan[], tree: Tree): TraceSummary['violations'] {
  return spans.flatMap((span) => {
    const budgetMs = overrunBudget(span)
    if (budgetMs === undefined || isNestedOverrun(span, tree)) return []
    const { id: spanId, name, dur = 0 } = span
    return [{ spanId, name, durMs: dur / 1000, budgetMs, targetMs: traceTargetMs(name) }]
  })
}

function categoriesOf(spans: readonly TraceSpan[], { selfMs }: Tree): TraceSummary['byCategory'] {
  const categories: TraceSummary['byCategory'] = {}
  for (const span of spans) {
    const cat = categoryOf(span)
    const { totalMs, selfMs: ownMs } = categories[cat] ?? { totalMs: 0, selfMs: 0 }
    categories[cat] = { totalMs: totalMs + (span.dur ?? 0) / 1000, selfMs: ownMs + selfMs(span) }
  }
  return categories
}

/** Where the time of a trace in memory went. */
export function traceSummary(traceId: string): TraceSummary | undefined {
  const trace = heldTraces().find((held) => held.askId === traceId)
  if (!trace) return undefined
  // A span without a phase is a complete one.
  const spans = trace.spans.filter((span) => (span.ph ?? 'X') === 'X')
  const flows = trace.spans.filter((span) => span.ph === 's' || span.ph === 'f')
  const origin = originUs(trace)
  const tree = treeOf(spans)
  const root = rootOf(spans, tree)
  // For a trace with no complete span, the latest end equals the origin and the wall time is 0.
  const wallUs = root ? (root.dur ?? 0) : latestEnd(spans, origin) - origin
  // The root spans the whole wall time, so counting it would leave nothing unattributed.
  const measured = spans.filter((span) => span !== root && !span.remote)
  // Background work runs beside the ask and doesn't explain why it took long.
  const attributed = measured.filter((span) => span.args?.background !== true)
  // A union, because nested and parallel spans would otherwise be counted more than once.
  const covered = unionLength(attributed.map((span) => [span.ts, endOf(span)]))
  const count = (...names: string[]) => spans.filter((span) => names.includes(span.name)).length
  return {
    askId: trace.askId,
    sessionId: trace.sessionId,
    outcome: trace.outcome,
    ended: trace.ended,
    wallMs: wallUs / 1000,
    spans: spans.length,
    instants: trace.spans.length - spans.length - flows.length,
    recorded: trace.recorded,
    dropped: trace.dropped,
    capped: trace.capped,
    turns: count('deliberation.turn'),
    modelCalls: count('model.turn', 'model.route'),
    byCategory: categoriesOf(measured, tree),
    criticalPath: criticalPathOf(root, tree, origin),
    violations: violationsOf(spans, tree),
    unattributedMs: Math.max(0, wallUs - covered) / 1000,
    clock: tracing.clock ?? null,
  }
}
