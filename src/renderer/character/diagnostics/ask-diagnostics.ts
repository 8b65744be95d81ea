import { type AskEndedProps, askEndProps } from '../../../shared/analytics/ask-ended.ts'
import { type FrontApp, resolveTaskCategory } from '../../../shared/analytics/task-category.ts'
import { emitDiag } from '../../../shared/diag/diag.ts'
import type { DiagFields, DiagKind } from '../../../shared/diag/schema.ts'
import type { ScreenTurnEvent } from '../../../shared/loop/events.ts'
import { numberOr } from '../../../shared/util/json.ts'
import { trackTyped } from '../../shared/analytics/track.ts'
import { onAskEvent } from '../../shared/trace/interaction-clock.ts'
import { trace } from '../../shared/trace/tracer.ts'
import { type AskCounters, flagsForAsk, freshCounters } from './ask-flags.ts'
import { askShapes } from './ask-shapes.ts'
import { installDiagDetailBridge, noteDiagAskText, noteDiagRoute } from './detail-ring.ts'
import { routeSloCheck } from './route-objective.ts'

/** What the loop and the controller find out while an ask runs. */
interface AskNotes {
  endReason?: string
  /** What ended the ask. Takes precedence over every other error class. */
  endErrorClass?: string
  errorClass?: string
  giveUpClass?: string
  guardKind?: string
  /** How far the ask got on its way through the local steps. */
  rungCursor?: string
  effectVerified?: boolean
  /** The task category that the router gave. */
  routerCategory?: string
  frontApp?: FrontApp
  /** The ask that this one answers. */
  answersAskId?: string
  abortCause?: string
}

interface AskEndMetrics {
  turns?: number
  wallMs?: number
  clicks?: number
  shots?: number
  giveUpClass?: string
  guardKind?: string
  errorClass?: string
  errorKind?: string
}

interface OpenAsk {
  id: string
  startedAt: number
  source: string
  text: string
  hasActed?: true
  /** "provisional" until the router has decided. */
  routed?: 'provisional' | 'decided'
  routeReason: string
  notes: AskNotes
  counters: AskCounters
}

type NoteKind =
  | 'voice.output.muted'
  | 'ptt.prebuffer.full'
  | 'ptt.helper.zeros'
  | 'ptt.head.gap'
  | 'voice.verbatim.rewrite'
  | 'voice.output.ceiling'

let open: OpenAsk | undefined
let lastFlags: string[] = []
let lastEndProps: AskEndedProps | undefined

/** The id of the ask that runs. */
export const currentAskId = () => open?.id
/** The flags of the last ended ask, for the events about its task. */
export const lastAskFlags = () => lastFlags
export const lastAskEndProps = () => lastEndProps

trace.followAsks(currentAskId)

function emit<Kind extends DiagKind>(kind: Kind, fields: DiagFields<Kind>): void {
  emitDiag(kind, fields)
  onAskEvent(kind, fields)
}

/** Starts the diagnostics of a new ask and returns its id. One ask runs at a time. */
export function diagAskStart(source: string, text: string): string {
  diagAskEnd('superseded')
  const id = crypto.randomUUID().slice(0, 8)
  open = { id, startedAt: Date.now(), source, text, routeReason: '', notes: {}, counters: freshCounters() }
  installDiagDetailBridge()
  noteDiagAskText(id, source, text)
  emit('ask.start', { id, source, chars: text.length, shapes: askShapes(text), _t: text })
  return id
}

/** Records the ask's route. The first decided route ends the routing; later ones count as changes. */
function commitRoute(route: string, reason: string, decided: boolean): void {
  if (!open) return
  const { id, startedAt, counters, routed } = open
  const verdictMs = decided && routed !== 'decided' ? Date.now() - startedAt : undefined
  open.routed = decided || routed === 'decided' ? 'decided' : 'provisional'
  open.routeReason = reason
  counters.route = route
  if (verdictMs !== undefined) {
    counters.verdictMs = verdictMs
    if (route !== 'teach') routeSloCheck(verdictMs, route)
  }
  noteDiagRoute(id, route, reason)
  emit('ask.route', { id, route, reason, verdictMs })
}

