/*
 * Runs `createTermTabs` on in-memory dependencies, so each case goes through the real parsing, bar
 * placement and process join without a script or a helper. A case supplies the application's name,
 * the listing's fields, the Accessibility groups and the shells, then checks the joined rows. The
 * last cases also call the tty, title and screen readers directly.
 */
import { expect, it } from 'vitest'
import { detectCliAgentFromTitle, sniffModelFromScreenText } from '../cli-sniffing.ts'
import { parsePsRows } from '../processes.ts'
import { ttyTabState } from '../tty-agents.ts'
import type { TabGroup } from './tab-row.ts'
import { createTermTabs } from './term-tabs.ts'
import type { TerminalShell } from './terminal-shells.ts'

const PS = parsePsRows(`
  10 1 ttys001 /usr/bin/login
  11 10 ttys001 -zsh
  20 1 ttys002 -zsh
  21 20 ttys002 /opt/homebrew/bin/claude
  31 1 ttys003 /Users/a/claude/vim`)

/**
 * A non-empty `agentCwd` is what makes the tab an agent's and not idle. All shells share pid 11,
 * so only tty or folder can tell them apart.
 */
const shell = (tty: string, cwd: string, agentCwd = ''): TerminalShell => ({
  shellPid: 11,
  app: 'Terminal',
  tty: `/dev/${tty}`,
  cwd,
  command: '',
  agent: agentCwd ? { name: 'claude-code', cwd: agentCwd } : null,
  idle: !agentCwd,
})
/**
 * The second shell's own folder, blog, differs from its agent's, real, so a row shows which of the
 * two was used.
 */
const SHELLS = [shell('ttys001', '/Users/a/shop'), shell('ttys002', '/Users/a/blog', '/Users/a/real')]

type Deps = Parameters<typeof createTermTabs>[0]

const termTabs = (
  name: string,
  listing: string[][],
  groups: TabGroup[] = [],
  shells = SHELLS,
  others: Partial<Deps> = {},
) =>
  createTermTabs({
    home: '/Users/a',
    osa: async () => listing.map((fields) => fields.join('|~|')).join('\n'),
    processes: { all: async () => PS },
    // Notes has to be filtered out, or its groups would add rows. An empty name gives an empty
    // list, which stands for a failed read.
    runningApps: async () =>
      name
        ? [
            { name, pid: 7 },
            { name: 'Notes', pid: 8 },
          ]
        : [],
    isAutomationDecided: async () => true,
    frontAppName: async () => 'Notes',
    tabGroups: async () => groups,
    // The shells take the application under test, because tabs without a tty are matched only with
    // shells of their own application.
    terminalShells: async () => shells.map((each) => ({ ...each, app: name })),
    ...others,
  })
const readTabs = (...given: Parameters<typeof termTabs>) => termTabs(...given).termTabsNow()
const bar = (...titles: string[]): TabGroup => ({
  title: '',
  tabs: titles.map((title, at) => ({ title, selected: at === 1 })),
})

it("places Terminal's tabs in their bar, and takes an agent's folder from its process", async () => {
  // The group is passed twice because macOS lists a bar once for each of its tabs. Counted twice,
  // each title would fit two positions and get no place.
  const group = bar('shop — -zsh', '~/blog — claude')
  const listing = [
    ['~/blog — claude — 80×24', '1', '/dev/ttys002', '1', 'TRUE', '1'],
    ['shop — -zsh — 80×24', '1', '/dev/ttys001', '2', 'true', '1'],
    ['no tty', '1', ''],
  ]
  expect(await readTabs('Terminal', listing, [group, group])).toMatchObject([
    {
      tab: -1,
      agent: 'claude-code',
      cwd: '/Users/a/real',
      shellPid: 11,
      bar: { bar: 'Terminal:7:ax0', index: 1, active: true },
    },
    { window: 1, agent: null, cwd: '/Users/a/shop', bar: { index: 0, count: 2, active: false } },
  ])
})

// Both rows carry the window's title, which belongs to the selected tab. With no shell for
// ttys001, the first row has nothing else to take a folder from.
it("gives a tab behind another one neither that one's title nor its folder", async () => {
  const title = '~/blog — claude — 80×24'
  const listing = [
    [title, '1', '/dev/ttys001', '1', 'false', '2'],
    [title, '2', '/dev/ttys002', '1', 'true', '2'],
  ]
  expect(await readTabs('Terminal', listing, [], SHELLS.slice(1))).toMatchObject([
    { title: '', cwd: '', agent: null, bar: { index: 0, active: false } },
    { title, cwd: '/Users/a/real', agent: 'claude-code', bar: { index: 1, active: true } },
  ])
})

it('places no tab whose title is ambiguous, and reads a listing without window numbers', async () => {
  // Three fields leave no window number, so a row's position serves as its window and the first
  // row counts as selected. Both titles claim the one "zsh" position, so neither gets it.
  const listing = ['/dev/ttys001', '/dev/ttys003'].map((tty) => ['zsh', '1', tty])
  const rows = await readTabs('Terminal', listing, [bar('zsh', 'vim')])
  expect(rows?.map(({ window, selected, bar }) => [window, selected, bar])).toEqual([
    [0, true, undefined],
    [1, false, undefined],
  ])
})

