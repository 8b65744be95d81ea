/*
 * Checks how terminal tabs and coding agents' sessions are joined into rows: the window and
 * neighbours of each tab, what the front tab's text reveals, the length of a question, and when a
 * tab and a session count as the same.
 */
import { expect, it } from 'vitest'
import { Handles } from '../../names/handles.ts'
import { sessionRows } from './session-rows.ts'

it('gives sessions their window, their neighbours and the agent and model that they show', () => {
  const tabs = ['shop — zsh', 'shop — codex', 'blog — vim'].map((title, index) => ({
    app: 'iTerm2',
    pid: 7,
    window: 0,
    tab: index,
    title,
    tty: `/dev/ttys00${index}`,
    selected: index === 1,
    bar: { bar: 'one', index, count: 3, active: index === 1 },
  }))
  // Only w1 has the tabs' process id. w2 bears the exact title of the third tab but belongs to
  // process 8, so it must not be chosen.
  const rows = sessionRows(tabs, [], {
    handles: new Handles(),
    frontApp: 'iTerm2',
    frontText: '› \ngpt-5-codex · 80% left',
    windows: [
      { id: 'w1', pid: 7, title: 'shop — codex — 80×24' },
      { id: 'w2', pid: 8, title: 'blog — vim' },
    ],
    nowMs: 0,
  })
  // Ids follow the order of the tabs, but the front row is sorted first, so s2 leads. Its title
  // finds w1, and the other two take w1 from it because they share its process and window number.
  expect(
    rows.map(({ id, window, left, right, cli, model }) => [id, window, left, right, cli, model]),
  ).toEqual([
    ['s2', 'w1', 's1', 's3', 'codex', 'gpt-5-codex'],
    ['s1', 'w1', undefined, 's2', undefined, undefined],
    ['s3', 'w1', 's2', undefined, undefined, undefined],
  ])
})

it('keeps all options of a question that a session asks', () => {
  // At 225 characters, with the options at the very end, a tighter limit would lose the choices
  // first.
  const asks = `${'Which database should the new tests run against? '.repeat(4)}/ 1 The local one / 2 Staging`
  const session = { agent: 'claude' as const, sessionId: 'a', state: 'awaiting_input' as const, asks }
  const context = { handles: new Handles(), frontApp: '', windows: [], nowMs: 0 }
  expect(sessionRows([], [session], context)[0]!.asks).toBe(asks)
})

// One tab and one session merge into one row. With two of each in the same folder no pair is
// certain, so all four stay separate.
it.each([
  ['one agent in a terminal that tells no tty', 1, 1, 1],
  ['two tabs and two sessions of one folder', 2, 2, 4],
])('lists %s as often as it is certain', (_name, tabCount, sessionCount, listed) => {
  const cwd = '/Users/a/code/shop'
  const tabs = Array.from({ length: tabCount }, (_, tab) => ({
    app: 'Ghostty',
    pid: 7,
    window: 0,
    tab,
    title: 'shop',
    selected: false,
    cwd,
    agent: 'claude-code' as const,
  }))
  // The tabs have no tty, so only agent and folder can join them, and the trailing slash must not
  // prevent that.
  const sessions = Array.from({ length: sessionCount }, (_, index) => ({
    sessionId: `${index}`,
    agent: 'claude-code',
    state: 'working',
    cwd: `${cwd}/`,
    tty: `/dev/ttys00${index}`,
  }))
  const context = { handles: new Handles(), frontApp: '', windows: [], nowMs: 0 }
  expect(sessionRows(tabs, sessions, context)).toHaveLength(listed)
})
