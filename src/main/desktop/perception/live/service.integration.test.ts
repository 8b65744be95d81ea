/*
 * Runs the live perception service against a practice Mac and checks rows, pictures, waiting for
 * quiet, text recognition and the loss of a permission. The tests share one machine and one
 * service and depend on their order: the first starts the stream and opens Notes, the next two
 * work in that window, and the last takes the permission away for good.
 */
import { beforeAll, expect, it } from 'vitest'
import { macForTests } from '../../../../../practice/mac/mac.testing.ts'
import { soon } from '../../../../../tests/soon.testing.ts'
import { actionSettlePolicy } from '../../../../shared/effect-wait/settle-policy.ts'
import { waitForEffect } from '../../../../shared/effect-wait/wait.ts'
import { createHelperChildren } from '../../helper/helper-children.ts'
import { inputOnMac } from '../../input/input-on-mac.testing.ts'
import { mergeElementRows } from '../elements/merge.ts'
import { decodeBase64Image, inspectImageDimensions } from '../images/inspect.ts'
import { createPerceptionService, type PerceptionService } from './service.ts'

const mac = macForTests()
let input: Awaited<ReturnType<typeof inputOnMac>>
let live: PerceptionService

/**
 * Undefined as long as the service holds no snapshot, which the polling callers put up with.
 */
const labels = () => live.read()?.elements.map(({ label }) => label)
/** After a moment in which the whole machine stood still, the stream counts as silent until its next line. */
const settle = (after: number) =>
  soon.passes(async () => {
    // Each retry keeps the same after, so a failed attempt does not move the point from which
    // quiet is judged.
    const result = await live.waitForQuiet({ after, quietMs: 50, maxMs: 20_000 })
    expect(result.status).toBe('quiet')
    return result
  })

beforeAll(async () => {
  input = await inputOnMac(mac)
  // Granted before the service exists, so its helper does not meet a refusal at the start.
  await mac.person.call('setPermission', { permission: 'screen', word: 'granted' })
  live = createPerceptionService({
    ...input,
    ...createHelperChildren(),
    // Stays true even when the last test revokes the permission on the machine itself.
    screenCaptureAllowed: () => true,
    environment: { JARN_EVENT_PERCEPTION: '1' },
  })
  mac.atEnd(live.stop)
})

it('streams the rows and the picture of the front window', async () => {
  live.start()
  await mac.person.call('openApp', { name: 'Notes' })
  await soon(labels).toContain('Note')
  expect(live.front()).toMatchObject({ app: 'Notes' })
  // A single attempt may yield null, for instance before the first usable frame, so each retry
  // reads a new snapshot and asks again.
  const frame = await soon.passes(async () => {
    const frame = await live.read()?.screenshot()
    expect(frame).toBeTruthy()
    return frame!
  })
  // Compares the width in the image's own data with the width that the helper reported.
  expect(inspectImageDimensions(decodeBase64Image(frame.screenshot))).toMatchObject({ width: frame.width })
})

it('settles when nothing has changed, and after typing with the typed text', async () => {
  // Shows that quiet is reached without any change, and gives the typing a still window to begin
  // from.
  await settle(Date.now())
  const { x, y } = live.read()!.elements.find(({ tag }) => tag === 'textarea')!.bbox
  await mac.person.call('click', { x: x + 30, y: y + 30 })
  await mac.person.call('typeText', { text: 'quince' })
  // The text is looked up in the observation that came with the verdict, so quiet must not be
  // reported before the rows have caught up.
  const { observation } = await settle(Date.now())
  expect(observation?.elements.find(({ tag }) => tag === 'textarea')?.value).toContain('quince')
})

it('waits for a dialog that opens a moment after the click', async () => {
  // Lays an invisible layer over Notes that catches the click and adds a labelled button 200 ms
  // later. A wait that ended at the first still moment would miss it.
  const script = `{
    const button = Object.assign(document.createElement('div'), { style: 'position: absolute; inset: 0; z-index: 9' })
    const notes = document.querySelector('[data-app=Notes]')
    const dialog = Object.assign(document.createElement('button'), { textContent: 'Keep this note' })
    button.onclick = () => setTimeout(() => button.append(dialog), 200)
    notes.append(button)
  }`
  await mac.person.call('run', { script })
  // Lets the changes caused by the injected layer pass, so they cannot be taken for the click's
  // effect.
  await settle(Date.now())
  const { x, y } = live.read()!.elements.find(({ tag }) => tag === 'textarea')!.bbox
  // Taken before the click, so that whatever the click causes counts as later.
  const after = Date.now()
  await input.runHelper(['clickat', `${x + 30}`, `${y + 30}`, 'left'])
  // Only a "wake" wait may last long enough for a busy machine.
  const request = {
    ...actionSettlePolicy('click'),
    floorMs: 20_000,
    maxMs: 20_000,
    kind: 'wake',
    after,
  } as const
  expect(await waitForEffect(request, live.effectFeed())).toMatchObject({ status: 'settled' })
  // Read once without polling: a settled wait has to mean that the new row is already held.
  expect(labels()).toContain('Keep this note')
})

it("reads a canvas's text as pixel rows that lie where the canvas is", async () => {
  // The board page is served from the same port as the practice machine's own page.
  const port = await mac.person.call('run', { script: 'location.port' })
  await mac.person.call('runTool', {
    tool: '/usr/bin/open',
    args: [`http://journal.localhost:${port}/board`],
    input: '',
  })
  // Until the address shows up, the held rows may still belong to the window before.
  await soon(() => live.windowFacts()?.url).toContain('/board')
  await soon.passes(async () => {
    const { elements, displayBounds } = live.read()!
    const page = elements.find(({ tag }) => tag === 'webarea')!.bbox
    // The crop limits recognition to the web area, whose place is read anew on each attempt.
    const reply = await live.pixelRows({ crop: page, timeoutMs: 30_000 })
    // Null from a missed pass counts as no pixel rows, so the check below fails and the attempt is
    // repeated.
    const merged = mergeElementRows(elements, reply?.rows ?? [], displayBounds)
    const row = merged.elements.find(({ label }) => label === 'Ferry leaves at noon')
    // The message shows the reply and what covered its rows, which tells a failed recognition from
    // a row lost in merging.
    expect(row, JSON.stringify([reply, merged.coveredBy])).toMatchObject({ source: 'pixel' })
    expect(row!.bbox.y).toBeGreaterThan(page.y)
  })
})

it('reports the missing permission after Screen Recording is revoked', async () => {
  await mac.person.call('setPermission', { permission: 'screen', word: 'denied' })
  // Waits for the helper to be gone, so the request below has to try a new start.
  await soon(live.isRunning).toBe(false)
  const reasons: string[] = []
  // No axRows are given, so the request cannot end early as "ax-rich".
  await live.pixelRows({ onUnavailable: (reason) => reasons.push(reason) })
  // Exact equality also proves that the reason is reported just once.
  expect(reasons).toEqual(['screen-recording-denied'])
})
