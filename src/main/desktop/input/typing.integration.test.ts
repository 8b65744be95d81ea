/*
 * Types and pastes into apps on a practice Mac, then reads the fields back through the helper's
 * dump to see what really arrived. One set of typing, key, clipboard and focus objects is built
 * before the tests and shared by them. The tests also share the desktop, so their order matters:
 * the second one looks for the note without opening Notes, which the first has left in front.
 * `mac.person` plays the user, and `typing` and `keys` are what is being tested.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { macForTests } from '../../../../practice/mac/mac.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { createClipboard } from '../../../platform/chromium/clipboard.ts'
import type { Clipboard } from '../../../platform/clipboard.ts'
import { createFocusedElementReader } from '../accessibility/focused-element.ts'
import { typingVerdict } from '../accessibility/typing-verdict.ts'
import { FRONT_CHANGED } from '../focus/front-change.ts'
import { createChordGuard } from './chord-guard.ts'
import { inputOnMac } from './input-on-mac.testing.ts'
import { createKeyPresses } from './key-presses.ts'
import { nativePasteboardBridge } from './pasteboard-bridge.ts'
import { createPointer } from './pointer.ts'
import { createTyping } from './typing.ts'

const mac = macForTests()
let typing: ReturnType<typeof createTyping>
let keys: ReturnType<typeof createKeyPresses>
let clipboard: Clipboard
let readFocusedElement: ReturnType<typeof createFocusedElementReader>

beforeAll(async () => {
  const input = await inputOnMac(mac)
  clipboard = createClipboard(mac.person)
  keys = createKeyPresses({
    ...input,
    guardChord: createChordGuard('darwin'),
    snapFrontWindow: async () => ({ ok: false }),
  })
  typing = createTyping({
    ...input,
    clipboard,
    keys,
    bridge: nativePasteboardBridge(input),
    clickAt: createPointer({ ...input, screen: { pointer: () => ({ x: 0, y: 0 }) } }).clickAt,
    // With no known app the terminal check is skipped, so line breaks are not collapsed here.
    getLastUserFrontmostApp: () => null,
    isTerminalTarget: () => false,
  })
  readFocusedElement = createFocusedElementReader({
    ...input,
    focusedElement: input.macBackend().ax.focusedElement,
    readHelper: async (args, options) => (await input.runHelper(args, options)).stdout,
  })
})

/** Where an element of the front app is, and what it holds. */
async function find(tag: string, label: string) {
  // The lookup and its expectation run inside the retried callback, so an element that has not
  // appeared yet fails one attempt instead of yielding undefined.
  return soon.passes(async () => {
    const { elements } = await mac.ask(['dump', '--budget-ms=2000'])
    const found = elements.find(
      (row: { tag: string; label: string }) => row.tag === tag && row.label === label,
    )
    expect(found, label).toBeDefined()
    // The middle of the element is the point to click: x 100 with width 40 gives 120.
    return { at: { x: found.x + found.w / 2, y: found.y + found.h / 2 }, value: found.value as string }
  })
}

const image = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==',
  'base64',
)

test('pastes a sentence into a note, and restores the copied picture or files', async () => {
  await mac.person.call('openApp', { name: 'Notes' })
  const { at } = await find('textarea', 'Note')
  const sentence = 'Bring a lamp – “the small one”.'
  await mac.person.call('copy', { image: image.toString('base64') })
  // The clipboard is read back before the paste, so the later comparison is between two reads of
  // the same kind, not with the source bytes.
  const copied = await clipboard.read()
  expect(await typing.focusAndPaste(at, sentence, { replace: true })).toMatchObject({
    ok: true,
    insertion: { fieldVerified: 'yes', restoredFormats: ['image'] },
    evidence:
      'paste delivered; the field shows the text; clipboard restored. Nothing was sent or submitted by the paste itself.',
  })
  expect((await find('textarea', 'Note')).value).toBe(sentence)
  // Without this check, two clipboard reads that both lack a picture would count as a successful
  // restore.
  expect(copied.image).toBeDefined()
  expect(await clipboard.read()).toEqual(copied)

  const files = ['/Users/practice/one.txt', '/Users/practice/two.txt']
  await mac.person.call('copy', { files })
  expect(await typing.pasteText(sentence)).toMatchObject({ insertion: { restoredFormats: ['files'] } })
  // `pasteText` neither clicks nor selects, so the second sentence lands at the caret, right after
  // the first.
  expect((await find('textarea', 'Note')).value).toBe(sentence + sentence)
  expect((await clipboard.read()).files).toEqual(files)
})

