/*
 * Decides which trace spans are known and which arguments each may carry. Definitions are built
 * once at load: the helpers fill in defaults, define adds the shared arguments, and DEFINITIONS
 * merges the catalog with the expanded name families. Every lookup then goes through
 * traceDefinition, so an unknown name has no budget or target, isn't kept and loses all its
 * arguments. A span's own argument rule replaces the shared one of the same name:
 * "executor.action" accepts only "blocked" as its outcome.
 */
import {
  ABORT_CAUSES,
  ASK_ROUTES,
  ASK_SOURCES,
  DONE_BASES,
  GIVE_UP_CLASSES,
  OUTCOMES,
} from '../asks/ask-words.ts'
import { INPUT_ACTIONS } from '../desktop/input-actions.ts'
import { IPC_DOMAIN } from '../ipc/ipc.ts'
import type { TraceLane, TraceLoop } from './lanes.ts'
import type { TraceArgs } from './span.ts'

/** What an argument may be; a text must be one of a list. */
export type TraceArgRule = 'number' | 'boolean' | readonly string[]

/**
 * Plain data about one span name or a whole family. The functions below read only args, kept,
 * budgetMs and targetMs; cat, lane, loop and mainOnly are not enforced here.
 */
export interface TraceDefinition {
  cat: string
  lane: TraceLane
  loop: TraceLoop
  /**
   * An argument needs an entry here to be recorded; scrubTraceArgs drops the others without an
   * error.
   */
  args: Readonly<Record<string, TraceArgRule>>
  /** Still recorded when a trace has reached its size limit. */
  kept?: true
  /** Only the main process may report it. */
  mainOnly?: true
  /** Longer than this is a fault; it may depend on the arguments. */
  budgetMs?: number | ((args: TraceArgs) => number | undefined)
  /** What the span should take. */
  targetMs?: number
}

/** The stages at which the router can decide locally. */
const RUNGS: ReadonlySet<string> = new Set(ASK_ROUTES)
/** The handlers that can take an ask before the loop does. */
const RUNG_IDS: ReadonlySet<string> = new Set([
  'secret',
  'write-card',
  'held-question',
  'steer',
  'memory',
  'project',
  'instant',
  'direct-chat',
  'workspace',
])
/** The stages of a turn that the backend reports. */
const STAGES: ReadonlySet<string> = new Set(['frames', 'model'])
/**
 * Comes from the same list as RUNGS, so a route added to ASK_ROUTES becomes valid after both
 * "route.local." and "dispatch.".
 */
const ASK_ROUTE_SET: ReadonlySet<string> = new Set(ASK_ROUTES)

export {
  ABORT_CAUSES as TRACE_ABORT_CAUSES,
  askRouteOf,
  DONE_BASES as TRACE_DONE_BASES,
  GIVE_UP_CLASSES as TRACE_GIVE_UP_CLASSES,
} from '../asks/ask-words.ts'

/**
 * Registered directly in DEFINITIONS, so lookups find this span although iterating over
 * TRACE_CATALOG doesn't.
 */
const COMPILED_PLAN_SPAN_NAME = 'plan.compiled'

const CAPTURE_VIA = ['helper', 'desktopCapturer']
const SETTLE_STATUS = ['quiet', 'settled', 'still', 'moving', 'passed', 'timeout', 'aborted', 'unavailable']
const FEED_REASONS = ['disabled', 'refused', 'no-helper', 'exited', 'silent', 'timeout', 'aborted', 'failed']
const PIXEL_LEVELS = ['fast', 'accurate']
/**
 * A new input action is accepted through the spread. Any other new kind must be added by hand, or
 * the "kind" argument vanishes from the span while the span itself stays valid.
 */
const ACTION_KINDS = [...INPUT_ACTIONS, 'ax', 'menu', 'open_app', 'open_url', 'close_app', 'script']
const ACTION_VIA = ['loop', 'guide', 'fast-lane', 'coach', 'page', 'debug']
/**
 * Matched as whole words: an error message with other wording is dropped, not mapped to "other".
 */
