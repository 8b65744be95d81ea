/*
 * Turns the browser's history into a text block that the block cache holds for half an hour. A
 * build asks for the browser first, then its rows, then its visits, and gives up with null when
 * there is nothing to read or the block is no longer wanted.
 */
import type { BrowserHistory } from '../../../world/history/browser-history.ts'
import { createBlockCache } from '../block-cache.ts'
import { buildHabits } from './model.ts'
import { renderHabits } from './render.ts'

const HABITS_TTL_MS = 30 * 60_000

interface HabitsDeps extends Pick<BrowserHistory, 'rows' | 'visits'> {
  on(): boolean
  /** The user's browser; empty when it is unknown. */
  browser(): Promise<string>
  selfEmail(): Promise<string | undefined>
}

export const createHabitsCache = (deps: HabitsDeps) =>
  createBlockCache({
    ttlMs: HABITS_TTL_MS,
    on: deps.on,
    async build(isWanted) {
      const browser = (await deps.browser()).trim()
      const rows = browser && isWanted() ? await deps.rows(browser) : null
      if (!rows || !isWanted()) return null
      // A failed read of the visits costs no more than the notes on when a site is used, while a
      // failed read of the rows fails the build.
      const visits = (await deps.visits(browser).catch(() => null)) ?? []
      const text = renderHabits(await buildHabits(rows, visits, Date.now(), await deps.selfEmail()))
      const sizes = `${rows.length} pages, ${visits.length} visits, ${Buffer.byteLength(text)} bytes`
      console.log(`[jarn-habits] built from ${browser}: ${sizes}`)
      return text
    },
  })
