/*
 * Checks that `parseSnapMessage` accepts a well-formed still of the wanted art, and gives null
 * once its type, art, address or box is wrong.
 */
import { expect, test } from 'vitest'
import { parseSnapMessage } from './stills.ts'

const message = {
  type: 'jarn-rive-snap',
  src: 'vibe',
  url: 'data:image/png;base64,AA',
  box: { cx: 0.5, cy: 0.4, size: 0.8 },
}

test.each([
  [message, true],
  [{ ...message, type: 'jarn-rive-ready' }, false],
  [{ ...message, src: 'talking' }, false],
  [{ ...message, url: 'https://a.example/a.png' }, false],
  [{ ...message, box: { ...message.box, size: 0 } }, false],
  [{ ...message, box: { ...message.box, size: 1.6 } }, false],
  [{ ...message, box: { cx: '0.5', cy: 0.4, size: 0.8 } }, false],
  [null, false],
])('takes %o for the still of "vibe": %s', (data, isStill) => {
  // The expected object has only `url` and `box`, so a result that also carried `type` or `src`
  // would fail.
  expect(parseSnapMessage(data, 'vibe')).toEqual(isStill ? { url: message.url, box: message.box } : null)
})
