/*
 * Feeds whole phrases to both matchers, including near misses that must not match.
 */
import { expect, it } from 'vitest'
import { matchWinterSnowAsk, matchWinterSnowStopAsk } from './asks.ts'

// The last row has 20 times 4 characters before the phrase, 91 in all, so it exceeds the limit of
// 80 despite its valid ending.
it.each([
  ['Hey Jarn, let it snow!', 'snow'],
  ['please make it snow now ❄️', 'snow'],
  ['merry xmas', 'christmas'],
  ['happy holidays everyone!', 'holidays'],
  ['let it snow in the garden', undefined],
  [`${'hey '.repeat(20)}let it snow`, undefined],
])('takes %j for the start %s', (ask, kind) => {
  expect(matchWinterSnowAsk(ask)?.kind).toBe(kind)
})

it.each([
  ['stop the snowfall', false, true],
  ['turn the snow off please', false, true],
  ['stop', false, false],
  ['stop now', true, true],
  ['stop the music', true, false],
])('takes %j, with snowActive %s, for a stop: %s', (ask, snowActive, stops) => {
  expect(matchWinterSnowStopAsk(ask, { snowActive }) !== null).toBe(stops)
})
