/*
 * Plays demo cues from start to finish on a fake desktop, a fake Safari and a fake clock. `setUp`
 * scripts what the desktop reports at successive reads and records what the cues do to it: keys,
 * clipboard text, island updates and tool runs. A test starts a cue with `play`, which moves the
 * clock past the waits of the beat, and then compares the records. Since the reads are used up in
 * order, the number of reads a beat makes is part of what the tables below test.
 */
import { posix } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeBrowser } from '../../browsers/workers/fake-browser.testing.ts'
import { fakeDesktop } from '../../surfaces/desktop.testing.ts'
import { createDemoCues } from './demo-cues.ts'
import { REPLIT_PROMPT } from './site-beat.ts'
import { createSiteTabs } from './site-tabs.ts'

const SCRIPT = '/usr/bin/osascript'

// The function that the hook returns is run by Vitest after each test, so no fake clock leaks into
// the next one.
beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  return () => vi.useRealTimers()
})

interface Given {
  /** The front app at each read; the last one stays. */
  front?: string[]
  /** The title of the front window at each read; the last one stays. */
  titles?: string[]
  scriptedTerminal?: boolean
  /** The text of the new terminal window at each read; the last one stays. */
  terminalTexts?: string[]
  /** The pages that the user has open in Safari. */
  pages?: string[]
}

/**
 * The trailing slash matters in `run`, which recognises an address of the site by this prefix, and
 * in the expected pages.
 */
const SITE = 'https://code.example/'

function setUp(given: Given = {}) {
  const { front = ['Notes'], titles = [''], scriptedTerminal = true, terminalTexts = [''] } = given
  const { platform } = fakeDesktop()
  const safari = createFakeBrowser({ app: 'Safari', family: 'safari' })
  const userWindow = safari.addWindow(...(given.pages ?? []))
  // Uses up the list until one entry is left: `['News', 'Replit']` gives News once and Replit from
  // then on. The list itself is changed, so a row of a table can serve only one test.
  const next = (list: string[]) => (list.length > 1 ? list.shift()! : list[0]!)
  const typed: string[] = []
  const transcripts: string[] = []
  const answers: unknown[] = []
  const copied: string[] = []
  const ran: string[] = []
  const os = {
    name: 'darwin' as const,
    path: posix,
    homeFolder: '/Users/ada',
    applicationFor: () => 'Safari',
    openAddress: async () => {},
    async run(tool: string, args: readonly string[]) {
      // Title reads and other scripts go through the same tool, so the text of the script tells
      // them apart.
      const isTitle = args.some((arg) => arg.includes('System Events'))
      // Arguments of several lines are left out, which keeps each recorded run on one line.
      if (!isTitle) ran.push([tool, ...args.filter((arg) => !arg.includes('\n'))].join(' '))
      if (args.includes('return recent')) return { code: 0, stdout: next(terminalTexts), stderr: '' }
      // Stands in for the browser opening a page. A call that only activates the app ends in its
      // name and adds no tab.
      if (args.at(-1)?.startsWith(SITE)) safari.addTab(userWindow, args.at(-1))
      // Only scripts other than the title read fail when `scriptedTerminal` is false, so a failing
      // terminal script does not disturb the title.
      const code = tool === SCRIPT && !isTitle && !scriptedTerminal ? 1 : 0
      return { code, stdout: isTitle ? next(titles) : '', stderr: '' }
    },
    spawn: vi.fn(),
  }
  // The angle brackets tell a key combination from typed text in the shared `typed` list.
  const press = async (keys: string) => {
    typed.push(`<${keys}>`)
    return { ok: true }
  }
  const cues = createDemoCues({
    desktop: {
      os,
      clipboard: { writeText: async (text) => void copied.push(text) },
      getFrontmostAppInfo: async () => ({ name: next(front) }),
      frontWindowRect: async () => null,
      pressKeyCombo: press,
      pressKeyComboOpen: press,
      async typeText(text, { beforeInput }) {
        // Keeps the contract of `typeText`: a refusal becomes the reply and no text is recorded.
        const refusal = await beforeInput()
        if (!refusal) typed.push(text)
        return refusal ?? { ok: true }
      },
    },
    environment: {},
    site: SITE,
    siteTabs: createSiteTabs(safari.runBrowserScript, SITE),
    screen: platform.screen,
    // Without a character window the beats skip moving Jarn, and the lesson is not sent.
    getCharacterWindow: () => null,
    parkVideo() {},
    showIsland: vi.fn(),
    // Updates that clear the ask carry an empty transcript and are dropped here, so the lists hold
    // only what was shown.
    updateIsland({ transcript, answerTitle }) {
      if (transcript) transcripts.push(transcript)
      if (answerTitle) answers.push(answerTitle)
    },
  })
  const play = async (cue: string) => {
    // The cue returns at once and the beat runs while the clock moves. The site beat waits at most
    // 6 s for a browser and 4 s for each of two page loads here, well within the 60 s.
    cues.runFounderDemoCue(cue)
    await vi.advanceTimersByTimeAsync(60_000)
  }
  return { cues, play, typed, transcripts, answers, copied, ran, safari, userWindow }
}