const ACTION_ERRORS = [
  'focus-changed',
  'user-active',
  'input-unavailable',
  'capture-required',
  'stale-observation',
  'blocked',
  'not-found',
  'other',
]

/** Adds the arguments that every span may have: whether it failed, whether it was awaited, and what cut it short. */
const define = (definition: TraceDefinition): TraceDefinition => ({
  ...definition,
  args: { ok: 'boolean', background: 'boolean', outcome: OUTCOMES, ...definition.args },
})

/**
 * The second parameter is spread last and can therefore override the defaults, as
 * "perception.encode" does to move to the native lane.
 */
const perception = (args: TraceDefinition['args'], more: Partial<TraceDefinition> = {}) =>
  define({ cat: 'perception', lane: 'main', loop: 'perception', args, ...more })

/**
 * The decision spans share one argument vocabulary and differ only in whether they are kept and in
 * their times. Passing args in the parameter would replace this whole list, not extend it.
 */
const decision = (more: Partial<TraceDefinition> = {}) =>
  define({
    cat: 'decision',
    lane: 'main',
    loop: 'decision',
    args: {
      band: ['act', 'confirm', 'abstain'],
      answer: ['yes', 'no', 'none', 'choice', 'grade'],
      ms: 'number',
      count: 'number',
      battery: ['lane', 'control', 'verify', 'progress', 'script', 'dispatch'],
      status: [
        'ok',
        'stale',
        'rate_limited',
        'transport_error',
        'timeout',
        'invalid_response',
        'state_budget',
        'not_configured',
        'calibration_gate',
        'privacy_gate',
      ],
      memo: 'boolean',
      seq: 'number',
    },
    ...more,
  })

/**
 * Model spans are kept and sit in the renderer lane unless overridden; "deliberation.turn" moves
 * itself to main.
 */
const model = (args: TraceDefinition['args'], more: Partial<TraceDefinition> = {}) =>
  define({ cat: 'model', lane: 'renderer', loop: 'deliberation', kept: true, args, ...more })

/**
 * Empty args still admit ok, background and outcome, which define adds. Unlike the two definitions
 * below, this one isn't kept once a trace is full.
 */
const EDGE_STAGE = define({ cat: 'edge', lane: 'main', loop: 'deliberation', args: {} })
const RUNG_SPAN = define({ cat: 'route', lane: 'renderer', loop: 'ask', kept: true, args: {} })
const DISPATCH_SPAN = define({ cat: 'dispatch', lane: 'renderer', loop: 'ask', kept: true, args: {} })
const COMPILED_PLAN_SPAN = define({
  cat: 'action',
  lane: 'main',
  loop: 'action',
  kept: true,
  args: { steps: 'number' },
})

