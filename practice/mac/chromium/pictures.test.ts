/*
 * Holds the fake screenshots open until the test resolves them, so that calls pile up behind the
 * first one and show which of them share a picture.
 */
import { expect, it } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import type { DevTools } from './devtools.ts'
import { createPictures } from './pictures.ts'
import type { ScreenPage } from './screen-page.ts'

/**
 * Display and screen are equally wide, so `withoutJarn` returns the data uncropped and plain words
 * can stand in for images.
 */
const SCREEN = { x: 0, y: 0, width: 1440, height: 900 }

it('takes one picture for all who ask for the same while another is being taken', async () => {
  const shots: PromiseWithResolvers<{ data: string }>[] = []
  const devtools = {
    send() {
      const shot = Promise.withResolvers<{ data: string }>()
      shots.push(shot)
      return shot.promise
    },
  }
  const screen = { session: 'screen', call: async () => SCREEN }
  const pictures = createPictures(devtools as unknown as DevTools, screen as unknown as ScreenPage)

  const first = pictures.withoutJarn(SCREEN)
  // Once begun, a picture no longer accepts callers, so the next call needs a new one.
  await soon(() => shots).toHaveLength(1)
  const later = [pictures.withoutJarn(SCREEN), pictures.withoutJarn(SCREEN), pictures.whole()]
  for (const [index, data] of ['before', 'after', 'whole'].entries()) {
    await soon(() => shots).toHaveLength(index + 1)
    shots[index]!.resolve({ data })
  }
  expect(await Promise.all([first, ...later])).toEqual(['before', 'after', 'after', 'whole'])
})
