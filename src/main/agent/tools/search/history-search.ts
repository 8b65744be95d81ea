/*
 * Answers a lookup in the log of earlier asks. The step gives words, a time window or both, and
 * the log's search gets them along with the id of the current ask, to leave that one out. When
 * words match nothing inside the window, a second search drops the window and its hits are listed
 * under a warning. Each hit becomes one block of text, and the ids of its outputs travel beside
 * the text as receipt data.
 */
import { presentFields } from '../../../../shared/util/present.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import type { ActionLogHit } from '../../loop/action-log/hit.ts'
import type { SearchWindow } from '../../loop/action-log/search.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { localIso } from '../../situation/pieces/time.ts'
import { empty, found, free, wordsOf } from './free-tool.ts'
import { recentAsksFromLog } from './recent-asks.ts'

const HITS_MAX = 5
const WINDOW_HITS_MAX = 8
const NO_QUERY =
  'history_search needs words in target, or a time with its year in since or until, such as 2026-01-31T09:00'
const OUTSIDE_WINDOW =
  'nothing in that time window; the matches outside it (check their times against Situation.now):'

/** Finds the background task that an ask started. */
type ResultOf = (askId: string) => { status: string; gist: string; reportPath?: string } | null

/** A date without a time stands for that local day, from its start or to its end. */
function timeOf(value: unknown, timeOfDay: string): number | undefined {
  // A number passes through unchanged, as epoch milliseconds.
  if (typeof value !== 'string') return typeof value === 'number' ? value : undefined
  // "Dec 26" would be read as a day in 2001.
  if (!/\d{4}/.test(value)) return undefined
  // Date.parse reads a bare ISO date as UTC, but a date with a time and no zone as local. So until
  // 2025-03-04 is first extended to 2025-03-04T23:59:59.999. Unreadable text gives NaN, which ||
  // turns into undefined.
  return Date.parse(/^\d{4}-\d\d-\d\d$/.test(value) ? `${value}T${timeOfDay}` : value) || undefined
}

function hitText(hit: ActionLogHit, resultOf?: ResultOf): string {
  const { did = [], links = [], reads = [], outputs, artifact } = hit
  // The task is looked up only when a did line starts with the word delegate.
  const task = did.some((line) => /^delegate\b/.test(line)) && resultOf?.(hit.ask_id)
  return [
    `${[hit.ask_id, localIso(hit.at), hit.status].filter(Boolean).join(' ')}: ${hit.said}`,
    did.length > 0 && `did: ${did.join('; ')}`,
    ...links.map((link) => `link: ${link}`),
    outputs.length > 0 &&
      `outputs: ${outputs.map(({ id, kind, title }) => `${id} ${kind} ${title}`).join('; ')}`,
    ...reads.map((read) => `read: ${read}`),
    task &&
      [`background task ${task.status}`, task.gist, task.reportPath && `report at ${task.reportPath}`]
        .filter(Boolean)
        .join('; '),
    artifact && `${artifact.id}:\n${artifact.text}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/**
 * Finds the user's earlier asks by words, by time, or both, and by words also the work of background tasks and coding
 * agents. Without either, returns how the last asks went.
 */
export function historySearchTool(
  log: Pick<ActionLog, 'search' | 'thread' | 'entries'>,
  resultOf?: ResultOf,
  searchOtherWork = async (_words: string) => '',
): LoopTool {
  return free(async ({ ask_id, step }) => {
    const query = wordsOf(step)
    const window: SearchWindow = presentFields({
      since: timeOf(step.input.since, '00:00:00'),
      until: timeOf(step.input.until, '23:59:59.999'),
    })
    const hasWindow = Object.keys(window).length > 0
    // Input that yields no usable time, such as since: "soon", is an error. Only a step without
    // any input gets the recent asks.
    if (!query && !hasWindow)
      return Object.keys(step.input).length > 0
        ? { ok: false, error: 'no_query', out: NO_QUERY }
        : found(await recentAsksFromLog(log, ask_id))

    // A failing search counts as one without hits.
    const search = (within: SearchWindow) =>
      log.search(query, query ? HITS_MAX : WINDOW_HITS_MAX, within, { excludeAskId: ask_id }).catch(() => [])
    const inside = await search(window)
    const hits = inside.length === 0 && hasWindow && query ? await search({}) : inside
    const other = query ? await searchOtherWork(query).catch(() => '') : ''
    if (hits.length === 0) return other ? found(other) : empty()
    const ids = hits.flatMap(({ outputs, artifact }) =>
      [...outputs, ...(artifact ? [artifact] : [])].map(({ id }) => id),
    )
    // hits is the same array as inside unless the second search ran, so comparing identity is
    // enough to decide on the warning. Other work is left out when the query was the id of an ask.
    const texts = [
      ...(hits === inside ? [] : [OUTSIDE_WINDOW]),
      ...hits.map((hit) => hitText(hit, resultOf)),
      ...(other && hits[0]!.match !== 'id' ? [other] : []),
    ]
    const [out, data] = [texts.join('\n\n'), { outputs: [...new Set(ids)] }]
    // An id match bypasses found, and with it the cut at OUT_MAX, so the ask comes back whole.
    return hits[0]!.match === 'id' ? { ok: true, out, data } : found(out, data)
  })
}
