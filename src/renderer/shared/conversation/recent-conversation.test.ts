/*
 * Tests what RecentConversation records, merges, forgets and hands back, partly through the
 * transcript text made from it. Where age matters, times are small millisecond numbers passed as
 * `now`, so a limit can be hit exactly without a fake clock.
 */
import { expect, test } from 'vitest'
import { RecentConversation } from './recent-conversation.ts'
import { type ConversationTurn, formatRecentTranscript } from './transcript.ts'

function conversationOf(...turns: [ConversationTurn['role'], string, number][]) {
  const conversation = new RecentConversation()
  for (const [role, text, at] of turns)
    conversation.recordConversationTurn(role, text, undefined, { now: at })
  return conversation
}

test('a repeat refreshes the newest turn, and listeners get it once even when one throws', () => {
  const conversation = new RecentConversation()
  const heard: string[] = []
  // Each listener gets its own copy, so neither this change nor the throw may reach the next
  // listener or the stored turn.
  conversation.onRecentTurnRecorded((turn) => {
    turn.text = 'changed'
    throw new Error('listener')
  })
  conversation.onRecentTurnRecorded((turn) => heard.push(turn.text))
  conversation.recordConversationTurn('jarn', 'Hi.', 'voice', { now: 1 })
  // Trimming makes this equal to the newest turn, which moves to time 2 and keeps its route, as no
  // new one is given.
  conversation.recordConversationTurn('jarn', ' Hi. ', undefined, { now: 2 })
  expect(heard).toEqual(['Hi.'])
  expect(conversation.recentTurns({ now: 3 })).toEqual([{ role: 'jarn', text: 'Hi.', at: 2, route: 'voice' }])
})

test('masks secrets and skips injected context', () => {
  const conversation = conversationOf(['user', 'password: hunter22', 0], ['user', '[screen context] Mail', 0])
  // 90 seconds is 1.5 minutes, which rounds to "2m ago".
  expect(conversation.priorConversation({ now: 90_000 })).toBe('(2m ago) You: password: [redacted]')
})

test('priorUserAsk skips the current ask and gives nothing after two minutes', () => {
  const conversation = conversationOf(['user', 'first', 0], ['jarn', 'Done.', 1], ['user', 'second', 2])
  // "first" is exactly 120,000 ms old here and still counts, since the age limit is inclusive.
  expect(conversation.priorUserAsk('second', { now: 120_000 })).toBe('first')
  expect(conversation.priorUserAsk('second', { now: 120_001 })).toBeUndefined()
})

test('the prior conversation leaves out the ask being answered and the turns before a cut', () => {
  const conversation = conversationOf(
    ['user', 'old', 0],
    ['jarn', 'Hi.', 5],
    ['user', 'please open the report', 6],
  )
  // The cut keeps turns at or after 5, so "Hi." stays. The newest turn goes because it ends with
  // the given ask.
  conversation.cutConversation(5)
  expect(conversation.priorConversation({ now: 7, ask: 'open the report' })).toBe('(just now) Jarn: Hi.')
})

test('forgets a deleted ask with its answer, and keeps the same words of another ask', () => {
  const conversation = new RecentConversation()
  for (const askId of ['a', 'b']) {
    conversation.recordConversationTurn('user', 'find a hotel', 'typed', { askId })
    // Jarn's turn carries no ask id. It is forgotten because it follows a deleted user turn, until
    // the next user turn decides anew.
    conversation.recordJarnTurn(`Here are the hotels of ask ${askId}.`)
  }
  conversation.forgetTurns(({ askId }) => askId === 'a')
  expect(formatRecentTranscript(conversation.recentTurns())).toBe(
    'You: find a hotel\nJarn: Here are the hotels of ask b.',
  )
})

test('records and returns nothing while the lane is off', () => {
  let on = true
  const conversation = new RecentConversation(() => on)
  conversation.recordJarnTurn('One.')
  // Turning the lane off hides "One." without erasing it, while "Two." is never stored.
  on = false
  conversation.recordJarnTurn('Two.')
  expect(conversation.recentTurns()).toEqual([])
  on = true
  expect(formatRecentTranscript(conversation.recentTurns())).toBe('Jarn: One.')
})

test('a transcript over its cap drops old lines, then the start of the last', () => {
  const turns = conversationOf(['user', 'one', 0], ['jarn', 'two', 0]).recentTurns({ now: 0 })
  // Both lines take 18 characters, so the first is dropped and the 9 of "Jarn: two" fit.
  expect(formatRecentTranscript(turns, { maxChars: 12 })).toBe('Jarn: two')
  expect(formatRecentTranscript(turns, { maxChars: 3 })).toBe('two')
})
