/*
 * Puts text into a field on Windows through a ladder of routes that goes down only while nothing
 * can have arrived, because a further try could type the text twice. The order is raw keystrokes
 * for a short text on a canvas or game, a paste into a terminal, the focused field, and then the
 * field at the remembered point. That point is shared state: it is set from outside after a press,
 * and the typing that follows reads it. Failed key presses are worded here too.
 */
import type { Point } from '../../../../../platform/screen.ts'
import { comboParts } from '../../../../../shared/desktop/keys.ts'
import { mapToAppKey } from '../../../../desktop/focus/app-keys.ts'
import { place, typingTimeoutMs } from '../../../../desktop/helper/ax-operations.ts'
import { type AxRunReply, refused } from '../../../../desktop/input/run-reply.ts'
import { writeClipboardForUser } from '../../../../desktop/input/user-copy.ts'
import { isCanvasOrWebGameSurface } from '../../../../safety/gate/facts/surfaces.ts'
import { mayHaveArrived } from '../../toolset/may-have-arrived.ts'
import type { Desktop } from '../deps.ts'

const WIN32_NO_KEYBOARD =
  'input-unavailable: keys cannot be pressed on this computer. Press the control in the app instead.'
const WIN32_COMBO_NO_EQUIVALENT =
  'combo-unsupported: this shortcut has no equivalent on Windows. Use the app’s menu instead.'
const WIN32_MAC_CHORD_NOTE = ' Windows has no cmd key; its shortcuts use ctrl.'
const CLIPBOARD_REFUSAL =
  'clipboard-refused: another app holds the clipboard, so nothing was typed. Wait a moment, then type again.'
const WIN32_TYPE_NEEDS_TARGET =
  'no-focus: no text field has the focus. Click the field first, then type again.'
const EVERY_ROUTE_FAILED =
  ' (every write route at this point failed — AX value, clipboard paste, and synthesized keystrokes; do NOT retry the same type at the same point. Click the exact input line/field first so focus is visibly there, or use the ax tool to type into a named element by [index])'

/**
 * Matches up to 32 printable ASCII characters, the empty text included; a line break, a tab or an
 * accented letter fails it.
 */
const SHORT_PRINTABLE_RE = /^[ -~]{0,32}$/

const clipboardRefused = ({ error = '' }: AxRunReply) => /^clipboard-(?:refused|unavailable|busy)/.test(error)

function win32KeyError(chord: string, { error = '' }: AxRunReply, noLowerRung: boolean): AxRunReply {
  // While a lower rung exists, input-unavailable keeps its bare code, since the keys may still be
  // pressed another way.
  const isUnavailable = error === 'input-unavailable' && noLowerRung
  const text = isUnavailable
    ? WIN32_NO_KEYBOARD
    : error === 'combo-unsupported'
      ? WIN32_COMBO_NO_EQUIVALENT
      : error
  // The note is added to whatever text was chosen: a cmd shortcut that fails as combo-unsupported
  // gets the advice about the menu and then the note on ctrl.
  const isMacChord = comboParts(chord).some((part) => part === 'cmd' || part === 'command')
  return refused(isMacChord ? text + WIN32_MAC_CHORD_NOTE : text)
}

export type WindowsRungs = ReturnType<typeof createWindowsRungs>

