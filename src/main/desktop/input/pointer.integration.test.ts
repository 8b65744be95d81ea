/*
 * Drives both pointers against a practice Mac and reads the effects back from it: where the
 * pointer is, whether the note has the focus and how much of its text is selected. The tests share
 * one Mac and one `cancel`, so a test that stops the input must rearm it before the next one acts.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, test } from 'vitest'
import { macForTests } from '../../../../practice/mac/mac.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import type { Point } from '../../../platform/screen.ts'
import type { InputCancel } from './input-cancel.ts'
import { inputOnMac } from './input-on-mac.testing.ts'
import { createTargetedPointer } from './pid-click.ts'
import { createPointer } from './pointer.ts'

const mac = macForTests()
let pointer: ReturnType<typeof createPointer>
let targeted: ReturnType<typeof createTargetedPointer>
let cancel: InputCancel

beforeAll(async () => {
  const input = await inputOnMac(mac)
  cancel = input.cancel
  // The fixed start point matters to glides alone, and no test here glides.
  pointer = createPointer({ ...input, screen: { pointer: () => ({ x: 0, y: 0 }) } })
  targeted = createTargetedPointer({ ...input, perform: input.routes.perform })
  await mac.person.call('openApp', { name: 'Notes' })
})

/**
 * Asks the practice Mac for the position, so that a move is confirmed independently of the
 * pointer's own reply.
 */
const pointerAt = async (): Promise<Point> =>
  (await mac.person.call('join', { pid: process.pid })).state.pointer

/** Where the note's text is, and how much of it is selected. */
const note = () =>
  mac.person.call('run', {
    script: `(() => {
      const field = document.querySelector('[data-app=Notes] textarea')
      const { x, y } = field.getBoundingClientRect()
      const selected = field.selectionEnd - field.selectionStart
      return { x: x + 20, y: y + 20, focused: document.activeElement === field, selected }
    })()`,
  }) as Promise<Point & { focused: boolean; selected: number }>

test('clicks with the pointer, and without it', async () => {
  const { x, y } = await note()
  expect(await targeted.hitAt({ x, y })).toMatchObject({ role: 'AXTextArea' })
  // Taken before the targeted clicks and compared after both, since neither the accepted click nor
  // the unsupported one may move the user's pointer.
  const before = await pointerAt()
  const row = (await mac.person.call('run', {
    script: `document.querySelector('[data-app=Notes] [role=row]').getBoundingClientRect().toJSON()`,
  })) as Point
  const onRow = { x: row.x + 20, y: row.y + 10 }
  expect(await targeted.pidClickAt(onRow, 'left')).toMatchObject({ ok: true, cursorMoved: false })
  // In a longer text, the place of the click matters.
  expect(await targeted.pidClickAt({ x, y }, 'left')).toMatchObject({ error: 'pid-click-unsupported' })
  expect(await pointerAt()).toEqual(before)

  expect(await pointer.clickAt({ x, y })).toMatchObject({ ok: true, hit: { role: 'axtextarea' } })
  expect([await pointerAt(), (await note()).focused]).toEqual([{ x, y }, true])
})

/** Selected text would be dragged away instead. */
async function noteWithoutSelection() {
  const { x, y } = await note()
  // The click collapses a selection left by an earlier test. It also leaves the pointer 80 below
  // the start, which the drag test relies on. The note is then read again for its new state.
  await pointer.clickAt({ x: x + 300, y: y + 80 })
  return note()
}

test('halts the pointer on a stop in mid-drag, and drags no further', async () => {
  const { x, y } = await noteWithoutSelection()
  const end = { x: x + 380, y: y + 60 }
  // Even legs are the start and odd legs the end, so the path begins at `from`, finishes at `to`
  // and is long enough to be stopped midway.
  const path = Array.from({ length: 60 }, (_, leg) => (leg % 2 ? end : { x, y }))
  const drag = pointer.dragTo({ x, y }, end, path)
  // The pointer waits at y + 80 and the drag's end is at y + 60, so a smaller y means that the
  // drag is under way.
  await soon.passes(async () => expect((await pointerAt()).y).toBeLessThan(end.y))
  cancel.cancelSynthInput()
  expect(await drag).toEqual({ ok: false, error: 'aborted' })

  // The helper's last step may still be in flight; the whole drag would take 15 s.
  await soon.passes(async () => {
    const halted = await pointerAt()
    await sleep(300)
    expect(await pointerAt()).toEqual(halted)
  })
  // With the button still down, these moves would stretch or shrink the selection. An unchanged
  // length shows that it was released.
  const { selected } = await note()
  for (const to of [
    { x: x + 300, y },
    { x, y },
  ]) {
    await mac.person.call('movePointer', to)
    expect((await note()).selected).toBe(selected)
  }
  cancel.rearmSynthInput()
})

test('releases a held button on a stop', async () => {
  const { x, y } = await noteWithoutSelection()
  expect(await pointer.mouseDownAt({ x, y })).toMatchObject({ ok: true })
  await pointer.moveMouseTo({ x: x + 100, y })
  const { selected } = await note()
  // Without a selection here the last check would prove nothing, because the button might not have
  // been held at all.
  expect(selected).toBeGreaterThan(0)
  cancel.cancelSynthInput()
  // Rearmed at once, so that the next move is carried out. Moving back to the start with the
  // button down would shrink the selection.
  cancel.rearmSynthInput()
  await pointer.moveMouseTo({ x, y })
  expect((await note()).selected).toBe(selected)
})
