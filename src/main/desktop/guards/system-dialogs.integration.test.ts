/*
 * Runs the reader, the classifier, the tracker and the pointer together on a test Mac. A click
 * goes to Notes while the screen is clear; then Chat raises an alert, which must block the next
 * click and stay open until the person answers it. After that, clicks pass again.
 */
import { beforeAll, expect, test } from 'vitest'
import { macForTests } from '../../../../practice/mac/mac.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { inputOnMac } from '../input/input-on-mac.testing.ts'
import { createPointer } from '../input/pointer.ts'
import { SelfSurfaceTracker, systemDialogVerdict } from './self-caused.ts'
import { classifySystemDialog } from './system-dialogs.ts'
import { createSystemModalReader, type SystemModalReader } from './system-modal.ts'

const mac = macForTests()
const surfaces = new SelfSurfaceTracker()
let pointer: ReturnType<typeof createPointer>
let reader: SystemModalReader

beforeAll(async () => {
  const input = await inputOnMac(mac)
  pointer = createPointer({ ...input, screen: { pointer: () => ({ x: 0, y: 0 }) } })
  reader = createSystemModalReader({
    ...input,
    getFrontmostAppInfo: () => mac.ask(['frontapp']),
    listWindows: async () => ({ windows: [] }),
    readDesktopState: async () => ({ applicable: false }),
  })
  await mac.person.call('openApp', { name: 'Notes' })
})

const dialogNow = async () =>
  classifySystemDialog(await reader.readSystemModal({ fresh: true }), { input: true })

/** Clicks as a run does: only while no dialog is in front. */
async function click() {
  const dialog = await dialogNow()
  if (dialog) return { ok: false, dialog, guard: systemDialogVerdict(dialog, surfaces.selfCaused(dialog)) }
  // Reached only without a dialog. The screen is noted as clear before the pass, and the input
  // after its dispatch, because the tracker rejects any other order.
  surfaces.noteClear()
  surfaces.notePass()
  const reply = await pointer.clickAt({ x: 400, y: 300 })
  // A plain click is no opener, so only an alert of Notes could be attributed to it.
  surfaces.noteInput(false, ['practice.notes', 'Notes'])
  return reply
}

test('blocks the next click when another application raises an alert, and leaves the alert open', async () => {
  expect(await click()).toMatchObject({ ok: true })
  // Not awaited here, because the call settles when a button is pressed, which happens further
  // down.
  const answer = mac.person.call('showAlert', {
    app: 'Chat',
    message: 'Mara calls',
    buttons: ['Answer', 'Later'],
  })
  await soon.passes(async () => expect(await dialogNow()).not.toBeNull())

  expect(await click()).toMatchObject({
    ok: false,
    dialog: { kind: 'alert', owner: 'Chat', title: 'Mara calls' },
    guard: { cause: 'system', undo: null, handBack: true, waitFor: { owner: 'Chat' } },
  })
  expect(await dialogNow()).toMatchObject({ title: 'Mara calls' })

  // The person answers it.
  const script = `[...document.querySelectorAll('.alert-buttons button')].find((each) => each.textContent === 'Later').click()`
  await mac.person.call('run', { script })
  // "Later" is the second button, so its index is 1.
  expect(await answer).toBe(1)
  expect(await click()).toMatchObject({ ok: true })
})
