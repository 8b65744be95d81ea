/*
 * Imitates an issue tracker whose issues and comments live in arrays made anew by each
 * `createTracker` call. The tools read and change these arrays directly, and `issues` is also
 * returned, so a caller sees what was saved. The tools are built by a function because the
 * endpoint asks for them again for each request, which lets a changed `state.saveDescription`
 * reach a client that is already connected.
 */
import type { FailureState, ServiceTool } from './mcp-endpoint.ts'
import { createMcpService, type McpServiceOptions } from './mcp-service.ts'

const PAGE_SIZE = 100
const DAY_MS = 86_400_000

export interface TrackerIssue {
  id: string
  title: string
  team?: string
  status: 'open' | 'done'
  createdAt: string
  dueAt?: string
  closedAt?: string
}

type IssueChange = Partial<Pick<TrackerIssue, 'id' | 'title' | 'team' | 'status' | 'dueAt'>>

export interface TrackerOptions extends McpServiceOptions {
  issueCount?: number
}

const text = { type: 'string' }
/**
 * The endpoint offers only tools with `readOnlyHint` on the read-only path, so `save_issue`, which
 * lacks these annotations, is hidden there.
 */
const reads = { readOnlyHint: true, destructiveHint: false }
const agoMs = (ms: number) => new Date(Date.now() - ms).toISOString()

/** An issue tracker. Two of its tools take inputs that a model server refuses as they stand. */
export function createTracker({ issueCount = 3, ...options }: TrackerOptions) {
  // `T-1` is one day old, `T-2` two days and so on, so the lowest number is the newest at first.
  const issues = Array.from(
    { length: issueCount },
    (_, index): TrackerIssue => ({
      id: `T-${index + 1}`,
      title: `Issue ${index + 1}`,
      status: 'open',
      createdAt: agoMs((index + 1) * DAY_MS),
    }),
  )
  // At most the first five issues get a comment, sent 12, 36, 60, 84 and 108 hours ago.
  const comments = issues.slice(0, 5).map(({ id }, index) => ({
    issue: id,
    from: 'Mara Lind',
    text: `The ${index + 1}. comment`,
    sentAt: agoMs(index * DAY_MS + DAY_MS / 2),
  }))
  const state: FailureState & { saveDescription: string } = {
    /** What a server says of `save_issue` can change after the user has connected it. */
    saveDescription: 'Creates an issue, or changes one.',
    next: 'answer',
  }

  // The cursor is the position of the next issue, as text. With 250 issues and no limit, the pages
  // start at 0, 100 and 200, and the last one carries no cursor. A limit above 100 counts as 100.
  function listIssues({ cursor, limit = PAGE_SIZE }: { cursor?: string; limit?: number }) {
    const from = Number(cursor ?? 0)
    const next = from + Math.min(limit, PAGE_SIZE)
    const hasMore = next < issues.length
    // Sorts a copy, so `issues` keeps its own order. ISO times in UTC sort correctly as text.
    const newestFirst = issues.toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))
    return {
      issues: newestFirst.slice(from, next),
      hasNextPage: hasMore,
      ...(hasMore && { cursor: String(next) }),
    }
  }

  function saveIssue({ id, ...change }: IssueChange) {
    const known = issues.find((issue) => issue.id === id)
    // An id that matches nothing is an error. Only a call without an id creates an issue.
    if (id && !known) return { error: 'not found' }
    const issue: TrackerIssue = known ?? {
      id: `T-${issues.length + 1}`,
      title: '',
      status: 'open',
      createdAt: agoMs(0),
    }
    Object.assign(issue, change)
    // Saving a closed issue again keeps its first closing time, while opening it again removes
    // that time.
    if (issue.status === 'done') issue.closedAt ??= agoMs(0)
    else delete issue.closedAt
    if (!known) issues.push(issue)
    return issue
  }

  const tools = (): ServiceTool[] => [
    {
      name: 'list_issues',
      description: 'Lists issues, newest first.',
      inputSchema: {
        type: 'object',
        properties: { cursor: text, limit: { type: 'number', maximum: PAGE_SIZE } },
      },
      annotations: reads,
      run: listIssues,
    },
    {
      name: 'get_issue',
      description: 'Returns one issue.',
      inputSchema: { type: 'object', properties: { id: text }, required: ['id'] },
      annotations: reads,
      run: ({ id }) => issues.find((issue) => issue.id === id) ?? { error: 'not found' },
    },
    {
      name: 'find_issue',
      description: 'Finds an issue by its id or by words of its title.',
      inputSchema: {
        type: 'object',
        anyOf: [
          { properties: { id: text }, required: ['id'] },
          { properties: { title: text }, required: ['title'] },
        ],
      },
      annotations: reads,
      // Either field is enough for a match. The check for an empty title matters, because
      // `includes('')` would match every issue.
      run: ({ id, title }) =>
        issues.filter((issue) => issue.id === id || (title && issue.title.includes(String(title)))),
    },
    {
      name: 'list_comments',
      description: 'Lists the comments that were sent within a time.',
      inputSchema: {
        type: 'object',
        properties: {
          'DateSent<': { ...text, description: 'Only comments sent before this date.' },
          'DateSent>': { ...text, description: 'Only comments sent after this date.' },
        },
      },
      annotations: reads,
      // Dates are compared as text, and both bounds are exclusive. The defaults leave a side open:
      // an empty string sorts before every date here, and "9" after them.
      run: ({ 'DateSent<': before = '9', 'DateSent>': after = '' }) =>
        comments.filter(({ sentAt }) => sentAt < String(before) && sentAt > String(after)),
    },
    {
      name: 'save_issue',
      description: state.saveDescription,
      inputSchema: {
        type: 'object',
        properties: { id: text, title: text, team: text, status: { enum: ['open', 'done'] }, dueAt: text },
      },
      run: saveIssue,
    },
  ]
  return { ...createMcpService(options, state, tools), issues }
}
