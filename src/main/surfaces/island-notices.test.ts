import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AppWindow } from '../../platform/windows.ts'
import {
  announceConsentPrompt,
  announceIfPromptVisible,
  setPromptVisibleProbe,
  showsConsentPrompt,
  watchConsentPrompt,
} from '../permissions/consent-notice.ts'
import { startFakeSystem } from '../permissions/system.testing.ts'
import { IslandNoticeQueue, MAX_QUEUED, postIslandNotice } from './island-notices.ts'

let log: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  log = vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

test('queues notices for the island’s page, also for a reloaded one', () => {
  const sent: unknown[] = []
  let receives = true
  const openWindow = (id: number) =>
    ({
      isDestroyed: () => false,
      page: {
        id,
        isDestroyed: () => false,
        canReceive: () => receives,
        send: (_channel: string, { args }: { args: string[] }) => sent.push(`${id}: ${args[0]}`),
      },
    }) as unknown as AppWindow
  let window: AppWindow | null = null
  const notices = new IslandNoticeQueue(() => window)

  for (const line of [' Saved. ', 'Saved.', '  ']) notices.post(line)
  window = openWindow(1)
  notices.post('Early.')
  expect(notices.take(1)).toEqual(['Saved.', 'Early.'])
  notices.post('Now.')
  notices.post('Now.')
  receives = false
  notices.post('While it loads.')
  receives = true
  window = openWindow(2)
  notices.post('To the next.')
  expect(sent).toEqual(['1: Now.', '1: Now.'])
  expect(notices.take(2)).toEqual(['While it loads.', 'To the next.'])
  expect(notices.take(2)).toEqual([])
})

test('keeps the newest notices when the queue overflows', () => {
  const notices = new IslandNoticeQueue(() => null)
  for (let n = 0; n <= MAX_QUEUED; n++) notices.post(`${n}`)
  expect(notices.take(1)).toHaveLength(MAX_QUEUED)
  notices.post('a')
  expect(notices.take(1)).toEqual(['a'])
})

test('delivers queued notices first, then each new one', async () => {
  postIslandNotice('Jarn is already running.')
  const { pages } = startFakeSystem()
  const heard: string[] = []
  pages.island.onNotice((line) => heard.push(line))
  expect(await pages.island.takeNotices()).toEqual(['Jarn is already running.'])
  postIslandNotice('Welcome back.')
  expect(heard).toEqual(['Welcome back.'])
})

test('announces a system prompt once', async () => {
  const post = vi.fn()
  expect(announceConsentPrompt('your Documents folder', post)).toBe(true)
  expect(announceConsentPrompt(' Your documents folder ', post)).toBe(false)
  expect(announceConsentPrompt('  ', post)).toBe(false)
  expect(post).toHaveBeenCalledOnce()

  expect(await announceIfPromptVisible('your Desktop folder', post)).toBe(false)
  expect(log).toHaveBeenLastCalledWith(
    '[jarn-desktop] permissions: your Desktop folder read is slow but no macOS dialog is up; no notice',
  )
  const windows = [{ owner: 'Finder' }]
  setPromptVisibleProbe(async () => showsConsentPrompt(windows))
  expect(await announceIfPromptVisible('your Desktop folder', post)).toBe(false)
  windows.push({ owner: 'UserNotificationCenter' })
  post.mockImplementation(() => {
    throw new Error('no island')
  })
  expect(await announceIfPromptVisible('your Desktop folder', post)).toBe(true)
  expect(post).toHaveBeenCalledTimes(2)
})

test.each([
  ['answered', async () => 'granted'],
  [
    'never shown',
    async () => {
      throw new Error('no helper')
    },
  ],
])('explains a system prompt until it is %s', async (_end, answer) => {
  const answered = Promise.withResolvers<void>()
  const shown: unknown[] = []
  const reply = watchConsentPrompt('Reminders', answered.promise.then(answer), (patch) =>
    shown.push(patch.systemPrompt),
  )
  expect(shown).toEqual([expect.stringContaining('may use Reminders')])
  answered.resolve()
  await Promise.allSettled([reply])
  expect(shown.slice(1)).toEqual([''])
})
