/*
 * Runs LiveConversationSync against a fake sink that writes each exchange as "user|jarn|route", so
 * a test can compare pairs and their order as plain strings. Turns carry times set by hand, and
 * `line.taskActive` is switched between turns because the sync reads it afresh at each answer.
 */
import { expect, it } from 'vitest'
import { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import { LiveConversationSync } from './conversation-sync.ts'

function setUp() {
  const exchanges: string[] = []
  const line = {
    taskActive: false,
    // `push` returns the new length, so `> 0` gives the boolean that the sink has to return.
    recordExchange: ({ user, jarn, route }: Record<string, string>) =>
      exchanges.push(`${user}|${jarn}|${route}`) > 0,
  }
  const sync = new LiveConversationSync(() => line)
  const user = (text: string, at = 0) => sync.onTurn({ role: 'user', text, at })
  const jarn = (text: string, route?: string, at = 0) => sync.onTurn({ role: 'jarn', text, at, route })
  return { exchanges, line, sync, user, jarn }
}

it('pairs an ask with its first answer at any age, and with later ones only while it is recent', () => {
  const { exchanges, user, jarn } = setUp()
  user('slow ask')
  jarn('Done.', 'answer', 3_600_000)
  // The ask is now answered and 3,600,001 ms old, over the window of 300,000 ms, so this turn
  // pairs with nothing.
  jarn('Your timer ended.', undefined, 3_600_001)
  user('quick ask', 3_600_002)
  jarn('One.', 'answer', 3_600_003)
  jarn('Two.', 'voice', 3_600_004)
  expect(exchanges).toEqual([
    'slow ask|Done.|answer',
    '|Your timer ended.|unknown',
    'quick ask|One.|answer',
    'quick ask|Two.|voice',
  ])
})

it('skips the captions of a running task, but not its questions', () => {
  const { exchanges, line, user, jarn } = setUp()
  line.taskActive = true
  user('send it')
  jarn('Opening Chat.', 'voice')
  // The skipped caption did not mark the ask as answered, so the question still pairs with it an
  // hour later.
  jarn('To Sam or to Ann?', 'voice', 3_600_000)
  expect(exchanges).toEqual(['send it|To Sam or to Ann?|voice'])
})

it('syncs an answer that was first spoken, in the same words, while its task ran', () => {
  const { exchanges, line, sync } = setUp()
  const recent = new RecentConversation()
  recent.onRecentTurnRecorded(sync.onTurn)
  recent.recordConversationTurn('user', 'capital of France')
  line.taskActive = true
  recent.recordJarnTurn('It is Paris.', 'voice')
  line.taskActive = false
  // The caption was skipped and not remembered, so the same words must reach the sink now.
  recent.recordJarnTurn('It is Paris.', 'answer')
  expect(exchanges).toEqual(['capital of France|It is Paris.|answer'])
})

it('does not pair an answer with an ask of the previous account', () => {
  const { exchanges, sync, user, jarn } = setUp()
  user('what is my salary')
  sync.reset()
  jarn('Hello.', 'voice')
  expect(exchanges).toEqual(['|Hello.|voice'])
})