/** Records the route that the router decided on. */
export const diagRoute = (route: string, reason: string) => commitRoute(route, reason, true)

/** Records a route for the time until the router has decided. */
export function diagRouteIfUnset(route: string, reason: string): void {
  if (!open?.routed) commitRoute(route, reason, false)
}

/** Adds to what is known of the ask. */
export function noteAsk(notes: AskNotes): void {
  Object.assign(open?.notes ?? {}, notes)
}

export const diagRungCursor = (rungCursor: string) => noteAsk({ rungCursor })
export const noteAbortCause = (abortCause: string) => noteAsk({ abortCause })

/** The open ask's counters. */
export const askCounters = (): AskCounters => open?.counters ?? freshCounters()

/** Notes a step of the ask that acts. Only the first one is recorded. */
export function noteAction(askId: string): void {
  if (open?.id !== askId || open.hasActed) return
  open.hasActed = true
  emit('ask.firstAction', { id: askId, ms: Date.now() - open.startedAt })
}

export function noteScreenTurn({ ask_id, menus, waitMs, idle }: ScreenTurnEvent): void {
  if (open?.id !== ask_id) return
  const { counters } = open
  counters.openMenus += menus
  counters.longestWaitMs = Math.max(counters.longestWaitMs, waitMs)
  if (idle === 'waited') counters.waitTurns++
  if (idle === 'looked') counters.screenshotOnlyTurns++
}

/** Notes a duration in ms, or a count. */
export const diagNote = (kind: NoteKind, n: number) => emit('note', { id: open?.id, kind, n })

/** Ends the ask, unless it is no longer the owner's. */
export function diagAskEnd(outcome: string, metrics: AskEndMetrics = {}, owner?: { askId?: string }): void {
  if (!open || (owner && owner.askId !== open.id)) return
  const { id, startedAt, counters } = open
  const turns = numberOr(metrics.turns, undefined) ?? (counters.spentTurns || undefined)
  const wallMs = Math.max(numberOr(metrics.wallMs, 0), Date.now() - startedAt)
  const { clicks, shots } = metrics
  lastFlags = flagsForAsk({ ...counters, wallMs })
  emit('ask.end', {
    id,
    outcome,
    turns,
    wallMs,
    clicks: numberOr(clicks, undefined),
    shots: numberOr(shots, undefined),
    flags: lastFlags,
  })
  lastEndProps = endPropsOf(open, outcome, { ...metrics, turns, wallMs })
  emit('ask.outcome', { id, ...lastEndProps })
  trackTyped('ask_ended', lastEndProps)
  open = undefined
}

function endPropsOf(ask: OpenAsk, outcome: string, metrics: AskEndMetrics): AskEndedProps {
  const { id, source, text, routeReason, notes, counters } = ask
  const isDone = outcome === 'done' || outcome === 'unverified'
  const stoppedAt = isDone ? undefined : notes.rungCursor
  return askEndProps({
    askId: id,
    route: counters.route,
    reason: notes.endReason || stoppedAt || routeReason,
    outcome,
    lane: source === 'realtime-tool' ? 'realtime' : source,
    giveUpClass: metrics.giveUpClass ?? notes.giveUpClass,
    guardKind: metrics.guardKind ?? notes.guardKind,
    errorClass: notes.endErrorClass || metrics.errorClass || notes.errorClass,
    errorKind: metrics.errorKind,
    turns: metrics.turns,
    wallMs: metrics.wallMs,
    effectVerified: notes.effectVerified,
    answersAskId: notes.answersAskId,
    abortCause: notes.abortCause,
    category: resolveTaskCategory({
      router: notes.routerCategory,
      route: counters.route,
      reason: routeReason,
      ask: text,
      app: notes.frontApp,
    }),
  })
}

/** Follows an ask that runs beside the controller; undefined while the controller has one of its own. */
export function diagLaneAsk(
  source: string,
  text: string,
  lane: string,
  reason: string,
): { end(outcome: string): void } | undefined {
  if (open) return undefined
  const askId = diagAskStart(source, text)
  diagRoute(lane, reason)
  return { end: (outcome) => diagAskEnd(outcome, {}, { askId }) }
}
