/*
 * Checks how an ask becomes a selected terminal tab, from the project name found in the text,
 * through scoring and picking a row, to the line returned once focus succeeds. The picking steps
 * run on plain rows, while the last test injects fake tab reading and focusing, so no real
 * terminal is touched.
 */
import { expect, it, vi } from 'vitest'
import type { TermTabRow } from '../../desktop/terminals/tabs/tab-row.ts'
import { pickAgentTab, tabMatchScore } from './pick-tab.ts'
import { projectInAsk } from './project-in-ask.ts'
import { createSelectAgentTab } from './select-tab.ts'

const tab = (cwd: string, fields: Partial<TermTabRow> = {}): TermTabRow => ({
  app: 'Terminal',
  pid: 1,
  window: 0,
  tab: 0,
  selected: false,
  agent: null,
  cwd,
  title: `${cwd} — -zsh`,
  ...fields,
})

// An empty name means that the ask names no project: "the other session" has the right shape but
// yields ''.
it.each([
  ['tell the shop session to run the tests', 'shop'],
  ['type hello into the session for web-app, please', 'web-app'],
  ['in the terminal of shop, type ls', 'shop'],
  ['tell the other session to stop', ''],
  ['open the terminal', ''],
  ["type yes in my büro app's terminal", 'büro app'],
  ['tell Claude Code in blog to go on', 'blog'],
])('finds the project in %j', (ask, name) => {
  expect(projectInAsk(ask)).toBe(name)
})

// The optional fourth value marks a known project, which matches more strictly: "shop" scores 2
// against shop-app when unknown, but 0 against shop-admin when known. A known project still scores
// 2 from a folder deeper inside it.
it.each([
  ['/code/shop', 'shop', 3],
  ['/code/shop-app', 'shop', 2],
  ['/code/x', 'shop', 0],
  ['/code/ab', 'ab', 0],
  ['/code/shop', 'shop-admin', 0, true],
  ['/code/shop-admin', 'shop', 0, true],
  ['/code/shop/packages/web', 'shop', 2, true],
])('scores a tab in %s for %s', (cwd, name, score, isKnown = false) => {
  expect(tabMatchScore(tab(cwd), name, isKnown)).toBe(score)
})

it('prefers the agent that the user names, then any agent, and asks about a project without a tab', () => {
  const rows = [
    tab('/a/shop'),
    tab('/a/shop', { agent: 'codex', tab: 1 }),
    tab('/a/shop', { agent: 'claude-code', tab: 2 }),
  ]
  // Gives the tab number for a pick and the whole result otherwise, so one helper serves both
  // kinds of expectation.
  const picked = (ask: string, some = rows) => {
    const pick = pickAgentTab(ask, some, ['Blog'])
    return pick.kind === 'picked' ? pick.row.tab : pick
  }
  expect(picked('tell Codex in shop to stop')).toBe(1)
  // The slice drops the Claude tab, so the Codex tab 1 must win over tab 0, which runs no agent.
  expect(picked('tell Claude in shop to stop', rows.slice(0, 2))).toBe(1)
  expect(picked('tell the blog session to stop')).toMatchObject({
    question: "I couldn't find a terminal tab for blog. Which one is it: shop?",
  })
  // Unlike blog, wiki is not in the project list, so there is no question to ask.
  expect(picked('tell the wiki session to stop')).toMatchObject({ kind: 'none' })
})

it('names the selected tab to the hands, and none that could not be selected', async () => {
  const row = tab('/a/shop', { agent: 'codex' })
  const focusTab = vi.fn(async () => ({ ok: true }))
  const select = createSelectAgentTab({ termTabs: async () => [row], focusTab, projectNames: () => [] })
  expect(await select('tell the shop session to stop')).toEqual({
    line: expect.stringMatching(
      /^THE SESSION THEY MEANT: .* tab working in "shop" \(running Codex\) for "shop"/,
    ),
  })
  // A refused focus must give null, or the hands would type into whichever tab is in front.
  focusTab.mockResolvedValue({ ok: false })
  expect(await select('tell the shop session to stop')).toBeNull()
})