/** Every span that may be recorded; a name that is not here, or of a family below, is dropped. */
export const TRACE_CATALOG: Readonly<Record<string, TraceDefinition>> = {
  ask: define({
    cat: 'ask',
    lane: 'renderer',
    loop: 'ask',
    kept: true,
    args: {
      source: ASK_SOURCES,
      chars: 'number',
      turns: 'number',
      route: ASK_ROUTES,
      runMs: 'number',
      giveUpClass: GIVE_UP_CLASSES,
      doneBasis: DONE_BASES,
      abortCause: ABORT_CAUSES,
    },
  }),
  'route.local': define({
    cat: 'route',
    lane: 'renderer',
    loop: 'ask',
    kept: true,
    args: {},
    targetMs: 50,
    budgetMs: 300,
  }),
  'route.model': define({
    cat: 'route',
    lane: 'renderer',
    loop: 'ask',
    kept: true,
    args: {},
    targetMs: 800,
    budgetMs: 2500,
  }),
  'model.turn': model({ modelMs: 'number', ttfbMs: 'number', estimated: 'boolean' }),
  'model.route': model({ modelMs: 'number', ttfbMs: 'number' }, { targetMs: 600, budgetMs: 2000 }),
  'deliberation.turn': model({ n: 'number', actions: 'number' }, { lane: 'main' }),

  'transport.ipc': define({
    cat: 'transport',
    lane: 'main',
    loop: 'reflex',
    mainOnly: true,
    args: { channel: Object.values(IPC_DOMAIN) },
  }),

  'executor.dangerGate': define({
    cat: 'action',
    lane: 'main',
    loop: 'action',
    kept: true,
    mainOnly: true,
    args: {
      kind: ACTION_KINDS,
      via: ACTION_VIA,
      blocked: 'boolean',
      checked: 'boolean',
      skipped: 'boolean',
      refused: 'boolean',
    },
  }),
  'executor.action': define({
    cat: 'action',
    lane: 'main',
    loop: 'action',
    kept: true,
    mainOnly: true,
    args: { kind: ACTION_KINDS, via: ACTION_VIA, error: ACTION_ERRORS, outcome: ['blocked'] },
  }),

  'perception.observe': perception(
    {
      rows: 'number',
      partial: 'boolean',
      seq: 'number',
      source: ['event'],
      pixels: 'boolean',
      pixelsRequested: 'boolean',
      pixelSource: ['none', ...CAPTURE_VIA],
      outcome: ['rejected', 'superseded', 'error'],
      ocrAnswered: 'boolean',
      ocrLevel: PIXEL_LEVELS,
      ocrReason: FEED_REASONS,
    },
    { targetMs: 300, budgetMs: 1500 },
  ),
  'perception.screenshot': perception(
    { available: 'boolean', kb: 'number', thumb: 'boolean', via: CAPTURE_VIA },
    { targetMs: 60, budgetMs: 400 },
  ),
  'perception.encode': perception({ kb: 'number', width: 'number', height: 'number' }, { lane: 'native' }),
  'perception.ax': perception(
    { rows: 'number', partial: 'boolean', ms: 'number' },
    { targetMs: 150, budgetMs: 1000 },
  ),
  'perception.format': perception({}, { targetMs: 10, budgetMs: 50 }),
  'perception.frontmost': perception({}, { targetMs: 10, budgetMs: 100 }),
  'perception.windows': perception({}, { targetMs: 40, budgetMs: 300 }),
  'perception.settle': perception({
    status: SETTLE_STATUS,
    frames: 'number',
    dirtyFrames: 'number',
    capped: 'boolean',
    reason: FEED_REASONS,
    caretFrames: 'number',
    axChanges: 'number',
    notifies: 'number',
    stillRects: 'number',
    movedBy: ['pixels', 'ax', 'notify', 'none'],
    dirtyTopX: 'number',
    dirtyTopY: 'number',
    dirtyTopW: 'number',
    dirtyTopH: 'number',
    dirtyTopFrames: 'number',
  }),
  'perception.effectWait': perception({
    kind: ['post-action', 'wake'],
    status: ['settled', 'still', 'moving', 'aborted', 'unavailable'],
  }),
  'perception.after': perception({
    passed: 'boolean',
    seq: 'number',
    capped: 'boolean',
    reason: FEED_REASONS,
  }),
  'perception.pixelRows': perception(
    {
      rows: 'number',
      answered: 'boolean',
      reason: FEED_REASONS,
      clipped: 'number',
      noise: 'number',
      read: 'number',
      ms: 'number',
      mode: ['full', 'window', 'dirty'],
      regions: 'number',
      scale: 'number',
      level: PIXEL_LEVELS,
      recognizeMs: 'number',
      scaleMs: 'number',
    },
    { targetMs: 200, budgetMs: 1500 },
  ),
  'perception.pageReady': perception(
    {
      capMs: 'number',
      liveCapMs: 'number',
      available: 'boolean',
      ready: 'boolean',
      probes: 'number',
      waitMs: 'number',
      state: ['ready', 'live', 'loading', 'js-off', 'unavailable'],
    },
    // The wait ends at its cap; any excess means that a probe hung.
    { budgetMs: ({ capMs }) => (typeof capMs === 'number' ? capMs + 500 : undefined) },
  ),
  'perception.prepare': perception({
    intent: ['ptt', 'microphone', 'release', 'typing', 'invalid'],
    state: ['denied', 'throttled', 'warm', 'started', 'unavailable'],
    frontReady: 'boolean',
    previousPrimeAgeMs: 'number',
  }),

  'decision.step': decision({ kept: true, targetMs: 400, budgetMs: 2000 }),
  'decision.memo': decision(),
  'decision.local': decision(),
  'decision.judge': decision(),

  'voice.outputPlaying': define({
    cat: 'voice',
    lane: 'renderer',
    loop: 'voice',
    kept: true,
    args: { ms: 'number' },
  }),
}

