import { expect, test } from 'vitest'
import { withClipboardBorrow } from './clipboard-borrow.ts'
import { DELIBERATE_COPY_MAX_CHARS, writeClipboardForUser } from './user-copy.ts'

function clipboardThat(keeps: (text: string) => string) {
  let held = 'old'
  return {
    readText: async () => held,
    async writeText(text: string) {
      held = keeps(text)
    },
  }
}
const fails = (): never => {
  throw new Error('no room')
}

test.each([
  ['two\nlines\n', (text: string) => text, { ok: true, verified: true }],
  ['two\nlines\n', (text: string) => text.trimEnd().replaceAll('\n', '\r\n'), { ok: true, verified: true }],
  ['two', () => 'three', { ok: true, verified: false }],
  [' \n', fails, { ok: false, verified: false, error: 'empty' }],
  ['x'.repeat(DELIBERATE_COPY_MAX_CHARS + 1), fails, { ok: false, verified: false, error: 'too-long' }],
  ['two', fails, { ok: false, verified: false, error: 'write-failed' }],
])('copies %j', async (text, keeps, result) => {
  expect(await writeClipboardForUser(text, clipboardThat(keeps))).toEqual(result)
})

test('waits until a paste has restored the clipboard', async () => {
  const clipboard = clipboardThat((text) => text)
  let end = () => {}
  const paste = withClipboardBorrow(async () => {
    await new Promise<void>((resolve) => {
      end = resolve
    })
    await clipboard.writeText('old')
    throw new Error('the paste failed')
  })
  const copy = writeClipboardForUser('new', clipboard)
  await new Promise(setImmediate)
  end()
  await expect(paste).rejects.toThrow()
  expect(await copy).toEqual({ ok: true, verified: true })
  expect(await clipboard.readText()).toBe('new')
})
