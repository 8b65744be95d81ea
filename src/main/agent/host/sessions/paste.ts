import { setNewest } from '../../../../shared/util/set-newest.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import { sameAppName } from '../../loop/checks/probe/matching.ts'
import type { SessionHandle } from '../../names/handles.ts'

const FOCUS_WAIT_MS = 80
const PASTE_WAIT_MS = 120
const SENDS_KEPT = 32

type Sent = { ok: boolean; error?: string }

interface PasteDeps {
  intendedRaise(): void
  frontAppName(): Promise<string>
  /** Null for a terminal that does not tell. */
  frontTty(app: string): Promise<string | null>
  pasteText(text: string): Promise<Sent>
  pressKey(key: string): Promise<Sent>
  readClipboard(): Promise<string>
}

const sendKey = ({ tty, sessionId, app }: SessionHandle) => tty ?? sessionId ?? app
const failed = (error: string): Sent => ({ ok: false, error })

/** Sends a line to a terminal that can't be scripted, through the clipboard and the Return key. */
export function createTerminalPaste(deps: PasteDeps) {
  const lastCliSends = new Map<string, { text: string; at: number }>()

  async function isInFront({ app, tty }: SessionHandle): Promise<boolean> {
    if (!sameAppName(await deps.frontAppName(), app)) return false
    return !tty || (await deps.frontTty(app)) === tty
  }

  /** Input goes to whatever is in front, which may by now be a chat. */
  async function sendAfter(
    waitMs: number,
    handle: SessionHandle,
    signal: AbortSignal,
    send: () => Promise<Sent>,
  ) {
    const inFront = (await sleepAbortable(waitMs, signal)) && (await isInFront(handle).catch(() => false))
    if (signal.aborted) return failed('cancelled')
    return inFront ? send().catch((): Sent => ({ ok: false })) : failed('not_in_front')
  }

  async function pasteToTerminal(text: string, handle: SessionHandle, signal: AbortSignal): Promise<Sent> {
    if (signal.aborted) return failed('cancelled')
    deps.intendedRaise()
    const pasted = await sendAfter(FOCUS_WAIT_MS, handle, signal, () => deps.pasteText(text))
    if (!pasted.ok) return failed(pasted.error ?? 'paste_failed')
    const pressed = await sendAfter(PASTE_WAIT_MS, handle, signal, () => deps.pressKey('return'))
    if (!pressed.ok) return failed(pressed.error ?? 'return_failed')
    setNewest(lastCliSends, sendKey(handle), { text, at: Date.now() }, SENDS_KEPT)
    return { ok: true }
  }

  return {
    pasteToTerminal,
    lastSend: (handle: SessionHandle) => lastCliSends.get(sendKey(handle)),

    /** `expected` is what the user approved, and wins over a clipboard that has changed since. */
    async pasteClipboardToTerminal(
      handle: SessionHandle,
      signal: AbortSignal,
      expected?: string,
    ): Promise<Sent> {
      const text = expected || (await deps.readClipboard().catch(() => ''))
      return text.trim() ? pasteToTerminal(text, handle, signal) : failed('empty_clipboard')
    },
  }
}
