/*
 * Shapes a problem report for upload: it tells which events the backend takes, reads the
 * application facts, and serialises the report within a byte limit. Events are filtered with
 * isUploadable before fitDiagReport measures them, and the body string it returns is posted as it
 * is. The events have to be in time order, oldest first, because trimming cuts from the front of
 * the list.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { AppFacts, ProblemReport } from '../../../shared/backend/protocol/telemetry.ts'
import { CAP_ENUM } from '../../../shared/diag/diag.ts'
import type { DiagKind } from '../../../shared/diag/schema.ts'
import type { DiagEvent } from '../../telemetry/diag/scrub-event.ts'
import type { AskSummary } from './bundles.ts'
import type { ReportEvent } from './contents.ts'

const DIAG_REPORT_MAX_BYTES = 6_000_000
/** The backend refuses a whole report for one event of another kind. */
const UPLOADABLE_EVENT_KINDS: readonly DiagKind[] = [
  'app.launch',
  'ask.start',
  'ask.route',
  'ask.firstAction',
  'ask.turn',
  'ask.end',
  'speech',
  'note',
  'ia.sample',
]

export interface DiagReport extends ProblemReport {
  summary: AskSummary
  events: ReportEvent[]
}

export const isUploadable = ({ e }: DiagEvent) => UPLOADABLE_EVENT_KINDS.includes(e)

/** The application and system facts from the launch event. */
export function appFacts(
  launch: DiagEvent | null,
  { application, os, screen }: Pick<Platform, 'application' | 'os' | 'screen'>,
): AppFacts {
  const text = (value: unknown) => String(value ?? '').slice(0, CAP_ENUM)
  // Without a launch event the facts are built from the platform in the same shape, so the code
  // below reads both alike.
  const facts = launch ?? {
    version: application.version,
    build: application.packaged ? 'packaged' : 'dev',
    os: `${os.name} ${os.version}`,
    displays: displayCount(screen),
  }
  const { version, build, displays, hasNotch } = facts as Partial<DiagEvent>
  const system = text(facts.os).trim()
  return {
    version: text(version),
    build: text(build),
    ...(system && { os: system }),
    ...(typeof displays === 'number' && { displays }),
    ...(typeof hasNotch === 'boolean' && { hasNotch }),
  }
}

function displayCount(screen: Platform['screen']): number | undefined {
  // A throw from the screen leaves the count out instead of failing the whole report.
  try {
    return screen.displays().length
  } catch {
    return undefined
  }
}

export interface FittedReport {
  body: string
  bytes: number
  events: number
  dropped: number
  tooLarge: boolean
}

/** Trims the report by dropping the oldest events, never one with an item that the user selected. */
export function fitDiagReport(report: DiagReport, maxBytes = DIAG_REPORT_MAX_BYTES): FittedReport {
  let { events } = report
  for (;;) {
    const body = JSON.stringify({ ...report, events })
    // The limit is on UTF-8 bytes, which outnumber the string's length once the text is not plain
    // ASCII.
    const bytes = Buffer.byteLength(body)
    const droppable = events.filter(({ detail }) => !detail)
    const fitted = { body, bytes, events: events.length, dropped: report.events.length - events.length }
    if (bytes <= maxBytes) return { ...fitted, tooLarge: false }
    // Just the events with details are left, so the oversized body is returned with the flag set
    // and the caller decides.
    if (droppable.length === 0) return { ...fitted, tooLarge: true }
    // Drops a tenth per round but at least one, so the loop ends: of 49 droppable events 4 go, of
    // 5 one goes. Larger steps mean fewer serialisations of a big body.
    const oldest = new Set(droppable.slice(0, Math.max(1, Math.floor(droppable.length / 10))))
    events = events.filter((event) => !oldest.has(event))
  }
}
