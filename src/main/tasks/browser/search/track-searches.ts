/*
 * Wraps a browser tool so that the searches made with it show up in `task.searches`, while its
 * output and errors reach the caller unchanged. Opening a search page adds a record before the
 * browser starts; the tool's JSON output is then parsed to settle that record, or to find or add
 * one for a search reached in another way. Records are changed in place, so whoever edits them
 * must call `changed` afterwards.
 */
import { randomUUID } from 'node:crypto'
import type { BackgroundTask, TaskSearch } from '../../../../shared/tasks/task.ts'
import { asObject, type JsonObject, parseJson } from '../../../../shared/util/json.ts'
import type { WorkerTool } from '../../contract/worker-tool.ts'
import { SEARCHES_MAX } from '../../manager/track-search.ts'
import { NO_LINKS, UNREADABLE } from './read-results.ts'
import { backgroundSearchPage, normalizeSearchResults, type SearchPage } from './search-pages.ts'

/**
 * Counted in characters of the output string. Longer output is not parsed, so a search opened by
 * that call ends as not reached.
 */
const OUTPUT_MAX = 80_000

interface Tracking {
  task: BackgroundTask
  changed(): void
}

interface Observation {
  page: SearchPage
  pageId: string
  reading?: JsonObject
}

/**
 * Changes the record itself, so the entry in `task.searches` shows the end at once. `more` is
 * merged last and wins over the time set here.
 */
const end = (search: TaskSearch, more: Pick<TaskSearch, 'status'> & Partial<TaskSearch>) =>
  Object.assign(search, { completedAt: new Date().toISOString() }, more)

const isSame = (search: TaskSearch, { query, engine }: SearchPage): boolean =>
  search.query === query && search.engine === engine

/** What a result of the tool says of a search. */
function observed(output: unknown): Observation | undefined {
  if (typeof output !== 'string' || output.length > OUTPUT_MAX) return undefined
  const { url, pageId, webSearch } = asObject(parseJson(output)) ?? {}
  const page = backgroundSearchPage(url)
  return page && typeof pageId === 'string'
    ? { page, pageId, reading: asObject(webSearch) ?? undefined }
    : undefined
}

/**
 * Without a reading the status stays as it is: an opened search remains 'searching' until a later
 * output for the same page brings its results.
 */
function noteReading(search: TaskSearch, { page, reading }: Observation): void {
  if (!reading) return
  if (reading.inspected !== true) {
    end(search, { status: 'failed', error: UNREADABLE })
    return
  }
  const results = normalizeSearchResults(reading.results, page)
  search.results = results
  search.resultsTruncated = reading.resultsTruncated === true
  // An earlier reading of the same page may have failed, and `end` does not clear the old error
  // when the search completes.
  delete search.error
  end(search, results.length > 0 ? { status: 'completed' } : { status: 'failed', error: NO_LINKS })
}

/** Shows on the task's record which searches its worker makes in the browser, and what they find. */
export function trackBackgroundSearchTool(browser: WorkerTool, { task, changed }: Tracking): WorkerTool {
  function begin(page: SearchPage, pageId: string | undefined): TaskSearch {
    const search: TaskSearch = {
      id: randomUUID(),
      query: page.query,
      engine: page.engine,
      sourceUrl: page.sourceUrl,
      status: 'searching',
      startedAt: new Date().toISOString(),
      ...(pageId && { pageId }),
      results: [],
    }
    // Drops the oldest records beyond the limit. A dropped record can still be settled, but no
    // longer shows.
    task.searches = [...(task.searches ?? []), search].slice(-SEARCHES_MAX)
    return search
  }

  /** The record of the search that the page already shows. */
  const known = ({ page, pageId }: Observation): TaskSearch | undefined =>
    task.searches?.findLast(
      (search) => search.pageId === pageId && isSame(search, page) && search.status !== 'canceled',
    )

  // If 'tides' was opened but the page shows 'tide tables', the first record fails and the reading
  // goes to a record for the second.
  function settle(opened: TaskSearch | undefined, found: Observation | undefined): void {
    if (!found) {
      if (opened)
        end(opened, { status: 'failed', error: 'The browser did not reach the requested search page.' })
      return
    }
    const isReached = opened && isSame(opened, found.page)
    if (opened && !isReached)
      end(opened, { status: 'failed', error: 'The browser reached a different search query.' })
    // `known` passes over canceled records, so seeing such a search again starts a new one.
    const search = isReached ? opened : (known(found) ?? begin(found.page, found.pageId))
    search.pageId = found.pageId
    search.sourceUrl = found.page.sourceUrl
    noteReading(search, found)
  }

  return {
    ...browser,
    async run(input, call) {
      const page = input.action === 'open' ? backgroundSearchPage(input.url) : undefined
      const pageId = typeof input.pageId === 'string' ? input.pageId : undefined
      const opened = page && begin(page, pageId)
      // Announced before the browser runs, so that the search shows as 'searching' meanwhile.
      if (opened) changed()
      try {
        const output = await browser.run(input, call)
        // Output that arrives after an abort is not recorded; the throw leads to the canceled
        // branch below.
        call.signal.throwIfAborted()
        const found = observed(output)
        if (opened || found) {
          settle(opened, found)
          changed()
        }
        return output
      } catch (error) {
        // A record that was settled in the meantime, for example by a pause, keeps its outcome.
        if (opened?.status === 'searching') {
          end(
            opened,
            call.signal.aborted
              ? { status: 'canceled', error: 'Search canceled.' }
              : { status: 'failed', error: 'The search page could not be opened or read.' },
          )
          changed()
        }
        throw error
      }
    },
  }
}
