/*
 * Builds samples of the history page with 0, 1 or 200 sessions. `sessions` makes them from a few
 * asks, and `historyOf` puts them in a storage of its own and answers requests for a receipt
 * before the clicks of the sample open rows.
 */
import { testStorage } from '../../../src/renderer/shared/memory/page-memory.testing.ts'
import type { SessionTurn, WorkSession } from '../../../src/renderer/shared/work-sessions/session.ts'
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import { LOOP_IPC } from '../../../src/shared/ipc/loop.ts'
import type { AskReceipt } from '../../../src/shared/loop/controls.ts'
import { openPage } from './open-page.ts'
import type { Sample } from './sample.ts'

const HOUR = 3_600_000
const DAY = 24 * HOUR

type Turn = Partial<SessionTurn>

/**
 * Each inner list is one session, oldest turn first. A turn names only what differs from the
 * defaults in `sessions`.
 */
const ASKS: Turn[][] = [
  [
    {
      prompt: 'Find a table for four near the office on Friday evening',
      outcome: 'Three places have a table at 19:30. Larkspur Kitchen is the closest, 6 minutes on foot.',
      apps: ['Safari', 'Maps', 'Calendar', 'Notes'],
      links: [
        { label: 'Larkspur Kitchen: opening hours and menu', url: 'https://larkspur-kitchen.com/menu' },
        { label: 'tables.example.com', url: 'https://tables.example.com/search?party=4' },
      ],
      actions: [
        { tool: 'look', label: 'Read the calendar', state: 'verified' },
        { tool: 'open', label: 'Opened Larkspur Kitchen', state: 'verified' },
      ],
      memories: [{ text: 'Eats no shellfish' }],
    },
    {
      prompt: 'Book the first one',
      outcome: 'The site asked for a phone number, so nothing is booked yet.',
      ok: false,
      actions: [{ tool: 'computer', label: 'Pressed “Reserve”', state: 'failed' }],
    },
  ],
  [{ prompt: 'Open Notes', outcome: 'Notes is open.', app: 'Notes' }],
  [{ prompt: 'What is 18 % of 240?', outcome: '43.2', route: 'local' }],
  [
    {
      prompt: 'Why does the checkout test fail?',
      outcome: 'The test expects a price in euros.',
      app: 'Terminal',
      urls: ['https://github.com/ada/shop/pull/7'],
    },
  ],
]

function sessions(count: number): WorkSession[] {
  const now = Date.now()
  // The first sixty are a minute apart, and after them nine share each day: 60 to 68 lie one day
  // back, 69 to 77 two days. With 200 sessions the last, 199, gives ceil(140 / 9) = 16 days. The
  // list thus runs from newest to oldest.
  return Array.from({ length: count }, (_, at) => {
    // Sixty of today, and some on each of the days before.
    const updatedAt = at < 60 ? now - at * 60_000 : now - Math.ceil((at - 59) / 9) * DAY
    // The asks repeat in turn, so sessions 0 and 4 have the same texts. The last turn falls on
    // `updatedAt` and each earlier one a minute before it. `turn` is spread last, so that its `ok:
    // false` or `route: 'local'` beats the default.
    const turns = ASKS[at % ASKS.length]!.map((turn, index, all) => ({
      id: `${at}-${index}`,
      at: updatedAt - (all.length - 1 - index) * 60_000,
      ok: true,
      subject: '',
      urls: [],
      app: '',
      route: 'loop',
      askId: `ask-${at}`,
      ...turn,
    }))
    return { id: `s${at}`, updatedAt, turns, turnCount: turns.length, summary: '', urls: [] }
  }) as never
}

/**
 * Belongs to session 0, whose `askId` is `ask-0`, and repeats the prompt of its second turn. The
 * zeros in `steps` come before the step's own values, so the first step keeps its one passed check
 * and the second its one failed check.
 */
export const RECEIPT: AskReceipt = {
  askId: 'ask-0',
  said: 'Book the first one',
  status: 'failed',
  doneBasis: 'none',
  ms: 9000,
  steps: [
    { id: 'a', tool: 'open', target: 'Larkspur Kitchen', state: 'verified', checksPassed: 1 },
    { id: 'b', tool: 'computer', target: 'Reserve', state: 'failed', checksFailed: 1 },
  ].map((step) => ({ effect: 'none', checksPassed: 0, checksFailed: 0, checksUnread: 0, ...step })) as never,
  apps: ['Safari'],
  effectsCount: 0,
  confirmedCount: 0,
  standingEligible: false,
}

const historyOf = (count: number, clicks?: string[]): Sample =>
  openPage(
    'history',
    (main) => {
      // The samples' frames share one storage.
      const storage = testStorage()
      storage.setItem('jarn.sessions.ada', JSON.stringify(sessions(count)))
      // Defined rather than assigned, since `localStorage` has no setter on `window`.
      Object.defineProperty(window, 'localStorage', { value: storage })
      main.answer(IPC_DOMAIN.loop, LOOP_IPC.receipt, () => RECEIPT)
    },
    clicks,
  )

const FIRST_ROW = 'li[data-open] [aria-expanded]'

/**
 * The clicks depend on their order: the second looks inside a row with `data-open=true`, while
 * `FIRST_ROW` accepts any value of `data-open`.
 */
export const HISTORY: Record<string, Sample> = {
  'page history empty': historyOf(0),
  'page history one': historyOf(1, [
    FIRST_ROW,
    'li[data-open=true] [aria-expanded=false]:not([aria-label])',
    '[aria-label="Delete this session"]',
  ]),
  'page history full': historyOf(200),
}
