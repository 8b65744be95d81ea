/*
 * Gathers a problem report for preview, then posts it to the backend or saves it as a file.
 * prepareDiagReport keeps what it gathered in prepared, and submitDiagReport reuses that, so that
 * the report matches the preview the user saw. If it is too old or belongs to another account,
 * submitting gathers it again first. assembleReport then applies the selection, and send trims and
 * posts the result.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { AppFacts } from '../../../shared/backend/protocol/telemetry.ts'
import type { DiagReportPreview, DiagReportResult } from '../../../shared/ipc/diagnostics.ts'
import { textOr } from '../../../shared/util/json.ts'
import { countOf } from '../../../shared/util/words.ts'
import { authHeaders } from '../../account/auth-headers.ts'
import { readJson, type StoredSession } from '../../account/session.ts'
import type { DesktopConfig } from '../../config/configuration.ts'
import { functionAddress } from '../../config/function-address.ts'
import { reportError } from '../../logging/error-reports.ts'
import { analyticsDistinctId } from '../../telemetry/analytics/track.ts'
import type { AskDetails } from './ask-details.ts'
import { appFacts, type DiagReport, type FittedReport, fitDiagReport, isUploadable } from './body.ts'
import { type DiagBundle, diagBundle } from './bundles.ts'
import {
  applyIncludes,
  attachDetails,
  contentItemsFor,
  flaggedAskIds,
  maskReportText,
  USER_SAID_ID,
} from './contents.ts'
import { saveReport } from './save-report.ts'

const DIAG_REPORT_FUNCTION = 'desktop-problem-report'
/** The tier of a report that includes what the user said or saw. One with only events and facts has tier 0. */
const DIAG_REPORT_TIER = 1
/**
 * Counted in characters, and applied to the note and the correction separately.
 */
const DIAG_NOTE_MAX = 2000
/**
 * How long a preview can be submitted before its contents are gathered again.
 */
const DIAG_PREPARED_TTL_MS = 10 * 60_000
const REASON_MAX = 64
const SEND_TIMEOUT_MS = 60_000

const DIAG_REPORT_EXCLUDED = [
  'Passwords, keys and other secrets',
  'Recordings of your voice',
  'The contents of your files',
  'Pictures of your screen, unless you tick them',
]

export interface DiagReportDeps {
  config: Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey' | 'serviceSettings'>
  platform: Pick<Platform, 'application' | 'os' | 'screen'>
  getCurrentSession(): Promise<Pick<StoredSession, 'access_token' | 'user'> | null>
  getDeviceId(): Promise<string>
  /** What the character window kept of these asks. */
  getDetail(askIds: string[]): Promise<AskDetails>
}

/**
 * What was gathered before any selection; assembleReport applies the selection and the masking of
 * details.
 */
interface PreparedReport {
  at: number
  /** The account that was signed in. */
  userId: string | undefined
  bundle: DiagBundle
  app: AppFacts
  details: AskDetails
  /** The asks in which something went wrong. */
  flagged: string[]
}

const seconds = (ms: number | null | undefined) =>
  typeof ms === 'number' ? `${(ms / 1000).toFixed(1)} s` : 'none'

/**
 * The slowest ask is the first entry of summary.slowest, which is sorted from longest to shortest.
 * Without any asks both times read as none.
 */
function summaryLine({ bundle, app, flagged, userId }: PreparedReport): string {
  const { summary, events, windowMinutes } = bundle
  const parts = [
    `${countOf(summary.asks, 'ask')} in the last ${windowMinutes} minutes`,
    `median ${seconds(summary.medianWallMs)}`,
    `slowest ${seconds(summary.slowest[0]?.wallMs)}`,
    `${flagged.length} flagged`,
    `${events.length} events`,
  ]
  const system = app.os ? ` on ${app.os}` : ''
  const link = userId ? ' Sent signed in, so it is linked to your account.' : ''
  return `Jarn ${app.version} (${app.build})${system}. ${parts.join(', ')}.${link}`
}

