import type { ElementActions, Elements } from '../../program/back.ts'
import { type Command, pointOf, Refusal, readOptions, shows } from '../../program/commands/command.ts'
import { hitOf } from '../../program/commands/elements.ts'

const FOCUS_MS = 300

const PRESSED = new Set([
  ...['button', 'checkbox', 'disclosuretriangle', 'link', 'menubutton', 'menuitem'],
  ...['popupbutton', 'radio', 'switch', 'tab'],
])
/** In a longer text, the place of the click matters. */
const FOCUSED = new Set(['combobox', 'textfield'])

/**
 * Clicks without the user's pointer, by what the click would do to the element. Refuses where it can't know that, and
 * Jarn then uses the pointer.
 */
export const createQuietClick =
  (elements: Elements, { act }: ElementActions): Command =>
  async ({ args, signal }) => {
    const { options, rest } = readOptions(args)
    const at = pointOf(rest)
    const found = await elements.at(at)
    const isPlainClick = (rest[2] ?? 'left') === 'left' && !options.mods
    const action = PRESSED.has(found?.tag ?? '')
      ? 'press'
      : FOCUSED.has(found?.tag ?? '')
        ? 'focus'
        : undefined
    if (!found || !action || !isPlainClick) throw new Refusal('pid-click-unsupported')
    await act(at, { kind: action })
    const hasFocus = async () => (await elements.focused())?.id === found.id
    if (action === 'focus' && !(await shows(hasFocus, FOCUS_MS, signal)))
      throw new Refusal('pid-click-unsupported')
    const { pid, window: windowId } = found
    return { ok: true, method: `ax-${action}`, pid, windowId, cursorMoved: false, hit: hitOf(found) }
  }