test('plays each cue once for each video, and one at a time', async () => {
  const { cues, play, transcripts } = setUp()
  // `intro` is no cue, and `Terminal` is none either because case counts. ` terminal ` is trimmed
  // and runs, so `rls` arrives while a beat is running and is skipped.
  cues.runFounderDemoCue('intro')
  cues.runFounderDemoCue('Terminal')
  cues.runFounderDemoCue(' terminal ')
  cues.runFounderDemoCue('rls')
  await vi.advanceTimersByTimeAsync(60_000)
  const asked = ['Open', 'Open a', 'Open a terminal', 'Open a terminal for', 'Open a terminal for me']
  expect(transcripts).toEqual(asked)
  // Neither cue plays again: `rls` was marked as used although it was skipped.
  await play('terminal')
  await play('rls')
  expect(transcripts).toEqual(asked)
  cues.resetFounderDemo()
  await play('terminal')
  expect(transcripts).toEqual([...asked, ...asked])
})

const ECHO = "echo 'Hello from Jarn'"

test.each<[string, Given, string[]]>([
  ['by a script when no terminal is in front', {}, []],
  ['in a new tab', { front: ['Terminal'] }, ['<cmd+t>', ECHO, '<Return>']],
  ['nowhere when another app comes forward', { front: ['Terminal', 'Chat'] }, ['<cmd+t>']],
  [
    'without Return when another app comes forward',
    { front: ['Terminal', 'Terminal', 'Chat'] },
    ['<cmd+t>', ECHO],
  ],
  [
    'in a new window when the script fails',
    { front: ['Notes', 'Terminal'], scriptedTerminal: false },
    ['<cmd+n>', ECHO, '<Return>'],
  ],
  ['nowhere when Terminal does not come forward', { scriptedTerminal: false }, []],
])('the command runs %s', async (_where, given, keys) => {
  const { play, typed } = setUp(given)
  await play('terminal')
  expect(typed).toEqual(keys)
})

// The beat reads the title after the page has loaded and again right before the first key.
// `['Replit', 'News']` therefore passes the first check and is refused at the second, while
// `['News', 'Replit']` fails once, opens the site again and then passes.
test.each<[string, Given, { typed?: string[]; copied?: string[]; answers?: string[] }]>([
  ['on the site', { front: ['Safari'], titles: ['Replit – New'] }, { typed: [REPLIT_PROMPT] }],
  ['after a second try', { front: ['Safari'], titles: ['News', 'Replit'] }, { typed: [REPLIT_PROMPT] }],
  ['nowhere on another page', { front: ['Safari'], titles: ['News'] }, {}],
  ['nowhere without a browser', { front: ['Notes'] }, {}],
  ['nowhere when the page changes', { front: ['Safari'], titles: ['Replit', 'News'] }, {}],
  [
    'later when the site wants a sign-in',
    { front: ['Safari'], titles: ['Log in - Replit'] },
    { copied: [REPLIT_PROMPT], answers: ['Sign in to Replit first'] },
  ],
])('the prompt is typed %s', async (_where, given, { typed = [], copied = [], answers = [] }) => {
  const played = setUp(given)
  await played.play('replit')
  expect([played.typed, played.copied, played.answers]).toEqual([typed, copied, answers])
})

// One text means that the window looks the same at every read; a second text stands for a command
// that the user has entered since.
test.each<[string, string[], boolean]>([
  ['closes its terminal window', ['$ echo hello'], true],
  ['leaves a terminal window open that the user has used', ['$ echo hello', '$ echo hello\n$ ls'], false],
])('after the video it %s', async (_what, terminalTexts, isClosed) => {
  const { cues, play, ran } = setUp({ terminalTexts })
  await play('terminal')
  await cues.closeOpened()
  expect(ran.some((line) => line.includes('close w saving no'))).toBe(isClosed)
})

const NEWS = 'https://news.example/'
const PROJECT = `${SITE}project`

// The third entry is where the user moves the opened tab before the video ends, and the last is
// what must remain in the single window.
test.each<[string, Given, string | undefined, string[]]>([
  ['closes the page that it opened', { pages: [NEWS] }, undefined, [NEWS]],
  ['leaves a page open in which the user went on', { pages: [NEWS] }, PROJECT, [NEWS, PROJECT]],
  [
    'leaves all pages open when the user had one of the site',
    { pages: [PROJECT] },
    undefined,
    [PROJECT, `${SITE}new`],
  ],
  [
    'leaves a page open on which it asked the user to sign in',
    { titles: ['Log in - Replit'] },
    undefined,
    [`${SITE}new`],
  ],
])('after the video it %s', async (_what, given, movedTo, pages) => {
  // `given` is spread last, so the titles of the sign-in row replace the default.
  const { cues, play, safari, userWindow } = setUp({ front: ['Safari'], titles: ['Replit'], ...given })
  await play('replit')
  // The move falls between the listing at the end of the beat and the closing, so the tab's
  // address no longer matches the listed one.
  if (movedTo) safari.tabsOf(userWindow).at(-1)!.page = movedTo
  await cues.closeOpened()
  expect(safari.pages()).toEqual([pages])
})
