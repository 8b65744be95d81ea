/*
 * Checks which kind of ending, if any, a user's words are read as, including near misses such as
 * "stop the music", which ask for something else.
 */
import { expect, it } from 'vitest'
import { isConversationClosing, matchCloser } from './closers.ts'

it.each([
  ['Okay, stop now, thanks!', 'explicit'],
  ['Jarn, never mind.', 'explicit'],
  ['That’s all I need', 'explicit'],
  ['Perfect, thank you so much!', 'thanks'],
  ['Thanks, bye.', 'goodbye'],
  ['Talk to you tomorrow.', 'goodbye'],
  ['No, thanks.', 'nothing-more'],
  ['Thanks, that’s all for now.', 'nothing-more'],
  ['Forget it.', 'nothing-more'],
  ['Be quiet, please.', 'nothing-more'],
  ['Got it, stop.', 'explicit'],
  ['Hör auf!', 'explicit'],
  ['Merci beaucoup', 'thanks'],
  ['forget my address', undefined],
  ['stop listening please', 'explicit'],
  ['Stop, stop, stop!', 'explicit'],
  ['Actually, never mind.', 'explicit'],
  ['Shush.', 'nothing-more'],
  ['stop the music', undefined],
  ['thanks, now open Notes', undefined],
  ['cancel my meeting', undefined],
])('reads "%s" as %s', (text, kind) => {
  // The explicit check goes first because the two overlap: "that's all" would also match as
  // "nothing-more".
  expect(isConversationClosing(text) ? 'explicit' : matchCloser(text)).toBe(kind)
})