/**
 * Each family gives one shared definition to every name made of its prefix and a member. Names
 * under "route.local." reuse the "route.local" entry, so they too have a target of 50 ms and a
 * budget of 300 ms. The entry is read while the module loads, so this table has to stay below
 * TRACE_CATALOG.
 */
const FAMILIES: readonly [prefix: string, members: ReadonlySet<string>, TraceDefinition][] = [
  ['route.local.', RUNGS, TRACE_CATALOG['route.local']!],
  ['edge.stage.', STAGES, EDGE_STAGE],
  ['rung.', RUNG_IDS, RUNG_SPAN],
  ['dispatch.', ASK_ROUTE_SET, DISPATCH_SPAN],
]

/**
 * Expanding the families up front makes a lookup one exact match: "edge.stage.model" is found,
 * while "edge.stage.other" is not, although its prefix is known. On a duplicate name the later
 * entry wins, so a catalog entry would replace a family member.
 */
const DEFINITIONS: ReadonlyMap<string, TraceDefinition> = new Map([
  [COMPILED_PLAN_SPAN_NAME, COMPILED_PLAN_SPAN],
  ...FAMILIES.flatMap(([prefix, members, definition]) =>
    [...members].map((member): [string, TraceDefinition] => [prefix + member, definition]),
  ),
  ...Object.entries(TRACE_CATALOG),
])

export function traceDefinition(name: string): TraceDefinition | undefined {
  return DEFINITIONS.get(name)
}

/** Whether the span is still recorded when its trace has reached the size limit. */
export function traceKeptWhenCapped(name: string): boolean {
  return traceDefinition(name)?.kept === true
}

/**
 * Returns undefined when the span has no budget or its function can't work one out. For
 * "perception.pageReady", a capMs of 2000 gives 2500, and omitted args give undefined; the {}
 * default lets that function destructure its parameter.
 */
export function traceBudgetMs(name: string, args: TraceArgs = {}): number | undefined {
  const budget = traceDefinition(name)?.budgetMs
  return typeof budget === 'function' ? budget(args) : budget
}

export function traceTargetMs(name: string): number | undefined {
  return traceDefinition(name)?.targetMs
}

function allows(rule: TraceArgRule, value: unknown): boolean {
  // Number.isFinite doesn't convert its argument, so "5" is refused along with NaN and both
  // infinities.
  if (rule === 'number') return Number.isFinite(value)
  if (rule === 'boolean') return typeof value === 'boolean'
  // The cast only satisfies the compiler. includes compares without conversion, so a value that
  // isn't a string simply doesn't match.
  return rule.includes(value as string)
}

/** The arguments that the span's definition allows; all others are left out. */
export function scrubTraceArgs(name: string, args: unknown): TraceArgs {
  // Results go into a fresh object, so the caller's args stay unmodified. For "route.local", { ok:
  // true, chars: 5 } becomes { ok: true }, because chars has no rule there.
  const clean: TraceArgs = {}
  const rules = traceDefinition(name)?.args
  // The null test is needed because typeof null is "object". An array gets past this line, but its
  // index keys match no rule, so it also ends as {}.
  if (!rules || typeof args !== 'object' || args === null) return clean
  for (const key of Object.keys(args)) {
    const value = (args as TraceArgs)[key]
    // Without hasOwn, a key such as "constructor" would find an inherited function instead of a
    // rule, and allows would throw when calling includes on it.
    if (Object.hasOwn(rules, key) && allows(rules[key]!, value)) clean[key] = value
  }
  return clean
}
