/*
 * Turns a report into a record, and a record into the outcome that is shown and spoken. A value
 * passes isReport first, recordOf then merges it with the previous record, and outcomeOf words the
 * result. The comparisons tell whether two records of an operation differ in state or only in
 * text. The functions keep no state, and the time comes in as an argument.
 */
import { taskDisplayTitle } from '../../../shared/asks/display-title.ts'
import {
  ACTION_TAGS,
  OPERATION_KINDS,
  OPERATION_STATUSES,
  type OperationOutcome,
  type OperationRecord,
  type OperationReport,
  type OperationStatus,
  OUTCOME_VOICES,
  operationOwner,
  WAIT_KINDS,
  type WaitCondition,
} from '../../../shared/daily/operations.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, numberOr, oneOf, textOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'

const MAX_TITLE_CHARS = 120
const MAX_TEXT_CHARS = 600

const shortText = (value: unknown) => trimmedText(value, MAX_TITLE_CHARS)
const longText = (value: unknown) => trimmedText(value, MAX_TEXT_CHARS)

export const isFinished = (status: unknown): boolean =>
  !!oneOf<OperationStatus>(['completed', 'failed', 'canceled'], status)

/** Checks the required fields only. A report can come from a page, so the functions below check the others. */
export function isReport(value: unknown): value is OperationReport {
  // The fallback to an empty object lets the destructuring work when the value is no object.
  const { id, kind, status } = asObject(value) ?? {}
  return !!(
    operationOwner(textOr(id, '')) &&
    oneOf(OPERATION_KINDS, kind) &&
    oneOf(OPERATION_STATUSES, status)
  )
}

/**
 * The start of a wait survives as long as its kind does: reported at 100 and again at 160 it keeps
 * 100, but with another kind at 160 it starts at 160. Unknown kinds all become "other", so two of
 * them in a row count as one wait.
 */
function waitOf(reported: unknown, previous: WaitCondition | undefined, now: number): WaitCondition {
  const wait = asObject(reported) ?? {}
  const kind = oneOf(WAIT_KINDS, wait.kind) ?? 'other'
  return {
    kind,
    userAction: longText(wait.userAction),
    ...presentFields({ detail: shortText(wait.detail), deadlineAt: numberOr(wait.deadlineAt, null) }),
    since: previous?.kind === kind ? previous.since : now,
  }
}

/** The record that a report describes, still with the previous version. */
export function recordOf(
  report: OperationReport,
  previous: OperationRecord | undefined,
  now: number,
  account?: string,
): OperationRecord {
  // The start time and account stay as the first record had them, and a missing title falls back
  // to the previous one. Result and error come from this report alone, so a report that leaves
  // them out clears them. A question or a wait is taken only with its own status and goes when the
  // status moves on.
  const { id, kind, status } = report
  const title = trimmedText(report.title)
  return {
    id,
    kind,
    status,
    version: previous?.version ?? 1,
    startedAt: previous?.startedAt ?? now,
    updatedAt: now,
    title: title ? shortText(taskDisplayTitle(title)) : (previous?.title ?? 'Background work'),
    ...presentFields({
      account: previous ? previous.account : account,
      projectKey: textOr(report.projectKey, ''),
      result: longText(report.result),
      error: longText(report.error),
      question: status === 'waiting_for_input' && longText(report.question),
      wait: status === 'waiting' && waitOf(report.wait, previous?.wait, now),
    }),
  }
}

/**
 * A new detail or deadline within the same wait is no transition, but a new question under an
 * unchanged status is.
 */
export const isTransition = (from: OperationRecord, to: OperationRecord): boolean =>
  from.status !== to.status ||
  from.question !== to.question ||
  from.wait?.kind !== to.wait?.kind ||
  from.wait?.userAction !== to.wait?.userAction

export const hasSameTexts = (a: OperationRecord, b: OperationRecord): boolean =>
  (['title', 'result', 'error', 'projectKey'] as const).every((field) => a[field] === b[field])

/**
 * A wait with the detail "the network" gives "Import is waiting on the network.", followed by what
 * the user can do, if anything.
 */
function defaultLine(who: string, record: OperationRecord): string {
  const { kind, status, result, error, question, wait } = record
  const sentences = (first: string, more?: string) => (more ? `${first} ${more}` : first)
  switch (status) {
    case 'waiting':
      return sentences(`${who} is waiting${wait?.detail ? ` on ${wait.detail}` : ''}.`, wait?.userAction)
    case 'waiting_for_input':
      return sentences(`${who} needs your input.`, question)
    case 'failed':
      // Its error is a whole sentence: "2 of 12 tests failed."
      if (kind === 'terminal-command' && error) return `${who}: ${error}`
      return sentences(`${who} failed.`, error ?? result)
    case 'canceled':
      return `${who} was canceled.`
    default:
      return result ? `${who}: ${result}` : `${who} finished.`
  }
}

/**
 * The label names the work in the text, with the record's title as fallback, and the text is also
 * spoken unless the report brings its own line. Version 2 of an operation started at 100 gets an
 * id ending in "#2@100".
 */
export function outcomeOf(record: OperationRecord, report: OperationReport): OperationOutcome {
  const label = shortText(report.label)
  const text = defaultLine(label || record.title, record)
  return {
    // Versions start again when an unfinished operation is reported after a restart, while its outcomes remain.
    id: `${record.id}#${record.version}@${record.startedAt}`,
    operationId: record.id,
    kind: record.kind,
    status: record.status,
    title: record.title,
    text,
    spoken: longText(report.spoken) || text,
    voice: oneOf(OUTCOME_VOICES, report.voice) ?? 'speak',
    at: record.updatedAt,
    state: report.delivered === true ? 'delivered' : 'pending',
    ...presentFields({
      account: record.account,
      label,
      check: report.check === true,
      projectKey: record.projectKey,
      why: longText(report.why).replace(/\s*—\s*/g, ', '),
      actionTag: oneOf(ACTION_TAGS, report.actionTag),
      askId: shortText(report.askId),
    }),
  }
}
