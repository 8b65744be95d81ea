/*
 * Checks three readers of what is in front of the user: whether a given address is shown, which
 * links a page offers, and why a picture is missing. Each test builds only the few dependencies
 * that its reader touches, hence the casts.
 */
import { expect, test } from 'vitest'
import { setPrivacyGate } from '../../../storage/privacy-gate.ts'
import { createLookReaders } from './look-readers.ts'

const document = (id: string) => `https://docs.google.com/document/d/${id}/edit`

test.each([
  [document('1BxiMVs0XRA5nFMdKvBdBZjg'), document('1BxiMVs0XRA5nFMdKvBdBZjg'), true],
  [document('1BxiMVs0XRA5nFMdKvBdBZjg'), document('7QwErTy4UiOpAsDfGhJkLzXc'), false],
  ['https://www.youtube.com/watch?v=tides', 'youtube.com/watch?v=tides', true],
  ['https://www.youtube.com/watch?v=tides', 'https://www.youtube.com/watch?v=ferries', false],
  ['https://www.youtube.com/watch?v=tides', 'https://www.youtube.com/watch', true],
  [`${document('1BxiMVs0XRA5nFMdKvBdBZjg')}?tab=t.0`, document('1BxiMVs0XRA5nFMdKvBdBZjg'), true],
  ['https://shop.example/sale/?from=mail', 'https://shop.example/sale/', true],
  [document('1BxiMVs0XRA5nFMdKvBdBZjg'), 'docs.google.com/document/d/[redacted]/edit', true],
  [undefined, 'Notes', false],
])('with %s in front, tells whether that is %s', async (url, address, shown) => {
  const deps = {
    userFront: async () => ({ app: 'Safari', url }),
    perception: { capture: {} },
    accessibility: {},
  } as Parameters<typeof createLookReaders>[0]
  expect(await createLookReaders(deps).frontShows(address)).toBe(shown)
})

// The page's own address comes first, then its links. A plain id stays readable. A secret is
// either replaced by a placeholder within the address, or the whole address is left out, as with
// the reset link.
test.each([
  ['https://shop.example/?id=48213', ['https://shop.example/?id=48213', 'https://shop.example/help']],
  ['https://shop.example/reset?token=aB3dE5fG7h', ['https://shop.example/help']],
  [
    'https://shop.example/a?id=1&token=abc',
    ['https://shop.example/a?id=1&token=[hidden-secret]', 'https://shop.example/help'],
  ],
])('returns the links of %s', async (url, links) => {
  const deps = {
    userFront: async () => ({ app: 'Safari', url }),
    browsers: { pageLinks: async () => [{ label: 'Help', url: 'https://shop.example/help' }] },
    perception: { capture: {} },
    accessibility: {},
  } as unknown as Parameters<typeof createLookReaders>[0]
  const found = await createLookReaders(deps).pageLinks(new AbortController().signal)
  expect(found.map((link) => link.url)).toEqual(links)
})

test.each([
  [true, 'capture_failed'],
  [false, 'screen_recording'],
])('tells why there is no picture, with a permission that still holds: %s', async (holds, none) => {
  // The gate is shared by the whole module. It is opened here so that the user's privacy setting
  // is not the reason for the missing picture.
  setPrivacyGate({ screenCapture: true })
  const deps = {
    userFront: async () => ({ app: 'Notes' }),
    perception: {
      // Stays true in both cases. With holds false the reader must still name the permission, so
      // the quiet capture check outweighs this answer. With holds true the reason is the one
      // recorded for the last skipped frame.
      screenRecordingGranted: () => true,
      prefetch: { frameNow: async () => null },
      frames: { lastFrameSkip: () => 'capture_failed' },
      capture: { mayCaptureQuietly: async () => holds },
    },
    accessibility: {},
  } as unknown as Parameters<typeof createLookReaders>[0]
  expect(await createLookReaders(deps).picture('a1')).toEqual({ none })
})