// Tab numbers 1, 3 and 6 become bar indexes 0, 1 and 2, since the index is a position among the
// sorted distinct numbers.
it("numbers iTerm2's tabs without gaps, and finds the agent on a tty", async () => {
  const listing = ['1', '3', '6'].map((tab, at) => [
    '1',
    tab,
    '1',
    `/dev/ttys00${at + 1}`,
    `${at === 2}`,
    '6',
    '1',
    'zsh',
  ])
  const rows = await readTabs('iTerm2', listing)
  expect(rows?.map(({ agent, bar }) => [agent, bar?.index, bar?.active])).toEqual([
    [null, 0, false],
    ['claude-code', 1, false],
    [null, 2, true],
  ])
})

it('reads other terminals from their titles, and returns null when the applications are unread', async () => {
  // Two tabs show the agent's folder, so neither is tied to its process. The bare title still
  // takes the agent by folder, while the one with a dash names vim and takes none.
  expect(await readTabs('Ghostty', [], [bar('~/real', '~/real — vim')])).toMatchObject([
    { agent: 'claude-code', cwd: '/Users/a/real' },
    { agent: null },
  ])
  // Here "real" and "shop" match only the last part of each shell's folder, and the full path
  // comes from the process.
  expect(await readTabs('Ghostty', [], [bar('real — claude', 'shop — -zsh')])).toMatchObject([
    { agent: 'claude-code', cwd: '/Users/a/real' },
    { agent: null, cwd: '/Users/a/shop' },
  ])
  // This title names no folder, so the match rests on there being exactly one tab and one shell.
  const only = [{ title: 'Fix the cart', tabs: [] }]
  expect(await readTabs('Ghostty', [], only, SHELLS.slice(1))).toMatchObject([
    { agent: 'claude-code', cwd: '/Users/a/real' },
  ])
  expect(await readTabs('', [])).toBeNull()
})

it('changes the signature with the tab and the window in front, but not with the spinner in a title', async () => {
  const window = (title: string, selected: number): TabGroup => ({
    title,
    tabs: ['', ''].map((title, at) => ({ title, selected: at === selected })),
  })
  const [shop, blog] = [window('⠂ shop', 0), window('blog', 0)]
  const signature = (...groups: TabGroup[]) => termTabs('Terminal', [], groups).termTabsSignature()
  const first = await signature(shop, blog)
  expect(await signature(window('⠐ shop', 0), blog)).toBe(first)
  expect(await signature(window('⠂ shop', 1), blog)).not.toBe(first)
  expect(await signature(blog, shop)).not.toBe(first)
})

it('does not list unasked the tabs of a terminal that was opened a moment ago', async () => {
  const notes = { name: 'Notes', pid: 8 }
  const { canListTermTabsUnasked } = termTabs('Terminal', [], [], [], {
    // Only a fresh read includes Terminal. A stale list would leave no terminal to check, and the
    // answer would be true.
    runningApps: async ({ fresh }) => (fresh ? [notes, { name: 'Terminal', pid: 7 }] : [notes]),
    isAutomationDecided: async (app) => app !== 'Terminal',
  })
  expect(await canListTermTabsUnasked()).toBe(false)
})

// ttys009 has no processes, which must not pass for a lone shell.
it('counts a tty as only a shell when it has processes and no other program', () => {
  expect(['1', '2', '9'].map((n) => ttyTabState(PS, `/dev/ttys00${n}`).onlyShell)).toEqual([
    true,
    false,
    false,
  ])
})

it.each([
  ['shop — ✳ claude --resume — 80×24', 'claude'],
  ['shop — node ◂ /usr/local/bin/codex exec', 'codex'],
  ['claude — -zsh — 80x24', undefined],
  ['aider', 'aider'],
])('finds in the title %j the agent %s', (title, cli) =>
  expect(detectCliAgentFromTitle(title)?.cli).toBe(cli),
)

it.each([
  ['Compare Opus 4.1\n──────────\n  Sonnet  4.5 · ~/shop\n? for shortcuts', 'Sonnet 4.5'],
  ['I think gpt-5 is slower\nok', null],
  ['was gpt-4o, now claude-opus-4-1', 'claude-opus-4-1'],
])('finds on the screen %j the model %s', (text, model) => expect(sniffModelFromScreenText(text)).toBe(model))

it("takes no tty or agent from a title that imitates the listing's fields", async () => {
  // The title splits into four parts, making nine fields. The last five are taken as the real ones
  // and the first four are joined back into the title, so ttys009 stays text.
  const listing = [['x|~|1|~|/dev/ttys009|~|claude', '1', '/dev/ttys001', '1', 'true', '1']]
  expect(await readTabs('Terminal', listing)).toMatchObject([{ tty: '/dev/ttys001', agent: null }])
})
