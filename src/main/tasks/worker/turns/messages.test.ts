/*
 * Tests how a conversation is made acceptable to the model: unanswered lookups are removed, and
 * long results and pictures are cut down to a budget. Small builders make the messages, and the
 * checks on clipping compare text lengths or page numbers. Where nothing has to change, toBe
 * demands the same array and not just an equal one.
 */
import { expect, it } from 'vitest'
import type { WorkerBlock, WorkerMessage } from '../../../../shared/backend/protocol/worker-turn.ts'
import { clipResults } from './clip-results.ts'
import { textOfBlocks, toolResult, userText, withoutOrphanServerToolUses } from './messages.ts'

const reply = (...content: WorkerBlock[]): WorkerMessage => ({ role: 'assistant', content })
const results = (...content: WorkerBlock[]): WorkerMessage => ({ role: 'user', content })

it('leaves out lookups that the service never answered, but not in the last message', () => {
  const orphan = { type: 'server_tool_use', id: 's1' }
  const answered = { type: 'server_tool_use', id: 's2' }
  const found = { type: 'web_search_tool_result', tool_use_id: 's2' }
  // The second reply holds nothing but an orphan, so a placeholder has to take its place. The
  // third is the same but comes last, so it stays.
  const messages = [reply(orphan, answered, found), reply(orphan), reply(orphan)]
  expect(withoutOrphanServerToolUses(messages).map(({ content }) => content)).toEqual([
    [answered, found],
    [{ type: 'text', text: '(no reply)' }],
    [orphan],
  ])
  const whole = [reply(answered, found)]
  expect(withoutOrphanServerToolUses(whole)).toBe(whole)
})

it('shortens the longest tool results first, and the oldest when that is not enough', () => {
  const textsOf = (messages: readonly WorkerMessage[]) =>
    messages.slice(1).map(({ content }) => textOfBlocks((content as WorkerBlock[])[0]!.content).length)
  // Longer than the results that may be clipped, yet it must stay whole as the first message.
  const goal: WorkerMessage = { role: 'user', content: 'g'.repeat(9000) }
  const sizes = [90_000, 3000, 20_000]
  const messages = [goal, ...sizes.map((size, at) => results(toolResult(`c${at}`, 'x'.repeat(size))))]
  expect(clipResults(messages, 130_000)).toBe(messages)
  // The two results above 4000 characters share what the budget leaves, about 25,600 each, so the
  // one of 20,000 is not cut.
  const [first = 0, ...rest] = textsOf(clipResults(messages, 70_000))
  expect(first).toBeLessThan(30_000)
  expect(rest).toEqual([3000, 20_000])
  // Even at 4000 characters each, the long results exceed this budget, so the oldest is replaced
  // by the short notice.
  expect(textsOf(clipResults(messages, 18_000))[0]).toBeLessThan(100)
})

it('leaves out the oldest pictures, many at once, when they are too large or too many', () => {
  const picture = (size: number) => ({
    type: 'image',
    source: { type: 'base64', media_type: 'image/png', data: 'A'.repeat(size) },
  })
  const shown = (...sizes: number[]): WorkerMessage[] => [
    { role: 'user', content: 'goal' },
    ...sizes.map((size, at) => results(toolResult(`p${at}`, [userText(`page ${at}`), picture(size)]))),
  ]
  /** The numbers of the pages whose pictures are still there. */
  const keptOf = (messages: readonly WorkerMessage[]) =>
    messages.slice(1).flatMap(({ content }, at) => {
      const parts = (content as WorkerBlock[])[0]!.content as WorkerBlock[]
      expect(parts[0]!.text).toBe(`page ${at}`)
      if (parts[1]!.type === 'text') expect(parts[1]!.text).toContain('Left out to save room')
      return parts[1]!.type === 'image' ? [at] : []
    })
  // Together 11.9 million characters, just under the limit of 12 million.
  const short = shown(...Array<number>(7).fill(1_700_000))
  expect(clipResults(short, 500_000)).toBe(short)
  // Now 13.6 million: dropping goes on until no more than half is left, which is 6.8 million after
  // four pictures.
  const long = shown(...Array<number>(8).fill(1_700_000))
  const clipped = clipResults(long, 500_000)
  expect(keptOf(clipped)).toEqual([4, 5, 6, 7])
  expect(clipResults(clipped, 500_000)).toBe(clipped)
  // Halving would take all three, but the newest is kept.
  expect(keptOf(clipResults(shown(10_000, 6_000_000, 7_000_000), 500_000))).toEqual([2])
  // Here the budget decides: each picture counts as 5000 characters, so 20 exceed it and the
  // oldest 12 go.
  expect(keptOf(clipResults(shown(...Array<number>(20).fill(1000)), 50_000))).toEqual(
    Array.from({ length: 8 }, (_, at) => at + 12),
  )
})
