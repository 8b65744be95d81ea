/*
 * Finds the newest comment or review by the Greptile bot in a sample of pull requests and words
 * what it proves. Comments and reviews are flattened into one list of observations, of which only
 * the latest decides the answer. It is reported as a quota block, a review or a mere comment, and
 * the limits of the sample go along with the answer either way.
 */
import { asObject, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { nodesOf, repositoryIn } from './pull-requests.ts'
import { type Answer, dateLabel, type HistoryProject } from './result.ts'

const BODY_MAX = 900
/**
 * Anchored at both ends, so "greptile-apps[bot]" matches but a longer login that merely contains
 * the name does not.
 */
const BOT = /^greptile(?:-apps?)?(?:\[bot\])?$/i
/**
 * Takes both orders, such as "out of credits" and "quota exceeded", with at most 100 characters in
 * between.
 */
const NO_QUOTA =
  /(?:exhausted|reached|exceeded|out of|no remaining|insufficient).{0,100}(?:credit|quota|limit)|(?:credit|quota|trial).{0,100}(?:exhausted|reached|exceeded|limit)/i
/**
 * The 10 and 30 repeat the limits in GREPTILE_QUERY and must change with them.
 */
const LIMITATIONS = [
  'Checked the 10 most recently updated PRs and their last 30 comments/reviews each.',
  'Review activity does not establish current GitHub App installation, configuration, or organization-wide use.',
]

export const GREPTILE_QUERY = `query($owner: String!, $name: String!) {
  repository(owner: $owner, name: $name) {
    pullRequests(first: 10, orderBy: {field: UPDATED_AT, direction: DESC}) {
      nodes {
        number
        comments(last: 30) { nodes { author { __typename login } body createdAt url } }
        reviews(last: 30) { nodes { author { __typename login } body submittedAt url } }
      }
    }
  }
}`

/** Answers whether the review bot Greptile has looked at the project's pull requests. */
export function summarizeGreptile(data: unknown, { name, repo }: HistoryProject, observedAt: number): Answer {
  // A pull request without its list of comments or reviews makes nodesOf throw, so an incomplete
  // reply doesn't pass for a lack of activity.
  const observations = nodesOf(repositoryIn(data).pullRequests).flatMap(({ number, comments, reviews }) =>
    (['comment', 'review'] as const).flatMap((kind) =>
      nodesOf(kind === 'comment' ? comments : reviews).flatMap(
        ({ author, body, createdAt, submittedAt, url }) => {
          const { __typename, login } = asObject(author) ?? {}
          // A missing date gives NaN, which the condition below drops, so the sort only meets real
          // times.
          const eventAt = Date.parse(String(kind === 'comment' ? createdAt : submittedAt))
          return __typename === 'Bot' && BOT.test(String(login)) && eventAt
            ? { kind, number: Number(number), eventAt, body: textOr(body, ''), url: textOr(url, '') }
            : []
        },
      ),
    ),
  )
  // Sorted across pull requests, since the most recently updated one need not have the bot's
  // latest activity.
  const [latest] = observations.sort((a, b) => b.eventAt - a.eventAt)
  if (!latest)
    return {
      answer: `I checked recent PR activity in ${repo}, but found no Greptile bot comments or reviews in that sample. I cannot conclude that Greptile is uninstalled or disabled.`,
      limitations: LIMITATIONS,
    }
  const { kind, number, eventAt, url } = latest
  // Reads the body before oneLine shortens it, and line by line, so that words from separate lines
  // don't add up to a quota notice.
  const isBlocked = latest.body.split('\n').some((line) => NO_QUOTA.test(line))
  const body = oneLine(latest.body, BODY_MAX)
  const lead = `Greptile's latest observed activity was a ${isBlocked ? 'quota block' : kind} on PR #${number}`
  const doubt = !isBlocked && kind === 'comment' ? '; that alone does not prove a completed review.' : '.'
  const meaning = isBlocked
    ? 'Greptile reported a credit/quota limit, so that observation shows the bot responding but blocked from producing a review.'
    : kind === 'review'
      ? 'Greptile submitted a review.'
      : 'Greptile posted a comment; a comment alone does not prove a review was completed.'
  // The link is included only when it starts with GitHub's address; an empty or different one is
  // left out.
  return {
    answer: `${lead}${doubt} This does not verify its current installation or settings.`,
    evidence: [
      {
        id: `github:greptile:${number}:${eventAt}`,
        kind: 'pull-request',
        project: name,
        label: `Greptile ${isBlocked ? 'quota' : 'activity'} · PR #${number}`,
        detail: `${meaning}\nPosted ${dateLabel(eventAt)}; checked ${dateLabel(observedAt)}.\n${body}`,
        source: 'github',
        observedAt,
        eventAt,
        ...(url.startsWith('https://github.com/') && { url }),
      },
    ],
    limitations: LIMITATIONS,
  }
}
