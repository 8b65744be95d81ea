import { cutCharsSafe, trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { timeIn } from './checks.ts'

const READ_MAX = 50
const KEPT_MAX = 20
const SUMMARY_MAX = 220
/** The patterns below take long on a text of many unclosed tags. */
const BODY_MAX = 10_000
const SCORE = /confidence score\s*[:-]?\s*\**\s*(\d)\s*\/\s*5\**/i

export interface PrReview {
  author: string
  /** "APPROVED", "CHANGES_REQUESTED" or "COMMENTED" */
  state: string
  summary: string
  at: number
}

/** The start of a review without its Markdown. A score of a review bot comes first. */
export function plainSummary(body: string): string {
  const score = SCORE.exec(body)?.[1]
  const plain = body
    .replace(/<!--[\s\S]*?-->|```[\s\S]*?```|<details[\s\S]*?<\/details>|!\[[^\]]*\]\([^)]*\)/gi, ' ')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/<[^<>]*>|^ {0,3}#{1,6} +/gm, ' ')
  const text = oneLine((score ? plain.replace(SCORE, ' ') : plain).replace(/[*_`>|]+/g, ' '))
  return cutCharsSafe(`${score ? `Confidence ${score}/5. ` : ''}${text}`, SUMMARY_MAX).trim()
}

/** What reviewers and commenters have said of a pull request, the newest first. */
export function parseReviews(reviews: unknown, comments: unknown): PrReview[] {
  const read = ({ author, body, state }: JsonObject, at: unknown): PrReview[] => {
    const login = trimmedText(asObject(author)?.login)
    const summary = plainSummary(trimmedText(body, BODY_MAX))
    const verdict = trimmedText(state).toUpperCase() || 'COMMENTED'
    return login && (summary || verdict !== 'COMMENTED')
      ? [{ author: login, state: verdict, summary, at: timeIn(at) }]
      : []
  }
  return [
    ...objectsOf(reviews)
      .slice(-READ_MAX)
      .flatMap((review) => read(review, review.submittedAt)),
    ...objectsOf(comments)
      .slice(-READ_MAX)
      .flatMap((comment) => read({ ...comment, state: '' }, comment.createdAt)),
  ]
    .sort((a, b) => b.at - a.at)
    .slice(0, KEPT_MAX)
}
