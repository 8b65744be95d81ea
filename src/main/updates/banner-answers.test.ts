/*
 * Presses the banner's buttons through the real preload client and a message link, and checks what
 * reaches the faked updater, window and ledger. The fakes append what they were asked to do to one
 * list, so the tests can compare the actions and their order.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { createJarnUpdate } from '../../preload/jarn-update.ts'
import type { UpdaterState } from '../../shared/ipc/updates.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { track } from '../telemetry/analytics/track.ts'
import { registerBannerAnswers } from './banner-answers.ts'
import type { InstallBlocker } from './install-gate.ts'
import { createUpdateStatus } from './status.ts'

// Vitest hoists this above the imports, so banner-answers.ts gets the fake as well.
vi.mock('../telemetry/analytics/track.ts', () => ({ track: vi.fn() }))
// The fake is shared by all tests in this file, so its calls are cleared between them.
afterEach(() => void vi.clearAllMocks())

/**
 * Starts from version 1.4.0 plus the given state. The blocker is what stands in the way of an
 * install after a click; null lets it go ahead.
 */
function showBanner(state: Partial<UpdaterState>, blocker: InstallBlocker | null = null) {
  const { messages, connectPage } = createMessageLink()
  const status = createUpdateStatus(() => {})
  status.setState({ version: '1.4.0', ...state })
  const done: string[] = []
  const note = (what: string) => () => void done.push(what)
  const saveLedger = vi.fn()
  registerBannerAnswers({
    messages,
    status,
    ledger: { saveLedger },
    updater: {
      installNow: (why) => {
        done.push(`install (${why})`)
        return { ok: true }
      },
      tryAgain: async () => void done.push('download again'),
    },
    // Answers background unless the call says that the user clicked, so the install cases fail if
    // accept leaves that out.
    installBlocker: async (how) => (how?.click ? blocker : 'background'),
    hideBanner: note('hide'),
    openDownloadPage: async () => void done.push('open the download page'),
  })
  // The page connects as update, the one caller that the handlers accept.
  const page = createJarnUpdate(createIpcClient(connectPage('update').endpoint))
  return { page, status, done, saveLedger }
}

test.each<[Partial<UpdaterState>, string[]]>([
  [{ phase: 'downloaded' }, ['install (banner)']],
  [{ phase: 'error', failure: 'install' }, ['install (banner)']],
  [{ phase: 'error', failure: 'apply' }, ['download again']],
  [{ phase: 'available', manual: true }, ['open the download page', 'hide']],
  // The second press arrives after the first has started the download.
  [{ phase: 'downloading' }, []],
])('the main button of %j does %j', async (state, expected) => {
  const { page, done } = showBanner(state)
  await page.accept()
  expect(done).toEqual(expected)
})

// The state starts as a failed install, so this also shows that accept returns it to downloaded
// before it asks for a blocker.
test('queues an accepted update until the running task ends', async () => {
  const { page, status, done } = showBanner({ phase: 'error', failure: 'install' }, 'task')
  await page.accept()
  expect(done).toEqual([])
  expect(status.state).toMatchObject({ phase: 'downloaded', installQueued: true })
  expect(track).toHaveBeenCalledWith('update_install_deferred', { blocker: 'task', to_version: '1.4.0' })
})

// The flag holds for this run, and the version in the ledger is what carries the choice over to
// the next.
test('does not show a dismissed banner again, also in the next run', async () => {
  const { page, status, done, saveLedger } = showBanner({ phase: 'downloaded' })
  status.requestBanner()
  await page.dismiss()
  expect([status.dismissed, status.bannerPending, done]).toEqual([true, false, ['hide']])
  expect(saveLedger).toHaveBeenCalledWith({ dismissedVersion: '1.4.0' })
})
