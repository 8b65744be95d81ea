/*
 * Connects the store of official steps to the app: at start it opens the store, answers requests
 * for a builder's steps and begins a chain of timed refreshes. Each refresh sets the timer for the
 * next one when it has ended, whether it succeeded or failed. Quitting breaks the chain.
 */
import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { officialDocSeeds } from '../../../shared/coding/official-docs.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { readCapped } from '../../../shared/page-text/read-capped.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { guardedFetch } from '../../network/guarded-fetch.ts'
import { openOfficialDocs } from './docs-store.ts'

const FIRST_REFRESH_MS = 60_000
/**
 * This is only how often due times are compared. The store decides whether a page is fetched, so a
 * retry that is due after an hour may start some minutes later.
 */
const DUE_CHECK_INTERVAL_MS = 15 * 60_000
const FETCH_TIMEOUT_MS = 10_000
const PAGE_MAX_BYTES = 2_000_000

interface OfficialDocsDeps {
  platform: Pick<Platform, 'messages' | 'network'>
  lifecycle: Lifecycle
}

/** Keeps the official setup steps of app builders current, for lessons in them. */
export function installOfficialDocs({ platform, lifecycle }: OfficialDocsDeps): void {
  const { messages, network } = platform
  const fetchPublic = guardedFetch(network)
  let timer: NodeJS.Timeout | undefined

  async function fetchPage(url: string): Promise<string> {
    const response = await fetchPublic(url, { signal: AbortSignal.timeout(FETCH_TIMEOUT_MS) })
    if (response.ok) return readCapped(response, PAGE_MAX_BYTES)
    // An unread body could keep its connection occupied.
    await response.body?.cancel()
    // The store takes this rejection as a failed read and waits an hour before the next try.
    throw new Error(`The page answered ${response.status}.`)
  }

  lifecycle.onStart('official setup steps', () => {
    const path = lifecycle.keep('officialDocs')
    const docs = openOfficialDocs({ path, seeds: officialDocSeeds, fetchPage })
    createDomainIpcShim(messages, IPC_DOMAIN.background).handle(
      'jarn:officialDocs:get',
      { callers: TASK_PAGES, args: [z.string().max(100)] },
      (_event, builderId) => docs.get(builderId),
    )
    if (officialDocSeeds.length === 0) return
    // Single timeouts in place of an interval keep two refreshes from overlapping when pages
    // answer slowly.
    const refreshAfter = (delayMs: number) => {
      timer = setTimeout(
        () =>
          void docs
            .refreshDue()
            .catch(() => {})
            .finally(() => timer && refreshAfter(DUE_CHECK_INTERVAL_MS)),
        delayMs,
      ).unref()
    }
    refreshAfter(FIRST_REFRESH_MS)
  })
  lifecycle.onCleanUp('will-quit', 'official setup steps', () => {
    clearTimeout(timer)
    // A refresh may still be running at this point. Its `finally` finds no timer and so doesn't
    // start another round.
    timer = undefined
  })
}
