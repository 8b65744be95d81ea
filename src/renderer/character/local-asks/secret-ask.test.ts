/*
 * Checks that an ask with a key in it is refused, that the refusal reaches the island, and that a
 * plain question passes.
 */
import { expect, test, vi } from 'vitest'
import { refuseSecretAsk, SECRET_ASK_LINE } from './secret-ask.ts'

const KEY = `sk-${'a1B2c3D4'.repeat(4)}`

test('refuses a key, shows why even when showing the island throws, and never logs the key', () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const islandUpdate = vi.fn()
  // The throw must not stop `islandUpdate`, which is expected to run before `refuseSecretAsk`
  // returns, hence no await.
  const islandShow = () => {
    throw new Error('no island')
  }
  expect(refuseSecretAsk(`use ${KEY}`, 'typed', { islandShow, islandUpdate })).toBe(true)
  expect(islandUpdate).toHaveBeenCalledWith(
    expect.objectContaining({ answer: SECRET_ASK_LINE, transcript: '' }),
  )
  expect(log).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('from typed'))
  expect(JSON.stringify([log.mock.calls, islandUpdate.mock.calls])).not.toContain(KEY)
  log.mockRestore()
})

test('refuses a key outside a page, and lets a plain sentence pass', () => {
  // No surface is given here, and the refusal must hold without one.
  expect(refuseSecretAsk(KEY, 'voice')).toBe(true)
  expect(refuseSecretAsk('where do I find my API key?', 'voice')).toBe(false)
})
