/*
 * Checks the text that describes which AI tools a user has, built from apps, browser visits and
 * remembered statements, and the cache that serves it. The table covers the wording for each mix
 * of sources, and the last test covers timing and failures.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { createAiEnvCache } from './cache.ts'
import { renderAiEnv } from './render.ts'
import { buildAiEnv } from './tool-use.ts'

/**
 * One fixed time serves as the last visit and as the present, so that no visit has any age.
 */
const NOW = Date.UTC(2026, 0, 1)
const visits = (url: string, count: number) => ({ url, visits: count, last: NOW })

// An installed Grok outranks 20 visits to Claude, and "notclaude.ai" must not pass for "claude.ai"
// through its ending.
it.each([
  [['Cursor'], [], 'script): Cursor, their only fitting tool: use it'],
  [['Cursor'], [], 'none found: app builders, AI chats'],
  [[], [visits('https://chatgpt.com/codexes', 9)], 'none found: coding agents'],
  [
    [],
    [visits('https://www.claude.ai/x', 30), visits('https://grok.com', 10)],
    'Claude is their clear favorite (of Claude, Grok)',
  ],
  [['Grok'], [visits('https://claude.ai', 20)], 'proceed with their primary tool (Grok)'],
  [[], [visits('https://notclaude.ai', 20)], 'AI chat work: nothing fits'],
  [[], [], 'script): nothing fits. Write a single page with `files` and open it'],
])('with the apps %j and the visits %j it says "%s"', (apps, history, line) => {
  expect(renderAiEnv(buildAiEnv(apps, [], history), [], NOW)).toContain(line)
})

// The limit of 10 characters is shorter than the quoted sentence itself, which must still come out
// whole.
it("keeps the user's words when the block is over its limit", () => {
  expect(renderAiEnv(buildAiEnv(['Zed'], [], []), ['I use Zed'], NOW, 10)).toBe('the user said: "I use Zed"')
})

it('never waits, survives failing sources, and keeps the latest read of the preferences', async () => {
  let rows = [{ text: 'I build sites in Lovable' }, { text: 'I code at night' }]
  const fail = () => Promise.reject(new Error('failed'))
  const cache = createAiEnvCache({
    apps: fail,
    history: fail,
    hasCli: async (name) => name === 'claude',
    memory: async () => rows,
  })
  expect(cache.get()).toBeNull()
  await cache.readPrefs()
  // `readPrefs` does not promise the other sources, so their pending promises get a turn to settle
  // first.
  await nextTurn()
  expect(cache.get()).toMatch(/^coding agents: Claude Code \(cli\).*said: "I build sites in Lovable"$/s)
  // This read is still pending when the rows are emptied and the second begins; the text must
  // follow the second.
  const earlier = cache.readPrefs()
  rows = []
  await Promise.all([cache.readPrefs(), earlier])
  expect(cache.get()).toContain('nothing yet')
})
