/*
 * Sends made-up pointer and key events to a button in a real document and checks what the drag
 * code reports back. A shared helper builds the button, binds a drag and logs movements and the
 * way it ended, in order. Movement is handed over once a frame or at the end of the drag, so some
 * tests wait for a frame and others end the drag to get the rest.
 */
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { bindDrag, createDragSession, type DragOptions } from './drag.ts'

/**
 * The listeners sit on the document, so the events must bubble. A mouse move with no button held
 * would count as a release.
 */
const pointer = (type: string, clientX = 0, init: PointerEventInit = {}) =>
  new PointerEvent(type, {
    pointerId: 1,
    pointerType: 'mouse',
    buttons: 1,
    clientX,
    bubbles: true,
    cancelable: true,
    ...init,
  })
const frame = () => new Promise(requestAnimationFrame)

function drag(options: DragOptions) {
  document.body.innerHTML = '<button type="button">Drag</button>'
  const el = document.querySelector('button')!
  // The browser captures only pointers that it has made itself.
  el.setPointerCapture = () => {}
  const log: unknown[] = []
  bindDrag(el, pointer('pointerdown'), {
    onMove: ({ movementX }) => log.push(movementX),
    onEnd: (_event, canceled) => log.push(canceled ? 'canceled' : 'ended'),
    ...options,
  })
  return { el, log }
}

it('starts beyond its threshold, and adds up the moves of a frame', async () => {
  const { el, log } = drag({ threshold: 5 })
  el.dispatchEvent(pointer('pointermove', 3))
  await frame()
  expect(log).toEqual([])
  // The move to 3 stayed below the threshold and was not counted, so the sum is 10 + 4 + 6 = 20,
  // delivered once.
  for (const x of [10, 14, 20]) el.dispatchEvent(pointer('pointermove', x))
  await frame()
  el.dispatchEvent(pointer('pointerup', 20))
  expect(log).toEqual([20, 'ended'])
})

it('is canceled by Escape, and drops the click of the later release', async () => {
  const { el, log } = drag({ cancelOnEscape: true })
  let keys = 0
  let clicks = 0
  el.addEventListener('keydown', () => (keys += 1))
  el.addEventListener('click', () => (clicks += 1))
  el.dispatchEvent(pointer('pointermove', 30))
  el.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
  // Ending the drag delivers the waiting 30 first, without a frame.
  expect(log).toEqual([30, 'canceled'])
  el.dispatchEvent(pointer('pointerup', 30))
  el.click()
  expect([keys, clicks]).toEqual([0, 0])
  // By the next timer the click guard is gone, so a real click counts again.
  await new Promise((resolve) => setTimeout(resolve))
  el.click()
  expect(clicks).toBe(1)
})

it('frees a pointer that is locked only after the drag has ended', async () => {
  const { el } = drag({ lock: true })
  const exit = vi.spyOn(document, 'exitPointerLock').mockImplementation(() => {})
  const locked = vi.spyOn(document, 'pointerLockElement', 'get').mockReturnValue(null)
  // The lock arrives a frame late, after the release below, so only the check after the request
  // can free it.
  el.requestPointerLock = async () => {
    await frame()
    locked.mockReturnValue(el)
  }
  el.dispatchEvent(pointer('pointermove', 30))
  el.dispatchEvent(pointer('pointerup', 30))
  await soon(() => exit.mock.calls.length).toBe(1)
  vi.restoreAllMocks()
})

it('leaves a refused press alone, and takes the next one', () => {
  const { el } = drag({ onStart: () => false })
  const session = createDragSession()
  const down = pointer('pointerdown')
  const taps: string[] = []
  session.startOnMove(el, down, { pick: () => undefined, onTap: () => taps.push('tap') })
  // A touch press is used because another mouse press would cancel the waiting one and be
  // accepted.
  expect(session.accepts(pointer('pointerdown', 0, { pointerType: 'touch' }))).toBe(false)
  el.dispatchEvent(pointer('pointerup'))
  expect(taps).toEqual(['tap'])
  session.start(el, down, { onStart: () => false })
  // With `onStart` given, the drag asks at the first move, and the refusal frees the session.
  el.dispatchEvent(pointer('pointermove', 20))
  expect(session.accepts(pointer('pointerdown', 0, { pointerType: 'touch' }))).toBe(true)
})
