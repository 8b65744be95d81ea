/*
 * Shows a web search as a panel with the query, a status line and the first few sources.
 * `WebSearch` only draws what it is given, including how many results to reveal;
 * `BackgroundSearch` feeds it the last search of a task with everything revealed. Results whose
 * address is not a web address are dropped before that, so they count neither in the rows nor in
 * the number found.
 */
import { Search } from 'lucide-react'
import type { BackgroundTask } from '../../../../../shared/tasks/task.ts'
import { siteHost } from '../../../../../shared/util/site-host.ts'
import { countOf } from '../../../../../shared/util/words.ts'
import { classNames } from '../../../../shared/class-names.ts'
import text from '../../../controls/text.module.css'
import kit from '../../../visuals/visuals.module.css'
import styles from './sections.module.css'

const SHOWN_RESULTS = 3

interface WebSearchResult {
  title: string
  domain: string
}

interface WebSearchProps {
  query: string
  results: readonly WebSearchResult[]
  visibleResults: number
  searching: boolean
  /** A new value draws the results afresh. */
  cycle: number
  /** Replaces the line that tells how far the search is. */
  statusText?: string
}

/**
 * `cycle` is part of each row's key, so a new value makes React build the rows again instead of
 * updating them.
 */
export function WebSearch({ query, results, visibleResults, searching, cycle, statusText }: WebSearchProps) {
  // A negative count is raised to 0, because `slice` would take it from the end: with -1 it would
  // return all results but the last.
  const visible = results.slice(0, Math.max(0, visibleResults))
  // Counts the revealed results beyond the three rows, not all that were found: with 5 revealed of
  // 8 it is 2, while the status line says 8. At 0 or below, the line is left out.
  const more = visible.length - SHOWN_RESULTS
  return (
    <div className={classNames(kit.panel, styles.search)}>
      <p className={kit.line} title={query}>
        <Search size={13} aria-hidden="true" />
        <span className={text.oneLine}>{query}</span>
      </p>
      <p role="status" className={text.note}>
        {statusText ?? (searching ? 'Searching…' : `${countOf(results.length, 'source')} found`)}
      </p>
      {visible.slice(0, SHOWN_RESULTS).map(({ title, domain }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two results may have the same title and site
        <p key={`${cycle} ${index} ${domain}`} className={kit.line}>
          <i aria-hidden="true">{domain.charAt(0).toUpperCase()}</i>
          <span className={classNames(kit.grow, text.oneLine)} title={title}>
            {title}
          </span>
          <small className={text.oneLine} title={domain}>
            {domain}
          </small>
        </p>
      ))}
      {more > 0 && <p className={text.note}>{more} more</p>}
    </div>
  )
}

function statusTextOf(task: BackgroundTask, status: string): string | undefined {
  // A canceled search is worded after the task: paused along with it, or stopped. Undefined leaves
  // the words to `WebSearch`, which tells a running search from a finished one.
  if (status === 'canceled') return task.status === 'paused' ? 'Search paused' : 'Search stopped'
  return status === 'failed' ? 'Search could not finish' : undefined
}

/** The latest web search of the task. */
export function BackgroundSearch({ task }: { task: BackgroundTask }) {
  // Searches are taken to be in order of time, with the newest last. A missing and an empty list
  // both give undefined here.
  const search = task.searches?.at(-1)
  if (!search) return null
  // `URL.parse` returns null for an address it can't read, where the constructor would throw and
  // take the whole card down. Such a result fails the test just as a `mailto:` address does.
  const results = search.results.flatMap(({ title, url }) =>
    /^https?:$/.test(URL.parse(url)?.protocol ?? '') ? { title, domain: siteHost(url) } : [],
  )
  return (
    <WebSearch
      query={search.query}
      results={results}
      visibleResults={results.length}
      searching={search.status === 'searching'}
      statusText={statusTextOf(task, search.status)}
      cycle={0}
    />
  )
}
