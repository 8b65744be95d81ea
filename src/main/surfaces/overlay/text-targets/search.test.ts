/*
 * Checks the text search on macOS and Windows with a faked helper, accessibility rows, screenshot
 * and image size, while the real matching and temporary file code runs in between. `search` wires
 * the fakes together and returns a `find` that asks for `Save as` in one region, so a case varies
 * just the reply, the rows or the privacy gate.
 */
import { existsSync, statSync } from 'node:fs'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { SystemName } from '../../../../platform/operating-system.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { setPrivacyGate } from '../../../storage/privacy-gate.ts'
import { elementAt, MONITOR, PID } from '../overlay.testing.ts'
import { createTextSearch } from './search.ts'

const REGION = { x: 1540, y: 100, w: 800, h: 600 }
/**
 * The text differs from the query in case, so the passing row shows that case is ignored.
 */
const MATCH = {
  bbox: { x: 1600, y: 200, w: 50, h: 20 },
  provenance: 'ax-static',
  pid: PID,
  matchedText: 'save AS',
}

// The gate is shared state, so a test that switches capture off would affect the next one without
// this reset.
beforeEach(() => void setPrivacyGate({ axControl: true, screenCapture: true }))

function search(
  system: SystemName,
  reply: (args: readonly string[], input: string) => object,
  rows: GuideElement[] = [],
  partial = false,
) {
  const captureScreenJpeg = vi.fn(async () => ({ screenshot: 'anBlZw==' }))
  const { hlTextBounds } = createTextSearch({
    system,
    screen: { displayNearest: () => MONITOR },
    captureScreenJpeg,
    readElements: async () => ({ elements: rows, partial }),
    imageSize: () => ({ width: 4000, height: 2400 }),
    runHelper: async (args, { input = '{}' }) => ({ stdout: JSON.stringify(reply(args, input)) }),
  })
  return { find: (text = 'Save as') => hlTextBounds(text, PID, REGION), captureScreenJpeg }
}

describe('on macOS', () => {
  // The status alone is not believed: a match must fit the query and be the sole one. The last row
  // starts at x 1538, two points left of the region's edge at 1540.
  it.each([
    ['one match', [MATCH], MATCH],
    ['two matches', [MATCH, MATCH], null],
    ['another process', [{ ...MATCH, pid: 1 }], null],
    ['another text', [{ ...MATCH, matchedText: 'Save' }], null],
    ['a place outside the region', [{ ...MATCH, bbox: { ...MATCH.bbox, x: 1538 } }], null],
  ])('checks an answer "matched" with %s', async (_what, matches, found) => {
    expect(await search('darwin', () => ({ status: 'matched', matches })).find()).toEqual(found)
  })

  it.each([
    ['the text is ambiguous', { status: 'ambiguous', matches: [MATCH, MATCH] }, true],
    ['capture is switched off', { status: 'not_found', matches: [] }, false],
  ])('takes no screenshot when %s', async (_when, reply, screenCapture) => {
    setPrivacyGate({ screenCapture })
    const { find, captureScreenJpeg } = search('darwin', () => reply)
    expect(await find()).toBeNull()
    expect(captureScreenJpeg).not.toHaveBeenCalled()
  })

  it('hands the helper a private screenshot file, and deletes it even when the helper fails', async () => {
    let file = { path: '', mode: 0 }
    await search('darwin', (_args, input) => {
      const { imagePath } = JSON.parse(input)
      // The first call searches by accessibility and has no image; its empty result leads to the
      // second call, which has one.
      if (!imagePath) return { status: 'not_found', matches: [] }
      file = { path: imagePath, mode: statSync(imagePath).mode & 0o777 }
      throw new Error('crashed')
    }).find()
    expect([file.mode, existsSync(file.path)]).toEqual([0o600, false])
  })
})

describe('on Windows', () => {
  const button = elementAt('Save as…', 1600, 200)
  // Both x positions are inside the region. At 1610 the label lies within the button and merges
  // with it; at 1900 it is a place of its own.
  const label = (x: number) => ({ ...button, tag: 'text', bbox: { x, y: 205, w: 60, h: 20 } })

  it.each([
    ['a control with its label inside', [label(1610), button], false, button.bbox],
    ['a control and a label elsewhere', [label(1900), button], false, button.bbox],
    ['two labels', [label(1610), label(1900)], false, undefined],
    ['one control in a partial read', [button], true, undefined],
  ])('matches the rows of %s', async (_what, rows, partial, bbox) => {
    expect((await search('win32', () => ({}), rows, partial).find())?.bbox).toEqual(bbox)
  })

  it('finds consecutive words of one line by OCR, in screen points', async () => {
    const word = (text: string, x: number, y: number) => ({ text, x, y, w: 80, h: 40 })
    const lineOf = (...words: ReturnType<typeof word>[]) => ({ ...words[0], words })
    // `Save` and `as` on separate lines must not match; the third line must, although it has a
    // capital and a colon.
    const lines = [
      lineOf(word('Save', 400, 300)),
      lineOf(word('as', 400, 350)),
      lineOf(word('Save', 400, 400), word('As:', 500, 400)),
      lineOf(word('設', 400, 500), word('定', 500, 500)),
    ]
    const reply = vi.fn((_args: readonly string[]) => ({ ok: true, width: 4000, height: 2400, lines }))
    // The picture has two pixels per point, so the words' span from 400 to 580 becomes 90 points
    // wide.
    expect(await search('win32', reply).find()).toMatchObject({
      provenance: 'ocr',
      bbox: { x: 1640, y: 200, w: 90, h: 20 },
    })
    expect(reply.mock.calls[0]![0][2]).toBe('--crop=200,200,1600,1200')
    expect(await search('win32', reply).find('設定')).toMatchObject({ bbox: { x: 1640, y: 250, w: 90 } })
  })
})
