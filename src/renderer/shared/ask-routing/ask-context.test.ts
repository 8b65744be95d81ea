import { expect, test, vi } from 'vitest'
import { type AskContextDeps, createAskContext } from './ask-context.ts'
import { createScreenHistory, type ScreenHistoryDeps } from './screen-history.ts'
import type { ScreenTimelineEntry } from './timeline-sections.ts'

const now = Date.now()
const entry = (id: string): ScreenTimelineEntry => ({ id, at: now, lastSeen: now, seen: 1, app: 'Notes' })

function createHistory(deps: Partial<ScreenHistoryDeps> = {}) {
  return createScreenHistory({
    screenTimelineOn: () => true,
    syncScreenTimeline: () => {},
    recentScreens: async () => ({ enabled: true, now, entries: [entry('a'), entry('b')] }),
    lastTaskEnd: async () => ({ enabled: true, now, mark: { at: now - 60_000 }, entry: entry('end') }),
    describeTimelineState: ({ id }) => `the state ${id}`,
    ...deps,
  })
}

const nothingSeen = async () => ({ enabled: true, now, entries: [] })

test('adds the earlier screen states to the history', async () => {
  const seen = createHistory()
  expect(await seen.seedScreenTimelineHistory('You: hello')).toMatch(
    /^You: hello\n\nEARLIER -> NOW .*\n.*id=a.*\nNOW .*id=b/,
  )
  expect(await seen.answerSeed('', { attached: false })).toMatch(
    /^CURRENT SCREEN: no screenshot.*\nEARLIER SCREENS/,
  )

  const before = 'Last observed task end (historical context, not the current screen):\nthe state end'
  expect(await createHistory({ recentScreens: nothingSeen }).seedScreenTimelineHistory('')).toBe(before)
  const long = `${'old '.repeat(1000)}the newest`
  const cut = await createHistory({
    recentScreens: nothingSeen,
    describeTimelineState: () => 'x'.repeat(2000),
  }).seedScreenTimelineHistory(long)
  expect([cut.length, cut.indexOf('\n\n')]).toEqual([2800, 1398])
  expect(cut).toContain('the newest\n\nLast observed')
})

test('leaves the history alone without a timeline', async () => {
  const recentScreens = vi.fn(nothingSeen)
  const off = createHistory({ screenTimelineOn: () => false, recentScreens })
  expect(await off.seedScreenTimelineHistory('You: hello')).toBe('You: hello')
  expect(await off.answerSeed('You: hello', { attached: true })).toMatch(
    /^You: hello\n\nCURRENT SCREEN.*\nSCREEN TIMELINE: off/,
  )
  expect(recentScreens).not.toHaveBeenCalled()
  const slow = createHistory({ recentScreens: () => new Promise(() => {}) })
  expect(await slow.seedScreenTimelineHistory('You: hello')).toBe('You: hello')
  let on = true
  const switchedOff = createHistory({
    screenTimelineOn: () => on,
    recentScreens: async () => {
      on = false
      return { enabled: true, now, entries: [entry('a'), entry('b')] }
    },
  })
  expect(await switchedOff.seedScreenTimelineHistory('You: hello')).toBe('You: hello')
})

const session = { subject: 's'.repeat(300), urls: [{ url: 'https://a.example/x' }, { url: 'junk' }] }

function createContext(deps: Partial<AskContextDeps> = {}) {
  return createAskContext({
    activeSession: () => session,
    sessionHistoryDigest: (_, { ask }) => `earlier this session: ${ask}`,
    stripUrl: (address) => (address === 'junk' ? '' : address),
    memoryForAsk: ({ ask, tag }) => `${tag}: ${ask.slice(0, 5)}`,
    priorConversation: () => '',
    seedScreenTimelineHistory: async (history) => history && `${history} + screen`,
    attachedContext: async () => ({ text: 'a note', images: [] }),
    ...deps,
  })
}

test('includes the work session that an ask belongs to', () => {
  const subject = 's'.repeat(200)
  expect(createContext().activeSessionField('')).toEqual({
    session: {
      subject,
      history: 'earlier this session: ',
      urls: ['https://a.example/x'],
      memory: 'answer: sssss',
    },
  })
  const own = createContext().activeSessionField('Go on', { memoryOwnedByCaller: true })
  expect(own.session).not.toHaveProperty('memory')
  const broken = () => {
    throw new Error('no storage')
  }
  expect(createContext({ sessionHistoryDigest: broken }).activeSessionField('Go on')).toEqual({})
})

test.each<[string, Partial<AskContextDeps>, string, object]>([
  [
    'a session',
    {},
    '',
    { session: { history: 'earlier this session: Go on + screen', urls: ['https://a.example/x'] } },
  ],
  [
    'a conversation and memories',
    { activeSession: () => null, priorConversation: () => 'You: hello' },
    'likes tea',
    {
      memory: 'likes tea',
      session: { subject: '', history: 'You: hello + screen', urls: [], memory: 'likes tea' },
    },
  ],
  ['nothing', { activeSession: () => null }, '', {}],
])('gathers what an answer should know: %s', async (_, deps, memory, expected) => {
  const fields = await createContext(deps).legacyMemoryFields('Go on', { memory })
  expect(fields).toMatchObject(expected)
  expect(Object.keys(fields)).toEqual(Object.keys(expected))
})

test('continues without unreadable attachments', async () => {
  const attachedContext = () => Promise.reject(new Error('closed'))
  expect(await createContext({ attachedContext }).fetchAttached()).toEqual({ text: '', images: [] })
  const odd = async () => ({ text: 5, images: ['data:a', null], pointing: '' })
  expect(await createContext({ attachedContext: odd }).fetchAttached()).toEqual({
    text: '',
    images: ['data:a'],
  })
})
