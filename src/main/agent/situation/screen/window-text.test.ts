/*
 * Feeds the reader one faked text area and checks both the text and the reported cut.
 */
import { expect, test } from 'vitest'
import { createWindowTextReader, SCREEN_TEXT_MAX, type WindowTextDeps } from './window-text.ts'

// Twenty lines make 149 characters, far below the limit, while 5000 make 48,889. The fake claims a
// complete read, so the length alone must lead to `text-cap`.
test.each([
  [20, []],
  [5000, ['text-cap']],
])('reports whether a document of %i lines was cut', async (count, cut) => {
  const value = Array.from({ length: count }, (_, line) => `line ${line}`).join('\n')
  const document = { tag: 'textarea', label: '', value, bbox: { x: 0, y: 0, w: 9, h: 9 } }
  const completeness = { complete: true, reasons: [], omissionsReported: true }
  const read = createWindowTextReader({
    os: { name: 'win32' },
    elementsAtDetailed: async () => ({ elements: [document], partial: false, ms: 1, completeness }),
  } as unknown as WindowTextDeps)
  const { text, ...rest } = await read()
  expect(rest).toMatchObject({ cut, blank: null })
  expect(text).toBe(value.slice(0, SCREEN_TEXT_MAX))
})
