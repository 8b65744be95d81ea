import type { Clipboard, Clips } from '../../../platform/clipboard.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { pause } from '../../../shared/util/pause.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { withClipboardBorrow } from './clipboard-borrow.ts'
import type { PasteReceipt } from './paste-receipt.ts'
import type { PasteboardBridge, PasteboardState } from './pasteboard-bridge.ts'

/** Applications read the clipboard some time after the keys. */
const PASTE_SETTLE_MS = 500
const PASTE_SETTLE_POLL_MS = 40
/** Measured from the key press, for an application that hasn't shown the text yet. */
const SLOW_CONSUME_MAX_MS = 2500
const SLOW_CONSUME_POLL_MS = 150

const FORMS = ['text', 'html', 'rtf', 'image'] as const

/** The macOS names of the formats that are restored. */
const KEPT_NATIVE_TYPES = new Set([
  'public.utf8-plain-text',
  'public.utf16-plain-text',
  'public.utf16-external-plain-text',
  'com.apple.traditional-mac-plain-text',
  'NSStringPboardType',
  'public.html',
  'Apple HTML pasteboard type',
  'public.rtf',
  'NeXT Rich Text Format v1.0 pasteboard type',
  'public.png',
  'Apple PNG pasteboard type',
  'public.tiff',
  'NeXT TIFF v4.0 pasteboard type',
  'public.file-url',
  'NSFilenamesPboardType',
  'com.apple.icns',
])
/** Aliases of other types. */
const ALIAS_TYPE = /^(?:dyn\.|CorePasteboardFlavorType )/

function nativeTypesLossy(types: readonly string[] = []): boolean {
  return types.some((type) => !KEPT_NATIVE_TYPES.has(type) && !ALIAS_TYPE.test(type))
}

/** Whether the text appeared in the field between two checks. */
function fieldVerdict(
  before: PasteboardState | null,
  now: PasteboardState | null,
): PasteReceipt['fieldVerified'] {
  if (!now || now.field === 'unreadable') return 'unreadable'
  if (now.field === 'absent') return 'no'
  if (before?.field === 'absent') return 'yes'
  const grown = before?.field === 'contains' && now.occurrences! > before.occurrences!
  return grown ? 'yes' : 'unproven'
}

interface PasteDeps {
  clipboard: Clipboard
  bridge: PasteboardBridge
  /** Presses the paste shortcut. Rejects when it wasn't sent. */
  pressPaste(): Promise<void>
  /** Asked right before the clipboard is written. A text refuses the paste. */
  refusal(): string | undefined
}

interface PasteResult {
  ok: boolean
  error?: string
  receipt: PasteReceipt
}

type ClipboardSnapshot = Clips & { lossy?: boolean }

const notWritten = (error: string): PasteResult => ({
  ok: false,
  error,
  receipt: {
    inputDispatched: 'no',
    clipboardConsumed: 'unknown',
    fieldVerified: 'unreadable',
    clipboardRestore: 'not-written',
  },
})

/** Pastes the text, then restores the user's clipboard unless they have copied something else since. */
export const runPasteTransaction = (text: string, deps: PasteDeps): Promise<PasteResult> =>
  withClipboardBorrow(() => pasteOnce(text, deps))

async function pasteOnce(text: string, deps: PasteDeps): Promise<PasteResult> {
  const { clipboard, bridge } = deps
  const field = { fieldText: text }
  let kept: ClipboardSnapshot
  let before: PasteboardState | null
  try {
    before = await bridge.state({ ...field, types: true })
    // Last, because a slow application delays the state, and the user may copy something meanwhile.
    kept = await clipboard.read()
    const refusal = deps.refusal()
    if (refusal) return notWritten(refusal)
    await clipboard.writeText(text)
  } catch (error) {
    return notWritten(messageOf(error) || 'clipboard-write-failed')
  }

  const owning = bridge.state()
  const pressedAt = performance.now()
  const error = await deps.pressPaste().then(
    () => undefined,
    (failure) => messageOf(failure) || 'paste-failed',
  )

  let current = null as PasteboardState | null
  const verdict = () => fieldVerdict(before, current)
  // A stop does not shorten this wait: an application that has yet to paste would get the restored content.
  async function lookAgain(afterMs: number, deadline: number): Promise<void> {
    await pause(Math.min(afterMs, deadline - performance.now()))
    const leftMs = deadline - performance.now()
    if (leftMs > 0) current = (await settledWithin(bridge.state(field), leftMs, null)) ?? current
  }

  const settledAt = performance.now() + PASTE_SETTLE_MS
  if (!before || before.field === 'unreadable') await pause(PASTE_SETTLE_MS)
  else
    while (verdict() !== 'yes' && performance.now() < settledAt)
      await lookAgain(PASTE_SETTLE_POLL_MS, settledAt)

  const owned = await owning
  if (verdict() !== 'yes') current = (await bridge.state(field)) ?? current
  const count = (owned ?? current)?.changeCount
  // Where the count after the write is unknown, that write must be the only change since the first check.
  const proven = owned || (current ? current.changeCount - 1 === before?.changeCount : !before)
  const isOurs = async () => (!current || current.changeCount === count) && holds(clipboard, text)

  // Also after a failed key press, which may have been delivered anyway.
  const givenUpAt = pressedAt + SLOW_CONSUME_MAX_MS
  const mayStillPaste = () =>
    ['no', 'unproven'].includes(verdict()) && performance.now() + SLOW_CONSUME_POLL_MS <= givenUpAt
  while (mayStillPaste() && (await isOurs())) await lookAgain(SLOW_CONSUME_POLL_MS, givenUpAt)

  const receipt: PasteReceipt = {
    inputDispatched: error === undefined ? 'yes' : 'unknown',
    clipboardConsumed: verdict() === 'yes' ? 'yes' : 'unknown',
    fieldVerified: verdict(),
    clipboardRestore: 'ownership-unproven',
    ...((kept.lossy || nativeTypesLossy(before?.types)) && { lossy: true }),
    settleMs: Math.round(performance.now() - pressedAt),
    ...(!owned && { ownership: 'text-only' }),
  }
  if (!(await isOurs())) receipt.clipboardRestore = 'user-copied'
  else if (proven) Object.assign(receipt, await restoreClipboard(clipboard, kept))
  return error === undefined ? { ok: true, receipt } : { ok: false, error, receipt }
}

/** Whether the clipboard still holds the text, allowing for Windows line endings. */
async function holds(clipboard: Clipboard, text: string): Promise<boolean> {
  const held = await clipboard.readText().catch(() => null)
  return held?.replaceAll('\r\n', '\n') === text.replaceAll('\r\n', '\n')
}

async function restoreClipboard(
  clipboard: Clipboard,
  { lossy: _, ...clips }: ClipboardSnapshot,
): Promise<Pick<PasteReceipt, 'clipboardRestore' | 'restoredFormats'>> {
  try {
    await clipboard.write(clips)
    const forms = FORMS.filter((form) => clips[form] !== undefined)
    return { clipboardRestore: 'restored', restoredFormats: clips.files ? ['files'] : forms }
  } catch (error) {
    console.warn('[jarn-input] what the user had copied could not be put back:', error)
    return { clipboardRestore: 'failed' }
  }
}