/**
 * The fields are unknown because they come from a page. They are checked where they are read.
 */
interface SubmitOptions {
  note?: unknown
  userSaidInstead?: unknown
  /** The ids of the items that the user selected. */
  include?: unknown
}

type Identity = Pick<DiagReport, 'authUserId' | 'distinctId' | 'deviceId'>

function cleanNote(text: unknown): string | undefined {
  if (typeof text !== 'string') return undefined
  // Masking comes before the cut, because a secret cut in half at the limit might no longer be
  // recognised. Blank text ends up as undefined.
  return maskReportText(text.trim()).slice(0, DIAG_NOTE_MAX) || undefined
}

function assembleReport(
  { bundle, app, details }: PreparedReport,
  options: SubmitOptions,
  identity: Identity,
): DiagReport {
  // Anything but an array counts as an empty selection, so no ask details are included.
  const include = Array.isArray(options.include) ? options.include.map(String) : []
  // A typed correction goes along when its own item is ticked, not merely because there is text.
  const userSaidInstead = include.includes(USER_SAID_ID) ? cleanNote(options.userSaidInstead) : undefined
  const kept = applyIncludes(details, include)
  const { kind, version, generatedAt, windowMinutes, summary, events } = bundle
  // Details survive the filter because they sit on ask.end events, an uploadable kind. The summary
  // still covers the bundle's full list of events, so it can count more than is sent.
  return {
    kind,
    version,
    generatedAt,
    windowMinutes,
    tier: userSaidInstead || Object.keys(kept).length > 0 ? DIAG_REPORT_TIER : 0,
    app,
    summary,
    note: cleanNote(options.note),
    userSaidInstead,
    events: attachDetails(events, kept).filter(isUploadable),
    ...identity,
  }
}

/** Reports that the backend rejects this version's report format. */
function reportDiagDrift(reason: string, at: string | undefined): void {
  reportError('the backend refused a diagnostics report as malformed', {
    where: 'diag.report.drift',
    level: 'warning',
    data: { reason, at },
  })
}

function logReply(
  status: number,
  report: DiagReport,
  fitted: FittedReport,
  reason: string | undefined,
): void {
  // Facts that do not apply are falsy and are filtered out below, so drops, a note or a reason
  // appear just when there are any.
  const facts = [
    `tier ${report.tier}`,
    `${fitted.events} events`,
    `${report.events.filter(({ detail }) => detail).length} ask(s) with content`,
    `${Math.round(fitted.bytes / 1024)}KB`,
    fitted.dropped > 0 && `${fitted.dropped} dropped to fit`,
    report.note && 'with a note',
    reason && `reason=${reason}`,
  ]
  console.log(`[jarn-desktop] diagnostics report → ${status} (${facts.filter(Boolean).join(', ')})`)
}

