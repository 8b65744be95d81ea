/*
 * Mounts the character in a browser and plays both of its partners: a fake bridge stands in for
 * the island's events, and a message port takes the place of the frame's window. A spy records
 * what the component posts to that port and answers pings at once. The tests then push events in
 * through the bridge or the pill and read the recorded messages, polling where effects and
 * animation frames need time.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { installFakeBridge } from '../../shared/bridge/fake-bridge.testing.ts'
import { EXPRESSION } from '../../shared/character/messages.ts'
import { CHECK_AFTER_SHOW_MS, PING_TIMEOUT_MS, REMOUNT_CAP } from './liveness.ts'
import { NotchJarn } from './notch-jarn.tsx'
import { JarnGlyph, NotchJarnSlot } from './slot.tsx'

afterEach(() => void vi.useRealTimers())

const onFilesDropped = vi.fn()

const Pill = ({ card = false }) => (
  <div data-testid="pill" style={{ position: 'relative', width: 300, height: 100, padding: 20 }}>
    <div className="notch-view">
      <NotchJarnSlot />
      {card && <JarnGlyph expression={EXPRESSION.happy} />}
    </div>
    <NotchJarn view={{ mode: 'question' }} onScreen onFilesDropped={onFilesDropped} />
  </div>
)

/**
 * Resolves once the frame has been told to animate, which means that it has loaded and that the
 * character is seated, so a test can act on it straight away.
 */
async function mountCharacter() {
  const bridge = installFakeBridge()
  const screen = await render(<Pill />)
  // The test plays the frame page.
  const page = new MessageChannel().port1
  // While false, the pong carries a nonce that no ping used. The liveness check ignores such a
  // pong, so the ping's timeout runs out as if the frame were silent.
  const pongs = { areRight: true }
  const posted = vi.spyOn(page, 'postMessage').mockImplementation((ping) => {
    if (ping.type !== 'jarn-pose-ping') return
    const nonce = pongs.areRight ? ping.nonce : 'of another check'
    const data = { type: 'jarn-pose-pong', nonce, alive: true }
    dispatchEvent(new MessageEvent('message', { data, source: page }))
  })
  const frame = () => screen.container.querySelector('iframe')!
  // The window is swapped before the load event, because loading makes the component send its
  // state to the frame. A remounted iframe is a new element and needs this again.
  function load() {
    Object.defineProperty(frame(), 'contentWindow', { value: page, configurable: true })
    frame().dispatchEvent(new Event('load'))
  }
  const sent = (type: string) =>
    posted.mock.calls.map(([message]) => message).filter((each) => each.type === type)
  // Messages carry only some of the properties, so they are merged in the order sent and the
  // latest value of each one wins.
  const properties = () => Object.assign({}, ...sent('jarn-notch-set'))
  load()
  await soon(() => sent('jarn-pose-animate').at(-1)?.on).toBe(true)
  return { bridge, screen, frame, load, sent, properties, pongs }
}

it("hops to a card's slot and takes its face", async () => {
  const { screen, frame, sent, properties } = await mountCharacter()
  expect(properties().expression).toBe(EXPRESSION.asking)
  await screen.rerender(<Pill card />)
  const middleOf = (element: Element) =>
    element.getBoundingClientRect().x + element.getBoundingClientRect().width / 2
  const slot = screen.container.querySelector('[data-jarn-priority]')!
  await soon(() => middleOf(frame())).toBeCloseTo(middleOf(slot), 0)
  await soon(() => properties().expression).toBe(EXPRESSION.happy)
  // Taking the very first slot plays nothing, so the one hop comes from the move to the card.
  expect(sent('jarn-notch-play').map(({ name }) => name)).toEqual(['hop'])
})

it('looks toward the pointer, and ahead again when it has gone', async () => {
  const { bridge, sent, properties } = await mountCharacter()
  await soon(() => {
    // The eyes soon leave a pointer that rests.
    bridge.emit(IPC_DOMAIN.island, 'island:cursor', { x: 900, y: 0 })
    return sent('jarn-notch-set').some(({ lookX, tracking }) => tracking && lookX > 20)
  }).toBe(true)
  bridge.emit(IPC_DOMAIN.island, 'island:cursor', null)
  await soon(properties).toMatchObject({ lookX: 0, lookY: 0, tracking: false })
})

it('is hungry while files are over the pill or its children, and eats what is dropped', async () => {
  const { screen, sent, properties } = await mountCharacter()
  const dataTransfer = new DataTransfer()
  dataTransfer.items.add(new File(['x'], 'notes.txt'))
  const pill = screen.getByTestId('pill').element()
  // Two enters and one leave take the depth to 2 and back to 1, as when the pointer passes onto a
  // child, so the character is still hungry.
  for (const type of ['dragenter', 'dragenter', 'dragleave'])
    pill.dispatchEvent(new DragEvent(type, { dataTransfer }))
  await soon(() => properties().hungry).toBe(true)
  // This drop carries no files and must be ignored. If it counted, there would be two meals and
  // two callbacks.
  pill.dispatchEvent(new DragEvent('drop', { dataTransfer: new DataTransfer() }))
  pill.dispatchEvent(new DragEvent('drop', { dataTransfer }))
  await soon(() => properties().hungry).toBe(false)
  expect(sent('jarn-notch-play').map(({ name }) => name)).toEqual(['eat'])
  expect(onFilesDropped).toHaveBeenCalledOnce()
})

it('keeps a frame that answers, and replaces a silent one up to the cap', async () => {
  const { bridge, screen, frame, load, pongs } = await mountCharacter()
  async function survivesCheck(answers: boolean) {
    const before = frame()
    // Only the timeouts are faked. They must be in place before the island opens, since that event
    // schedules the check. The dates stay real, so the remounts all fall within the cap's window.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    bridge.emit(IPC_DOMAIN.island, 'island:opened')
    pongs.areRight = answers
    vi.advanceTimersByTime(CHECK_AFTER_SHOW_MS + PING_TIMEOUT_MS)
    pongs.areRight = true
    vi.useRealTimers()
    // Rendering again applies a pending remount, so that the load below reaches the new iframe.
    await screen.rerender(<Pill />)
    load()
    return frame() === before
  }
  expect(await survivesCheck(true)).toBe(true)
  for (let count = 0; count < REMOUNT_CAP.count; count++) expect(await survivesCheck(false)).toBe(false)
  // With a cap of 3, the fourth silent check leaves the frame where it is.
  expect(await survivesCheck(false)).toBe(true)
})
