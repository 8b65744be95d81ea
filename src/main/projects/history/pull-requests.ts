/*
 * Turns GitHub's reply to one GraphQL query into a sentence about open, last opened and last
 * merged pull requests, with evidence for each. The reply is checked on the way in: repositoryIn
 * and nodesOf throw when a part is missing, and pullRequestOf drops entries without a usable
 * number. The query reads only a sample of the merges, so summarizePullRequests also works out
 * whether the latest one in it is proven to be the latest of all, and words the answer
 * accordingly.
 */
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { type Answer, type EvidenceItem, githubUrl, type HistoryProject } from './result.ts'

const TITLE_MAX = 80
const LISTED_MAX = 3
/**
 * The query fetches five open pull requests, so raising this alone shows no more.
 */
const SHOWN_MAX = 5
/**
 * Shared by the three lists of the query, so that pullRequestOf can read an entry of any of them.
 */
const FIELDS = 'number title createdAt updatedAt mergedAt'

/**
 * Merges come in order of their last update, not of their merge. The proof in
 * summarizePullRequests relies on this descending order.
 */
export const PULL_REQUEST_QUERY = `query($owner: String!, $name: String!) {
  repository(owner: $owner, name: $name) {
    pullRequests(first: 1, orderBy: {field: CREATED_AT, direction: DESC}) { nodes { ${FIELDS} } }
    recentMerged: pullRequests(first: 100, states: MERGED, orderBy: {field: UPDATED_AT, direction: DESC}) {
      nodes { ${FIELDS} } pageInfo { hasNextPage }
    }
    openPullRequests: pullRequests(first: 5, states: OPEN, orderBy: {field: UPDATED_AT, direction: DESC}) {
      nodes { ${FIELDS} } totalCount
    }
  }
}`

interface PullRequest {
  number: number
  title: string
  createdAt: number
  updatedAt: number
  /** 0 when it has not been merged. */
  mergedAt: number
}

/**
 * Milliseconds, or 0 for a missing or unreadable date: null becomes "null", which parses to NaN.
 */
const timeOf = (value: unknown): number => Date.parse(String(value)) || 0

/**
 * A list of one or none, so that flatMap leaves out entries without an integer number.
 */
const pullRequestOf = ({ number, title, createdAt, updatedAt, mergedAt }: JsonObject): PullRequest[] =>
  Number.isSafeInteger(number)
    ? [
        {
          number: number as number,
          title: trimmedText(title, TITLE_MAX),
          createdAt: timeOf(createdAt),
          updatedAt: timeOf(updatedAt),
          mergedAt: timeOf(mergedAt),
        },
      ]
    : []

export function repositoryIn(data: unknown): JsonObject {
  const repository = asObject(asObject(data)?.repository)
  if (!repository) throw new Error('Incomplete GitHub response')
  return repository
}

/**
 * An empty list is a valid answer, "none", but a missing one throws, so that a broken reply is
 * never reported as "no open pull requests".
 */
export function nodesOf(list: unknown): JsonObject[] {
  const nodes = asObject(list)?.nodes
  if (!Array.isArray(nodes)) throw new Error('Incomplete GitHub response')
  return objectsOf(nodes)
}

/**
 * `total` may exceed the length of `open`, since only the first few are fetched. With a total of
 * 4, three are listed, followed by ", and more". The space at the end separates this from the next
 * sentence.
 */
function openLead(open: readonly PullRequest[], total: number, repo: string): string {
  if (total === 0) return `There are no open pull requests in ${repo}. `
  const count = total === 1 ? 'is 1 open pull request' : `are ${total} open pull requests`
  const listed = open.slice(0, LISTED_MAX).map(({ number, title }) => `#${number} ${title}`)
  return `There ${count} in ${repo}: ${listed.join('; ')}${total > LISTED_MAX ? ', and more' : ''}. `
}

/** Answers which pull requests are open, and which were opened and merged last. */
export function summarizePullRequests(data: unknown, project: HistoryProject, observedAt: number): Answer {
  const repository = repositoryIn(data)
  const { repo = '' } = project
  const [opened] = nodesOf(repository.pullRequests).flatMap(pullRequestOf)
  const sample = nodesOf(repository.recentMerged).flatMap(pullRequestOf)
  // Sorted again by merge time, because an old merge with a new comment comes first in the sample.
  const [merged] = sample.filter(({ mergedAt }) => mergedAt > 0).sort((a, b) => b.mergedAt - a.mergedAt)
  // Anything but an explicit false counts as more pages, so a missing pageInfo leads to doubt
  // rather than to a false claim.
  const hasMore = asObject(asObject(repository.recentMerged)?.pageInfo)?.hasNextPage !== false
  // Unknown dates are left out, since a 0 would pass as the oldest update and make the sample look
  // complete. Without any dates the minimum is Infinity, which proves nothing.
  const oldestUpdate = Math.min(...sample.map(({ updatedAt }) => updatedAt).filter((at) => at > 0))
  // Any other pull request was updated before the sample's, so it can't have been merged later.
  const isComplete = !hasMore || (!!merged && oldestUpdate <= merged.mergedAt)
  const open = nodesOf(repository.openPullRequests).flatMap(pullRequestOf)
  const total = asObject(repository.openPullRequests)?.totalCount
  const openCount = Number.isSafeInteger(total) ? (total as number) : open.length

  const openedLead = opened ? `#${opened.number} was opened most recently` : 'No pull requests were found'
  const mergedLead = merged
    ? `#${merged.number} ${isComplete ? 'was merged most recently' : 'is the latest merge in the checked sample'}`
    : 'no merged pull request was found in the checked records'
  const doubt = isComplete ? '' : ' I cannot establish the latest merge across the whole repository.'

  // The label is part of the id because one pull request can be both the last opened and the last
  // merged.
  const item = ({ number, title }: PullRequest, label: string, eventAt: number): EvidenceItem => ({
    id: `github:pr:${number}:${label}`,
    kind: 'pull-request',
    project: project.name,
    label: `${label} · #${number} ${title}`,
    source: 'github',
    observedAt,
    eventAt,
    url: githubUrl(repo, `/pull/${number}`),
  })
  const shown = open.slice(0, SHOWN_MAX)
  // The last opened one gets an item of its own only when it isn't already among the open ones
  // shown.
  const isShown = shown.some(({ number }) => number === opened?.number)
  return {
    answer: `${openLead(open, openCount, repo)}${openedLead}; ${mergedLead}.${doubt}`,
    evidence: [
      ...shown.map((each) => item(each, 'Open', each.updatedAt || each.createdAt)),
      ...(opened && !isShown ? [item(opened, 'Last opened', opened.createdAt)] : []),
      ...(merged
        ? [item(merged, isComplete ? 'Last merged' : 'Latest merge in sample', merged.mergedAt)]
        : []),
    ],
    limitations: isComplete
      ? []
      : [
          'Read at most 100 merged PRs ordered by update time; newer activity prevented proving the latest merge globally.',
        ],
  }
}