test('types and presses keys', async () => {
  const { at } = await find('textarea', 'Note')
  await typing.focusAndPaste(at, 'Zebra', { replace: true })
  // The leading space, line break, double dash and accented letter are characters that a command
  // line or key mapping could easily distort.
  expect(await typing.typeText(' two\n--three é', { keyDelayMs: 5 })).toMatchObject({ ok: true })
  expect(await keys.pressKeyCombo('cmd+a')).toMatchObject({ ok: true })
  expect(await keys.pressKeyComboOpen('é')).toMatchObject({ ok: true })
  // Only the last letter remains, which proves that cmd+a selected everything typed before it.
  expect((await find('textarea', 'Note')).value).toBe('é')
})

test('stops typing when the user switches to another app', async () => {
  await mac.person.call('openApp', { name: 'Chat' })
  await mac.person.call('openApp', { name: 'Notes' })
  const { at } = await find('textarea', 'Note')
  await typing.focusAndPaste(at, 'Zebra', { replace: true })
  // Not awaited, because the switch must happen meanwhile. The text has 9 × 60 = 540 characters,
  // which at 20 ms each takes over ten seconds.
  const typed = typing.typeText('and then '.repeat(60), { keyDelayMs: 20 })
  // Waits until some text has arrived, so that the switch interrupts typing that is under way, not
  // typing that has yet to begin.
  await soon.passes(async () => expect((await find('textarea', 'Note')).value).toContain('and then'))
  await mac.person.call('openApp', { name: 'Chat' })
  expect(await typed).toEqual({ ok: false, error: FRONT_CHANGED })
})

test('refuses a password field, and keeps the text out of the log', async () => {
  const secret = 'correct horse'
  // The spies are in place before the secret is first used, and they cover three console levels.
  const logs = (['log', 'warn', 'error'] as const).map((level) => vi.spyOn(console, level).mockReturnValue())
  await mac.person.call('openAddress', { address: 'http://account.localhost/' })
  // The page may still move while it loads.
  await soon.passes(async () => {
    await mac.person.call('click', (await find('textfield', 'Password')).at)
    // Click and focus check are retried together, so a click that missed the moving field is
    // repeated at its new position.
    expect(await readFocusedElement()).toMatchObject({ label: 'Password' })
  })
  const page = { host: 'account.localhost', path: '/', ask: '' }
  // Reads the focus anew on each call, so the verdict concerns the field that would receive the
  // keys. A refusal is returned whole and becomes the reply.
  const beforeInput = async () => {
    const verdict = typingVerdict(await readFocusedElement(), 'Browser', page, { appHadTextFocus: true })
    return verdict.ok ? null : verdict
  }
  for (const insert of [typing.typeText, typing.pasteText])
    expect(await insert(secret, { beforeInput })).toMatchObject({ ok: false, reason: 'secure-field' })
  expect(JSON.stringify(logs.flatMap((log) => log.mock.calls))).not.toContain(secret)

  // The field can't be read, but the right password works only if it stayed empty.
  await mac.person.call('typeText', { text: 'lantern' })
  await mac.person.call('click', (await find('textfield', 'E-mail address')).at)
  await mac.person.call('typeText', { text: 'robin@example.com' })
  await mac.person.call('pressKeys', { keys: 'enter' })
  // Had either attempt leaked into the field, "lantern" would have been added to "correct horse"
  // and the sign-in would have failed.
  await soon.passes(async () => expect((await mac.run(['dump'])).stdout).toContain('Welcome back'))
})
