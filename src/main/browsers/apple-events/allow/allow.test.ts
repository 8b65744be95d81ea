import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { PageJsState, PageScriptQuestion } from '../../../../shared/ipc/browser-page.ts'
import type { OsaRunResult } from '../osascript.ts'
import { createJsAllowOffer } from './offer/offer.ts'
import { createPageJsSwitch } from './switch.ts'

const CHROME = { app: 'Google Chrome', family: 'chromium' } as const
const DENIED: OsaRunResult = { ok: false, error: 'automation-denied', detail: '(-1743)' }

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

it.each<[string, (string | OsaRunResult)[], PageJsState]>([
  ['is on already', ['on'], 'on'],
  ['is greyed out', ['disabled'], 'no-window'],
  ['has no menu', ['missing'], 'needs-develop-menu'],
  ['may not be controlled', ['off', DENIED], 'denied'],
  ['takes the click', ['off', '1', 'on'], 'on'],
  ['is clicked by the user in the opened menu', ['off', '1', 'off', 'shown', 'off', 'on'], 'on'],
  ['is never clicked', ['off', '1', 'off', 'shown', ...Array(40).fill('off')], 'off'],
])('ends with the right state when the item %s', async (_, replies, state) => {
  const runBrowserScript = async (): Promise<OsaRunResult> => {
    const reply = replies.shift()!
    return typeof reply === 'string' ? { ok: true, out: `${reply}\n` } : reply
  }
  expect(await createPageJsSwitch(runBrowserScript, async () => {}).enablePageJs(CHROME)).toBe(state)
  expect(replies).toEqual([])
})

function setUp(...states: PageJsState[]) {
  const asked: PageScriptQuestion[] = []
  const pageJs = {
    enablePageJs: vi.fn(async () => states.shift()!),
    readState: vi.fn(async (): Promise<PageJsState> => 'off'),
  }
  const runBrowserScript = vi.fn(async (_script: string) => ({ ok: true as const, out: '5\t6\n' }))
  const offer = createJsAllowOffer({
    runBrowserScript,
    pageJs,
    ask: (question) => asked.push(question),
    savedOn: async () => true,
  })
  return { asked, pageJs, runBrowserScript, ...offer }
}

it.each([
  ['Yes, please!', true],
  ['jarn, no thanks', false],
  ['maybe', false],
  [undefined, false],
])('offers once, and after the reply %j ends with %s', async (reply, isOn) => {
  const { asked, pageJs, settle, offerBrowserJsAllow } = setUp('on')
  const offers = [offerBrowserJsAllow(CHROME), offerBrowserJsAllow(CHROME)]
  if (reply) settle(asked[0]!.id, reply)
  await vi.runAllTimersAsync()
  expect(await Promise.all([...offers, offerBrowserJsAllow(CHROME)])).toEqual([isOn, isOn, false])
  expect(asked).toHaveLength(1)
  expect(pageJs.enablePageJs).toHaveBeenCalledTimes(Number(isOn))
})

it('closes the window that it opened for the menu, then gives the manual steps and watches for the mark', async () => {
  const { asked, pageJs, runBrowserScript, settle, offerBrowserJsAllow } = setUp('no-window', 'off')
  const offer = offerBrowserJsAllow(CHROME)
  settle(asked[0]!.id, 'turn it on')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(runBrowserScript.mock.lastCall![0]).toContain('close window id 5')
  expect(asked[1]!.question).toContain('In Chrome, open the View menu')
  pageJs.readState.mockResolvedValue('on')
  await vi.advanceTimersByTimeAsync(2000)
  expect(await offer).toBe(true)
  expect(settle(asked[1]!.id, 'done')).toBe(false)
})
