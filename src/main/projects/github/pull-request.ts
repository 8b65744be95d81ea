/*
 * Turns the JSON that GitHub's tool prints about pull requests into records with shortened texts
 * and plain numbers. The list and the single view share one row reader, so both judge a row's
 * number by the same check: a refused row drops out of a list and makes a view null. The view then
 * adds its state, counts and reviews to that summary.
 */
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, numberOr, parseJson } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { type PrCheck, parseChecks, timeIn } from './checks.ts'
import { isSafePrNumber } from './gh-commands.ts'
import { type PrReview, parseReviews } from './reviews.ts'

export interface PrSummary {
  number: number
  title: string
  author: string
  isDraft: boolean
  branch: string
  updatedAt: number
  /** "APPROVED", "CHANGES_REQUESTED", "REVIEW_REQUIRED", or empty. */
  reviewDecision: string
  /** "MERGEABLE", "CONFLICTING" or "UNKNOWN" */
  mergeable: string
  checks: PrCheck[]
}

export interface PrView extends PrSummary {
  /** "OPEN", "CLOSED" or "MERGED" */
  state: string
  /** "CLEAN", "BLOCKED", "BEHIND" and others of GitHub. */
  mergeStateStatus: string
  base: string
  additions: number
  deletions: number
  changedFiles: number
  reviews: PrReview[]
}

/**
 * The number alone decides whether a row is accepted. A draft flag must be exactly true, so a
 * missing one reads as false.
 */
function summaryOf(row: JsonObject): PrSummary | null {
  const { number, title, author, isDraft, headRefName, updatedAt, reviewDecision, mergeable } = row
  if (!isSafePrNumber(number)) return null
  return {
    number,
    title: trimmedText(title, 200),
    author: trimmedText(asObject(author)?.login, 60),
    isDraft: isDraft === true,
    branch: trimmedText(headRefName, 200),
    updatedAt: timeIn(updatedAt),
    reviewDecision: trimmedText(reviewDecision, 40),
    mergeable: trimmedText(mergeable, 20),
    checks: parseChecks(row.statusCheckRollup),
  }
}

/** Null when the output is no list. */
export function parsePrList(text: string): PrSummary[] | null {
  // An empty array gives an empty list, while other JSON gives null, so a caller can tell the two
  // apart. flatMap drops the [] of a refused row: three rows with one bad number give two
  // summaries.
  const rows = parseJson(text)
  return Array.isArray(rows) ? objectsOf(rows).flatMap((row) => summaryOf(row) ?? []) : null
}

export function parsePrView(text: string): PrView | null {
  const row = asObject(parseJson(text))
  const summary = row && summaryOf(row)
  if (!summary) return null
  // A negative count becomes 0, and so does the fallback for a value that is no number.
  const count = (value: unknown) => Math.max(0, numberOr(value, 0))
  return {
    ...summary,
    state: trimmedText(row.state, 20).toUpperCase(),
    mergeStateStatus: trimmedText(row.mergeStateStatus, 30).toUpperCase(),
    base: trimmedText(row.baseRefName, 200),
    additions: count(row.additions),
    deletions: count(row.deletions),
    changedFiles: count(row.changedFiles),
    reviews: parseReviews(row.reviews, row.comments),
  }
}
