import { expect, test } from 'vitest'
import { classifyRejection } from './rejections.ts'

const failure = (code: string, message = 'failed') => Object.assign(new Error(message), { code })

test.each([
  ['disk-full', failure('ENOSPC')],
  ['disk-full', failure('EDQUOT')],
  ['disk-full', 'write: No space left on device'],
  ['network', failure('ECONNREFUSED')],
  ['network', failure('UND_ERR_SOCKET')],
  ['network', new TypeError('fetch failed')],
  ['network', new DOMException('The operation was aborted', 'TimeoutError')],
  ['programming', new TypeError('x')],
  ['programming', new Error('Cannot read properties of undefined')],
  ['other', new Error('no such window')],
  ['other', undefined],
  ['other', Object.create(null)],
  ['network', Object.assign(Object.create(null), { code: 'ECONNRESET' })],
])('a rejection is of the class %s: %o', (kind, reason) => {
  expect(classifyRejection(reason)).toBe(kind)
})
