import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { writeLine } from '../../../../src/helper/program/json-lines.ts'
import { type Frame, relativeTo } from '../../../../src/shared/desktop/frame.ts'
import type { ElementSighting, HeldElement } from '../commands/outlines.ts'
import { startSession } from './session.ts'

const WINDOW_EVERY_MS = 25
const ELEMENT_EVERY_MS = 250
const REPEAT_EVERY_MS = 1000

/**
 * Holds the element that the input names, and prints its bounds when they change. Reading the elements is slow on
 * this Mac, so between two reads the element is taken to move with its window.
 */
export async function run(args: string[]): Promise<void> {
  const [input, session] = await Promise.all([text(process.stdin), startSession('watchbounds', args)])
  const { pid } = JSON.parse(input)

  async function ask<Reply>(word: string, request: string): Promise<Reply> {
    const reply = await session.run([word], request)
    if ((reply as { ok?: boolean }).ok === false) throw new Error('The element is gone')
    return reply as Reply
  }

  let retained = false
  try {
    const held = JSON.stringify(await ask<HeldElement>('bounds_hold', input))
    retained = true
    let sighting = await ask<ElementSighting>('bounds_element', held)

    async function readElement(): Promise<never> {
      for (;;) {
        await sleep(ELEMENT_EVERY_MS)
        const before = await ask<Frame>('bounds_window', held)
        const next = await ask<ElementSighting>('bounds_element', held)
        const after = await ask<Frame>('bounds_window', held)
        // A read during a drag has the element and its window at different moments.
        if (before.x === after.x && before.y === after.y) sighting = next
      }
    }

    async function report(): Promise<never> {
      for (let [last, lastAt] = ['', 0]; ; await sleep(WINDOW_EVERY_MS)) {
        const window = await ask<Frame>('bounds_window', held)
        const bbox = sighting.bbox && relativeTo(sighting.bbox, relativeTo(sighting.window, window))
        if (JSON.stringify(bbox) === last && Date.now() - lastAt < REPEAT_EVERY_MS) continue
        last = JSON.stringify(bbox)
        lastAt = Date.now()
        writeLine({ pid, retained, ...(bbox ? { status: 'matched', bbox } : { status: 'hidden' }) })
      }
    }

    await Promise.race([readElement(), report()])
  } catch {
    writeLine({ pid, retained, status: 'unavailable' })
  }
}