/** Types on Windows through UI Automation, before the clipboard and synthesized keys are tried. */
export function createWindowsRungs({ platform, helper, apps, input, perception }: Desktop) {
  let winTypeTarget: Point | undefined
  /** The helper also synthesizes the keys. */
  const noLowerRung = () => !helper.axBinaryPath()

  async function pasteIntoTerminal(text: string): Promise<AxRunReply> {
    // The chord is pressed only once the text is on the clipboard; otherwise ctrl+v would paste
    // what was there before.
    const written = await writeClipboardForUser(text, platform.clipboard)
    return written.ok ? input.pressKeyComboOpen('ctrl+v') : refused(CLIPBOARD_REFUSAL)
  }

  /** Null tells the caller to paste, and then to type key by key. */
  async function win32TypeRung(label: string, text: string): Promise<AxRunReply | null> {
    if (platform.os.name !== 'win32') return null
    const logged = (route: string, reply: AxRunReply) => {
      const outcome = reply.ok ? `ok${reply.method ? ` (${reply.method})` : ''}` : `FAILED: ${reply.error}`
      console.log(`[jarn-desktop] ${label} (${text.length} chars) → ${route} ${outcome}`)
      return reply
    }
    const isShort = SHORT_PRINTABLE_RE.test(text)
    const facts = perception.live.windowFacts()
    // This result is final even when the keystrokes failed, so no other route follows on such a
    // surface.
    if (isShort && facts && isCanvasOrWebGameSurface(facts))
      return logged('raw keystrokes (web game/canvas)', await input.typeText(text))

    // Read once, so that one call keeps to the same field even if another point is remembered
    // while it waits.
    const target = winTypeTarget
    const { name, bundle } = await apps.getFrontmostAppInfo({ quiet: true })
    // A pasted line break would run the command before it.
    if (!target && mapToAppKey(name, bundle) === 'terminal' && !/[\r\n]/.test(text)) {
      const pasted = logged('terminal-focus paste', await pasteIntoTerminal(text))
      if (pasted.ok) return { ok: true, method: 'terminal-paste' }
      if (mayHaveArrived(pasted)) return pasted
    }

    const timeoutMs = typingTimeoutMs(text)
    // Typing into the focus needs no click, so it comes before the remembered point.
    const focused = logged('jarn-ax-win typefocus', await input.runAx(['typefocus', text], timeoutMs))
    if (focused.ok || mayHaveArrived(focused)) return focused
    // The keystrokes were sent but could not be read back. For a short text on a canvas or game,
    // told here by the evidence used as window title, that counts as typed; elsewhere it stays a
    // failure.
    const isUnread = focused.error === 'text-not-applied' && focused.method === 'focus-keystrokes'
    if (isShort && isUnread && isCanvasOrWebGameSurface({ window: focused.evidence }))
      return { ok: true, method: 'focus-keystrokes', via: 'input' }

    const atTarget = target ? await input.runAx(['typeat', ...place(target), text], timeoutMs) : undefined
    const typed = logged('jarn-ax-win', atTarget ?? refused(WIN32_TYPE_NEEDS_TARGET))
    if (typed.ok || mayHaveArrived(typed)) return typed
    // Looks at both attempts: if the first met a held clipboard and no point was remembered, this
    // refusal replaces the one that asks for a click.
    if (clipboardRefused(typed) || clipboardRefused(focused)) return refused(CLIPBOARD_REFUSAL)
    // A mismatch is returned instead of null, so the caller does not paste or type on top of it.
    if (typed.mismatch) return { ...typed, error: [typed.error, typed.evidence].filter(Boolean).join(' — ') }
    if (!noLowerRung()) return null
    // Only these two errors get the advice not to retry; others, such as no-focus, are returned as
    // they are.
    const isExhausted = typed.error === 'ax-failed' || typed.error === 'axvalue-not-applied'
    return isExhausted ? { ...typed, error: typed.error + EVERY_ROUTE_FAILED } : typed
  }

  return {
    win32TypeRung,
    noLowerRung,

    /** Only a text field is remembered: typing at a point clicks there first. */
    winRememberPressPoint(point: Point | undefined): void {
      // Undefined forgets the field, which also opens the terminal paste again.
      winTypeTarget = point
    },

    /** Where the text field lies that was clicked last. */
    pressedField: () => winTypeTarget,

    /** Words the failure of a key press for the model. */
    keyResult: (chord: string, reply: AxRunReply): AxRunReply =>
      reply.ok || platform.os.name !== 'win32' ? reply : win32KeyError(chord, reply, noLowerRung()),
  }
}
