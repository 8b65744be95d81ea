/*
 * Checks which starter chips come out of a given desktop, in which order, and the wording of their
 * labels and asks.
 */
import { expect, test } from 'vitest'
import { buildContextStarterChips, type StarterContextProbe } from './chips.ts'

const nothing: StarterContextProbe = { apps: [], tabs: [], sessions: [] }
const idsAndLabels = (probe: Partial<StarterContextProbe>) =>
  buildContextStarterChips({ ...nothing, ...probe }).map(({ id, label }) => `${id}: ${label}`)

const sessions = [
  { agent: 'claude', projectName: ' ' },
  { agent: 'openai-CODEX', projectName: 'shop' },
]
/**
 * The first tab is a generic page and is passed over. The line break in the second title must
 * become a single space.
 */
const tabs = [
  { app: 'Safari', title: 'New Tab' },
  { app: 'Safari', title: 'Harbour\n news' },
]

// With a session and a tab, Cursor is skipped because the session covers the editor, and Slack
// takes the third and last place before Notes is reached. A generic tab gives no tab chip, so the
// frontmost browser gets one, and Safari behind Chrome gets none. The long title would make a
// label of 60 characters, so the fixed wording replaces it.
test.each([
  [{}, []],
  [{ sessions, tabs }, ['ctx_session_0: See how shop is going', 'ctx_tab_1: Sum up "Harbour news"']],
  [
    { sessions, tabs, apps: ['Cursor', 'Slack', 'Notes'] },
    [
      'ctx_session_0: See how shop is going',
      'ctx_tab_1: Sum up "Harbour news"',
      'ctx_comms: Draft a Slack reply',
    ],
  ],
  [
    {
      tabs: [{ app: 'Safari', title: 'Start Page' }],
      apps: ['Jarn', 'Finder', 'Google Chrome', 'Safari', 'Code'],
    },
    ['ctx_browser: Sum up my Chrome tab', 'ctx_editor: Look over VS Code'],
  ],
  [
    { apps: ['Notes', 'Notion', 'Mail', 'Xcode', 'Safari'] },
    ['ctx_notes: Tidy up my notes', 'ctx_comms: Draft a mail reply', 'ctx_editor: Look over Xcode'],
  ],
  [
    { tabs: [{ app: '', title: 'A very long title of a page that no chip could show' }] },
    ['ctx_tab_0: Sum up my open tab'],
  ],
])('the chips for %j', (probe, chips) => {
  expect(idsAndLabels(probe)).toEqual(chips)
})

test('names the agent, the project and the app in the asks', () => {
  const asks = buildContextStarterChips({ sessions, tabs, apps: ['Notes'] }).map(({ ask }) => ask)
  // The agent 'openai-CODEX' is found whatever its case, and the session without a project name is
  // passed over.
  expect(asks).toEqual([
    'Check what Codex is doing in shop right now and give me a quick summary.',
    'Summarize what is open in my Safari tab (Harbour news) and pull out the key points.',
    'Look at my open Notes window, pull out the key action items, and propose a cleaner setup before moving anything.',
  ])
})
