import { expect, test, vi } from 'vitest'
import { win32TypeTextViaAx } from './windows-typing.ts'

test('gives an older helper line feeds in place of carriage returns', async () => {
  const asked: (readonly string[])[] = []
  await win32TypeTextViaAx('Hi!\r\na\rb', {
    async runAx(args) {
      asked.push(args)
      return args[0] === 'typeraw' ? { ok: false, error: 'unknown-command' } : { ok: true }
    },
    pressChord: vi.fn(),
    isAborted: () => false,
  })
  expect(asked.at(-1)).toEqual(['typefocus', 'Hi!\na\nb'])
})
