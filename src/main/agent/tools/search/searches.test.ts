/*
 * Runs the search tools against stubbed sources and checks their receipts. Each case goes through
 * run, which builds a minimal context around one step, so a tool sees just the ask id, the step,
 * two open tabs and a signal. Failing sources are rejecting promises, which shows that a tool
 * answers with an error receipt and does not throw.
 */
import { expect, it, vi } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import type { ActionLogHit } from '../../loop/action-log/hit.ts'
import type { LoopTool, ToolRunContext } from '../../loop/tool-contract.ts'
import { docsFetchTool } from './docs-fetch.ts'
import { historySearchTool } from './history-search.ts'
import { memorySearchTool } from './memory-search.ts'
import { toolsSearchTool } from './tools-search.ts'
import { worldSearchTool } from './world-search.ts'

const situation = {
  tabs: [
    { id: 't2', url: 'example.com/account', active: true },
    { id: 't3', url: 'example.com/inbox' },
  ],
}
/**
 * The cast is needed because only part of the context is filled in. A signal made from an empty
 * list never aborts, and the id "now" is the ask that history searches must exclude.
 */
const run = (tool: LoopTool, step: Partial<LoopStep>) =>
  tool.run({
    ask_id: 'now',
    step: loopStep('look', step),
    situation,
    signal: AbortSignal.any([]),
  } as unknown as ToolRunContext)
const NO_ASKS = { thread: async () => [], entries: async () => [] }
const failing = () => Promise.reject(new Error('unreadable'))

// toMatchObject compares only the fields given here. The two tab cases differ in the advice: t2 is
// active and can be looked at directly, while t3 has to be opened first. The query string on the
// account address does not keep it from matching its tab.
it.each([
  ['example.com/docs', { ok: true, data: { url: 'https://example.com/docs' } }],
  ['docs', { error: 'not_found' }],
  ['file:///etc/passwd', { error: 'not_found' }],
  ['example.com/account?tab=1', { error: 'unreadable', out: expect.stringContaining('run look t2') }],
  ['example.com/inbox', { error: 'unreadable', out: expect.stringContaining('open t3 then look front') }],
  ['example.com/other', { error: 'unreadable', out: expect.stringContaining('Next route: open https://') }],
  [
    'example.com/members',
    { error: 'unreadable', out: expect.stringContaining('refuses programs or wants a sign-in') },
  ],
  ['http://example.com/plain', { ok: true, out: expect.stringContaining('plain text') }],
])('fetches %s', async (target, receipt) => {
  // fetchPage succeeds only for /docs. For the other addresses it rejects, so the result depends
  // on fetchNamedSource, which has text for /plain alone.
  const tool = docsFetchTool({
    fetchPage: async (url) => (url.endsWith('/docs') ? 'text' : failing()),
    async fetchNamedSource(url) {
      if (url.endsWith('/plain')) return { ok: true, text: 'plain text', finalUrl: url }
      return { ok: false, reason: url.endsWith('/members') ? 'needs-sign-in' : 'unreachable' }
    },
  })
  expect(await run(tool, { target })).toMatchObject(receipt)
})

it('fetches the address beside the words to look for, and says when the text was cut', async () => {
  const tool = docsFetchTool({
    // 49,995 characters, enough to force the cut.
    fetchPage: async () => 'word '.repeat(9999),
    fetchNamedSource: failing,
  })
  const { out, data } = await run(tool, { target: 'shipping', input: { url: 'https://example.com/help' } })
  expect(data).toEqual({ url: 'https://example.com/help' })
  expect(out).toMatch(/word\s+\(The page goes on/)
})

it("lists matches outside an empty time window under a warning, with a delegated task's result", async () => {
  const report = { id: 'a1', kind: 'text', title: 'Report' }
  // The artifact has the same id as the output, so the receipt data must list a1 once.
  const hit: ActionLogHit = {
    ask_id: 'old',
    at: 0,
    said: 'Research tides',
    status: 'done',
    match: 'text',
    did: ['delegate tides verified'],
    outputs: [{ ...report, chars: 4 }],
    artifact: { ...report, text: 'High' },
  }
  // Returns nothing while until is set, so the hit can come only from the second search, which has
  // no window.
  const search = vi.fn<ActionLog['search']>(async (_query, _limit, window) => (window?.until ? [] : [hit]))
  const tool = historySearchTool({ ...NO_ASKS, search }, (askId) =>
    askId === 'old' ? { status: 'completed', gist: 'Twice a day' } : null,
  )
  const { out, data } = await run(tool, { target: 'tides', input: { until: '2025-03-04' } })
  // Midnight at the start of 5 March minus 1 ms is the last millisecond of 4 March. Both sides use
  // local time, so the test holds in any time zone.
  expect(search.mock.calls[0]).toEqual([
    'tides',
    5,
    { until: new Date(2025, 2, 5).getTime() - 1 },
    { excludeAskId: 'now' },
  ])
  expect(out).toMatch(
    /^nothing in that time window.*\n\nold \S+ done: Research tides\ndid: .*\noutputs: a1 text Report\nbackground task completed; Twice a day\na1:\nHigh$/,
  )
  expect(data).toEqual({ outputs: ['a1'] })
})

it('returns the whole text of the ask whose id is given', async () => {
  // 25,000 characters, more than twice OUT_MAX, so the text would be cut if the id match went
  // through found.
  const said = 'word '.repeat(5000)
  const search = async () => [{ ask_id: 'old', at: 0, said, match: 'id', outputs: [] } satisfies ActionLogHit]
  expect((await run(historySearchTool({ ...NO_ASKS, search }), { target: 'old' })).out).toContain(said)
})

// Neither "soon" nor "Dec 26" contains a four-digit year, so the window stays empty. As input was
// given, the result is no_query and not the list of recent asks. The world search without a match
// is still ok, with a count of 0.
it.each([
  [
    'history without words or a readable time',
    historySearchTool({ ...NO_ASKS, search: failing }),
    { input: { since: 'soon', until: 'Dec 26' } },
    { error: 'no_query' },
  ],
  ['memory that is off', memorySearchTool(async () => null), { target: 'a' }, { error: 'unreadable' }],
  ['memory', memorySearchTool(async (text) => [{ id: 'm1', text }]), { text: ' tea ' }, { out: 'm1: tea' }],
  ['tools without words', toolsSearchTool(failing), {}, { error: 'no_query' }],
  ['a world that fails', worldSearchTool(failing), { text: 'a' }, { error: 'unreadable' }],
  [
    'a world without a match',
    worldSearchTool(async () => []),
    { input: { query: 'a' } },
    { ok: true, data: { n: 0 } },
  ],
])('searches %s', async (_, tool, step, receipt) => expect(await run(tool, step)).toMatchObject(receipt))
