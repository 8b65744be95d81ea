import { expect, it, vi } from 'vitest'
import { setPrivacyGate } from '../../../storage/privacy-gate.ts'
import type { PixelRowsMiss, PixelRowsOptions } from '../live/records.ts'
import { createPixelRows, readPixelRows } from './read-pixel-rows.ts'

const bounds = { x: 0, y: 0, width: 1000, height: 800 }
const crop = { x: 10, y: 10, w: 300, h: 200 }
const line = { text: ' Save  as ', x: 20.4, y: 30, w: 50, h: 12 }

it('reads the crop, and returns each line once', async () => {
  setPrivacyGate({ screenCapture: true })
  const ocr = vi.fn(async () => [line, { ...line, x: 20.1 }, { ...line, text: ' ' }])
  const reply = await readPixelRows(ocr, { bounds, crop, axRows: 0 })
  expect(ocr).toHaveBeenCalledWith(crop)
  expect(reply).toMatchObject({
    mode: 'window',
    rows: [{ id: 'ocr:20:30:Save as', label: 'Save as', source: 'pixel' }],
  })
})

it.each([
  ['ax-rich', 500, true, async () => [line]],
  ['screen-recording-denied', 0, false, async () => [line]],
  ['helper-unavailable', 0, true, () => Promise.reject(new Error('crashed'))],
  ['recognition-timeout', 0, true, () => new Promise<null>(() => {})],
])('reports %s', async (reason, axRows, screenCapture, ocr) => {
  setPrivacyGate({ screenCapture })
  const onUnavailable = vi.fn()
  expect(await readPixelRows(ocr, { bounds, axRows, timeoutMs: 0, onUnavailable })).toBeNull()
  expect(onUnavailable).toHaveBeenCalledWith(reason)
})

it.each<[string, PixelRowsMiss, number]>([
  ['a fresh picture where no helper watches the screen', 'helper-unavailable', 1],
  ['nothing where the accessibility rows say enough', 'ax-rich', 0],
])('reads %s', async (_, miss, reads) => {
  setPrivacyGate({ screenCapture: true })
  const textInRegion = vi.fn(async () => [line])
  const onUnavailable = vi.fn()
  const pixelRows = createPixelRows({
    live: {
      async pixelRows({ onUnavailable }: PixelRowsOptions = {}) {
        onUnavailable?.(miss)
        return null
      },
    },
    textInRegion,
    activeDisplay: () => ({ bounds }) as never,
  })
  expect((await pixelRows({ onUnavailable }))?.rows.length ?? 0).toBe(reads)
  expect(textInRegion).toHaveBeenCalledTimes(reads)
  expect(onUnavailable.mock.calls).toEqual(reads ? [] : [[miss]])
})

it('leaves an app alone whose text took too long once, but not the others', async () => {
  vi.useFakeTimers()
  setPrivacyGate({ screenCapture: true })
  const textInRegion = vi.fn(() => new Promise<null>(() => {}))
  const live = { pixelRows: async () => null }
  const pixelRows = createPixelRows({ live, textInRegion, activeDisplay: () => ({ bounds }) as never })
  const look = async (budgetKey: string) => {
    const [before, reading] = [textInRegion.mock.calls.length, pixelRows({ budgetKey })]
    await vi.advanceTimersByTimeAsync(3000)
    await reading
    return textInRegion.mock.calls.length > before
  }
  expect([await look('7:1'), await look('7:1'), await look('8:1')]).toEqual([true, false, true])
  vi.useRealTimers()
})
