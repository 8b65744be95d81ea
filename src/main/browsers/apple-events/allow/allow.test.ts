/*
 * Tests the switch that turns page scripts on, and the offer that asks the user first. The switch
 * runs against a queue of script replies, used up in the order of its calls. The offer runs
 * against a fake switch and fake timers. Its question is posed synchronously, so a test can answer
 * asked[0] right after making the offer.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { PageJsState, PageScriptQuestion } from '../../../../shared/ipc/browser-page.ts'
import type { OsaRunResult } from '../osascript.ts'
import { createJsAllowOffer } from './offer/offer.ts'
import { createPageJsSwitch } from './switch.ts'

const CHROME = { app: 'Google Chrome', family: 'chromium' } as const
const SAFARI = { app: 'Safari', family: 'safari' } as const
/**
 * Needs both fields: a reply to the menu script is judged by its detail, but the reply to the
 * window count by its error.
 */
const DENIED: OsaRunResult = { ok: false, error: 'automation-denied', detail: '(-1743)' }
const OFF: OsaRunResult = { ok: false, error: 'js-off', detail: '(8)' }
const PAGE = '5\t1\t1'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

// Replies follow the calls: reading the menu item, a page script if the item is missing, the
// window count that brings up the permission prompt, the click or a second page script, opening
// the menu, then the polls. The last row needs 30,000 / 750 = 40 polls.
it.each<[string, (string | OsaRunResult)[], PageJsState]>([
  ['is on already', ['on'], 'on'],
  ['is greyed out', ['disabled'], 'no-window'],
  ['is closed', ['not-running'], 'not-running'],
  ['is in no menu, and page scripts run', ['missing', PAGE], 'on'],
  ['is in no menu, and page scripts are refused', ['missing', OFF, '1', OFF], 'needs-develop-menu'],
  ['is in no menu, and the browser may not be controlled', ['missing', DENIED, DENIED], 'denied'],
  ['may not be controlled', ['off', DENIED], 'denied'],
  ['takes the click', ['off', '1', 'on'], 'on'],
  ['is clicked by the user in the opened menu', ['off', '1', 'off', 'shown', 'off', 'on'], 'on'],
  ['is never clicked', ['off', '1', 'off', 'shown', ...Array(40).fill('off')], 'off'],
])('ends with the right state when the item %s', async (_, replies, state) => {
  const runBrowserScript = async (): Promise<OsaRunResult> => {
    const reply = replies.shift()!
    return typeof reply === 'string' ? { ok: true, out: `${reply}\n` } : reply
  }
  const isAutomationDecided = async () => true
  // Sleeping ends at once, so the polls need no advance of the fake clock.
  const pageJs = createPageJsSwitch({ runBrowserScript, isAutomationDecided, sleep: async () => {} })
  expect(await pageJs.enablePageJs(CHROME)).toBe(state)
  // A leftover reply means that the switch stopped too early. One call too many would get
  // undefined and throw.
  expect(replies).toEqual([])
})

it('runs no page script to read the setting while the system would ask the user about it', async () => {
  const runBrowserScript = vi.fn(async (): Promise<OsaRunResult> => ({ ok: true, out: 'missing\n' }))
  const pageJs = createPageJsSwitch({ runBrowserScript, isAutomationDecided: async () => false })
  expect(await pageJs.readState(SAFARI)).toBe('needs-develop-menu')
  expect(runBrowserScript).toHaveBeenCalledOnce()
})

/**
 * Each call of enablePageJs takes the next of the states, while readState says "off" until a test
 * changes it.
 */
function setUp(...states: PageJsState[]) {
  const asked: PageScriptQuestion[] = []
  const pageJs = {
    enablePageJs: vi.fn(async () => states.shift()!),
    readState: vi.fn(async (): Promise<PageJsState> => 'off'),
  }
  // Read as window 5 and tab 6 when the offer opens a window.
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
  // The second call comes while the first is in flight, so it shares that promise and poses no
  // question.
  const offers = [offerBrowserJsAllow(CHROME), offerBrowserJsAllow(CHROME)]
  if (reply) settle(asked[0]!.id, reply)
  // With no reply, the question lapses after 45,000 + 2000 ms and counts as a no.
  await vi.runAllTimersAsync()
  // An offer made after the first has ended gives false, even where the setting was turned on.
  expect(await Promise.all([...offers, offerBrowserJsAllow(CHROME)])).toEqual([isOn, isOn, false])
  expect(asked).toHaveLength(1)
  expect(pageJs.enablePageJs).toHaveBeenCalledTimes(Number(isOn))
})

it('closes the window that it opened for the menu, then gives the manual steps and watches for the mark', async () => {
  const { asked, pageJs, runBrowserScript, settle, offerBrowserJsAllow } = setUp('no-window', 'off')
  const offer = offerBrowserJsAllow(CHROME)
  settle(asked[0]!.id, 'turn it on')
  await vi.advanceTimersByTimeAsync(10_000)
  // The close comes before the manual steps are posed, so it is the last script run.
  expect(runBrowserScript.mock.lastCall![0]).toContain('close window id 5')
  expect(asked[1]!.question).toContain('In Chrome, open the View menu')
  pageJs.readState.mockResolvedValue('on')
  // The setting is read every 1500 ms, so 2000 ms take in at least one more read.
  await vi.advanceTimersByTimeAsync(2000)
  expect(await offer).toBe(true)
  // The watcher has already closed this question, so a late reply finds nothing to settle.
  expect(settle(asked[1]!.id, 'done')).toBe(false)
})

it('names the settings of a Safari whose menus lack the item, and goes on once the user has turned it on', async () => {
  const { asked, pageJs, settle, offerBrowserJsAllow } = setUp('needs-develop-menu')
  const offer = offerBrowserJsAllow(SAFARI)
  settle(asked[0]!.id, 'turn it on')
  // The first read, after 1500 ms, still finds the setting off. The second falls at 3000 ms,
  // within the next advance.
  await vi.advanceTimersByTimeAsync(2000)
  expect(asked[1]!.question).toContain("In Safari's settings")
  pageJs.readState.mockResolvedValue('on')
  await vi.advanceTimersByTimeAsync(2000)
  expect(await offer).toBe(true)
})