/** Prepares problem reports, and sends or saves them. Failures are returned as results, never thrown. */
export function createDiagReports(deps: DiagReportDeps) {
  const { config, platform, getDetail } = deps
  // A session that cannot be read counts as signed out.
  const getSession = () => deps.getCurrentSession().catch(() => null)
  // The latest preview, shared by the two returned methods. A newer preview replaces it, and
  // sending or saving clears it.
  let prepared: PreparedReport | undefined

  // Notes the user id along with the data, so a later submission can tell whether the account has
  // changed.
  async function prepare(now: number): Promise<PreparedReport> {
    const userId = (await getSession())?.user.id
    const bundle = diagBundle(now)
    const flagged = flaggedAskIds(bundle.events)
    // Without flagged asks the window is not asked at all. A failed request costs the details, not
    // the report.
    const details = flagged.length > 0 ? await getDetail(flagged).catch(() => ({})) : {}
    return { at: now, userId, bundle, app: appFacts(bundle.launch, platform), details, flagged }
  }

  async function send(report: DiagReport, token: string): Promise<DiagReportResult> {
    const fitted = fitDiagReport(report)
    const { body, bytes, events, dropped, tooLarge } = fitted
    // Cleared before the outcome is known, so a new attempt after a failure gathers a fresh
    // report.
    prepared = undefined
    const sent = { events, bytes, ...(dropped > 0 && { dropped }) }
    // Nothing is posted, as the body is over the limit even without the events that may be
    // dropped.
    if (tooLarge) return { ok: false, ...sent, error: 'too-large' }
    let response: Response
    try {
      response = await fetch(functionAddress(config.supabaseUrl, DIAG_REPORT_FUNCTION), {
        method: 'POST',
        headers: { 'content-type': 'application/json', ...authHeaders(config.supabaseAnonKey, token) },
        body,
        signal: AbortSignal.timeout(SEND_TIMEOUT_MS),
      })
    } catch {
      // Covers a failed connection and the timeout of 60 seconds. A reply with an error status
      // does not make fetch throw and is handled below.
      return { ok: false, ...sent, error: 'network' }
    }
    const { ok, status } = response
    const reply = await readJson(response)
    // The reason comes from the reply and goes into the log and the result, so its length is
    // capped.
    const reason = textOr(reply?.reason, undefined)?.slice(0, REASON_MAX)
    logReply(status, report, fitted, reason)
    if (ok)
      return {
        ok,
        status,
        ...sent,
        id: textOr(reply?.id, undefined),
        expiresAt: textOr(reply?.expiresAt, undefined),
      }
    // A 400 is taken as a refusal of the format and reported as an error. Other statuses are just
    // returned to the page.
    if (status === 400) reportDiagDrift(reason ?? 'unknown', textOr(reply?.at, undefined))
    return { ok, status, ...sent, error: 'http', reason }
  }

  return {
    /** Returns the preview of the report. */
    async prepareDiagReport(now = Date.now()): Promise<DiagReportPreview> {
      const report = await prepare(now)
      // Stored once the details have come in; a submission made before that gathers its own
      // report.
      prepared = report
      const { bundle, details, flagged } = report
      return {
        summary: summaryLine(report),
        events: bundle.events.length,
        windowMinutes: bundle.windowMinutes,
        excluded: DIAG_REPORT_EXCLUDED,
        contents: contentItemsFor(details, flagged),
        bundle,
      }
    },

    async submitDiagReport(options: SubmitOptions, now = Date.now()): Promise<DiagReportResult> {
      // Comes ahead of the other work, and applies also where the report would be saved instead of
      // sent.
      if (!config.supabaseUrl || !config.supabaseAnonKey)
        return { ok: false, events: 0, bytes: 0, error: 'not-configured' }
      // Neither is required at this point: a failed read gives no session or an empty device id,
      // not an error.
      const [session, deviceId] = await Promise.all([getSession(), deps.getDeviceId().catch(() => '')])
      // What one account asked must not be sent by the next one.
      const isCurrent = ({ at, userId }: PreparedReport) =>
        now - at <= DIAG_PREPARED_TTL_MS && userId === session?.user.id
      // The selection still applies to the same asks in a newer report.
      const current = prepared && isCurrent(prepared) ? prepared : await prepare(now)
      // An empty device id becomes undefined, which JSON.stringify leaves out of the body.
      const identity: Identity = {
        authUserId: session?.user.id,
        distinctId: analyticsDistinctId(),
        deviceId: deviceId || undefined,
      }
      const report = assembleReport(current, options, identity)
      // The service that an installed Jarn brings along is on this computer, where nobody reads reports.
      if (config.serviceSettings) {
        // Returns ahead of the identity check, so a report can be saved without any id.
        prepared = undefined
        return saveReport(report, platform)
      }
      // One of the three ids is enough. The prepared report is kept here, so it can still be
      // submitted later.
      if (!Object.values(identity).some(Boolean))
        return { ok: false, events: 0, bytes: 0, error: 'no-identity' }
      // When signed out, the anon key takes the place of the access token.
      return send(report, session?.access_token ?? config.supabaseAnonKey)
    },
  }
}
