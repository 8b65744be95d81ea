/*
 * Checks the pure functions behind the history page: how stored addresses turn into readable ones,
 * which links, icons, memory count and receipt a session yields, and how sessions fall into days.
 * Cases that need a record build a partial one with the two helpers below and compare plain return
 * values, so neither a page nor storage takes part.
 */
import { expect, it } from 'vitest'
import type { SessionTurn, WorkSession } from '../../../shared/work-sessions/session.ts'
import { dayLabel, historyDays } from './days.ts'
import {
  normalizeHistoryUrl,
  sessionAskId,
  sessionIconNames,
  sessionMemoryCount,
  turnAppTiles,
  turnLinks,
} from './session-facts.ts'

/**
 * The cast lets a case name just the fields it is about, so the others are undefined at run time
 * even where the type requires them.
 */
const turn = (fields: Partial<SessionTurn>) => fields as SessionTurn
/**
 * The defaults stand before the spread, so that a case can replace id or updatedAt.
 */
const session = (turns: Partial<SessionTurn>[], fields: Partial<WorkSession> = {}) =>
  ({ id: 's', turns, urls: [], updatedAt: 0, ...fields }) as WorkSession

it.each([
  ['https://hacker-news.firebaseio.com/v0/item/12345.json', 'https://news.ycombinator.com/item?id=12345'],
  ['https://hacker-news.firebaseio.com/v0/topstories.json', 'https://news.ycombinator.com/'],
  ['https://api.github.com/repos/ada/shop/pulls/7', 'https://github.com/ada/shop/pull/7'],
  ['https://api.github.com/repos/ada/shop/issues', 'https://github.com/ada/shop/issues'],
  [' not an address ', 'not an address'],
])('shows %s as %s', (stored, shown) => {
  expect(normalizeHistoryUrl(stored)).toBe(shown)
})

it('drops a home page beside a deeper page of the same site, and names a link after its host', () => {
  const links = turnLinks(
    turn({
      links: [
        { label: 'Shop', url: 'https://shop.test/' },
        { label: 'api.github.com', url: 'https://api.github.com/repos/ada/shop' },
      ],
      urls: [
        'https://www.shop.test/offers',
        'https://api.shop.test/v1/offers',
        'https://news.test',
        'mailto:a@b.c',
      ],
    }),
  )
  // Labelled links come before bare addresses. The label "api.github.com" merely repeats the
  // stored host, so the shown host replaces it. The home page of shop.test gives way to its
  // /offers page, the API address to pages for people, and mailto has no web scheme. news.test
  // stays because no deeper page competes with it.
  expect(links.map(({ label, url }) => [label, url])).toEqual([
    ['github.com', 'https://github.com/ada/shop'],
    ['shop.test', 'https://www.shop.test/offers'],
    ['news.test', 'https://news.test'],
  ])
  // With nothing but a machine address, the link is kept rather than leaving the turn without any.
  expect(turnLinks(turn({ urls: ['https://api.shop.test/v1/offers'] }))).toHaveLength(1)
})

it('names a session’s apps before its sites, and leaves out what ran without an app', () => {
  const asks = session([
    {
      app: 'xcode',
      apps: ['Notes', 'Xcode', 'shop.test', 'Mail', 'Maps', 'Music'],
      urls: ['https://shop.test/a'],
    },
    { app: 'Finder', route: 'local' },
  ])
  // "xcode" and "Xcode" merge into one name, the host is no app, and the limit of four cuts off
  // Music.
  expect(turnAppTiles(asks.turns[0]!)).toEqual(['Xcode', 'Notes', 'Mail', 'Maps'])
  expect(sessionIconNames(asks)).toEqual(['Xcode', 'Notes', 'shop.test', 'Mail', 'Maps', 'Music'])
})

it('counts a memory once, whatever its case', () => {
  expect(
    sessionMemoryCount(
      session([
        { memories: [{ text: 'Likes tea' }] },
        { memories: [{ text: ' likes TEA ' }, { text: '' }] },
        {},
      ]),
    ),
  ).toBe(1)
})

it.each([
  ['the newest recorded ask', session([{ askId: 'a' }, { askId: 'b' }, { askId: ' ' }], { askId: 'c' }), 'b'],
  ['the ask of the session', session([{ route: 'loop', id: 't' }], { askId: 'c' }), 'c'],
  [
    'the newest ask of the loop',
    session([
      { route: 'loop:do', id: 't' },
      { route: 'local', id: 'u' },
    ]),
    't',
  ],
  ['none', session([{ route: 'local', id: 'u' }, { id: 'v' }]), ''],
])('offers the receipt of %s', (_name, given, askId) => {
  expect(sessionAskId(given)).toBe(askId)
})

it('groups sessions by the calendar day of their last ask', () => {
  // One minute past midnight: "yesterday" is just two minutes earlier, so counting elapsed hours
  // would call it today.
  const now = new Date(2026, 2, 6, 0, 1).getTime()
  const yesterday = new Date(2026, 2, 5, 23, 59).getTime()
  expect(
    [now + 60_000, yesterday, new Date(2026, 2, 4).getTime(), 0, Number.NaN].map((at) => dayLabel(at, now)),
  ).toEqual(['Today', 'Yesterday', 'Mar 4', 'Earlier', 'Earlier'])
  // The session without turns is dated by updatedAt, and the newer day comes first although its
  // session is passed last.
  const days = historyDays(
    [session([{ at: yesterday }], { id: 'old' }), session([], { id: 'new', updatedAt: now })],
    now,
  )
  expect(days.map(({ label, sessions }) => [label, sessions.map(({ id }) => id)])).toEqual([
    ['Today', ['new']],
    ['Yesterday', ['old']],
  ])
})
