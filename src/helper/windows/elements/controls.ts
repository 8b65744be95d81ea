import type { Frame, Point } from '../../../shared/desktop/frame.ts'
import { VALUE_MAX } from '../../../shared/desktop/helper/value-max.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { Kind } from '../../program/element-kind.ts'
import type { OpenWindows } from '../desktop/open-windows.ts'
import type { WindowsApi } from '../system/api.ts'
import { packPoint, RECT_SIZE, type Rect, readRect } from '../system/places.ts'
import type { ElementSource, SeenElement } from './element.ts'
import { KINDS } from './kinds.ts'
import { plainLabel } from './plain-label.ts'

const STYLE = -16
const SET_TEXT = 0x0c
const GET_TEXT = 0x0d
const GET_SELECTION = 0xb0
const GET_CHECK = 0xf0
const CLICK = 0xf5
const ABORT_IF_HUNG = 2
/** How long a program may take to answer for one control. */
const ANSWER_MS = 250

const GUI_THREAD_INFO_SIZE = 72
const FOCUS_AT = 16
const BYTES_A_UNIT = 2

const BUTTON_KIND = 0x0f
const MULTI_LINE = 4
const PASSWORD = 0x20
const READ_ONLY = 0x800

/** By the kind in a button's style. */
const BUTTON_KINDS: Record<number, Kind> = {
  2: KINDS.checkbox,
  3: KINDS.checkbox,
  5: KINDS.checkbox,
  6: KINDS.checkbox,
  4: KINDS.radio,
  9: KINDS.radio,
  // The frame around a group, which has a title.
  7: KINDS.text,
}
const DEFAULT_BUTTON = 1

function kindOf(className: string, style: number): Kind | undefined {
  const name = className.toLowerCase()
  if (name === 'button') return BUTTON_KINDS[style & BUTTON_KIND] ?? KINDS.button
  if (name === 'static') return KINDS.text
  if (name === 'combobox') return KINDS.combobox
  if (name !== 'edit' && !name.startsWith('richedit')) return undefined
  if (style & PASSWORD) return KINDS.password
  return style & MULTI_LINE ? KINDS.textArea : KINDS.textField
}

interface ControlsDeps {
  api: WindowsApi
  windows: Pick<OpenWindows, 'classOf' | 'front' | 'pidOf' | 'isHung'>
  toPixels(point: Point): Point
  toPoints(bounds: Rect): Frame
}

interface Controls extends ElementSource {
  /** What is selected in the focused field, if that is a classic control; never a password. */
  selectedText(): Promise<string>
}

/** Reads the classic controls, which are windows of their own with a text, where the system gives no element tree. */
export function createControls({ api, windows, toPixels, toPoints }: ControlsDeps): Controls {
  /** Throws when the program doesn't answer. */
  function send(control: number, message: number, wParam = 0, lParam: Buffer | null = null): number {
    const result: [number | null] = [null]
    if (!api.SendMessageTimeoutW(control, message, wParam, lParam, ABORT_IF_HUNG, ANSWER_MS, result))
      throw new Refusal('not-responding')
    return result[0] ?? 0
  }

  function textOf(control: number): string {
    const text = Buffer.alloc((VALUE_MAX + 1) * BYTES_A_UNIT)
    return text.toString('utf16le', 0, send(control, GET_TEXT, VALUE_MAX + 1, text) * BYTES_A_UNIT)
  }

  function focusOf(window: number): number {
    const info = Buffer.alloc(GUI_THREAD_INFO_SIZE)
    info.writeUInt32LE(GUI_THREAD_INFO_SIZE)
    const thread = api.GetWindowThreadProcessId(window, [null])
    return api.GetGUIThreadInfo(thread, info) ? Number(info.readBigInt64LE(FOCUS_AT)) : 0
  }

  /** `before` is the label that stands before the control. */
  function read(control: number, before = ''): SeenElement | undefined {
    const style = api.GetWindowLongPtrW(control, STYLE)
    const kind = kindOf(windows.classOf(control), style)
    if (!kind) return undefined
    const isField = kind.tag === 'textfield' || kind.tag === 'textarea'
    const hasValue = isField || kind.tag === 'combobox'
    const secure = kind === KINDS.password
    const text = secure ? '' : textOf(control)
    const bounds = Buffer.alloc(RECT_SIZE)
    api.GetWindowRect(control, bounds)
    const enabled = api.IsWindowEnabled(control) !== 0
    const isToggle = kind === KINDS.checkbox || kind === KINDS.radio
    const state = isToggle ? send(control, GET_CHECK) : 0
    return {
      id: String(control),
      kind,
      label: plainLabel(hasValue ? before : text),
      ...(hasValue && !secure ? { value: text } : {}),
      frame: toPoints(readRect(bounds)),
      pid: windows.pidOf(control),
      enabled,
      focused: control === focusOf(control),
      editable: isField && enabled && !(style & READ_ONLY),
      secure,
      visible: true,
      facts: {
        ...(isToggle && { checked: state === 2 ? 'mixed' : state === 1 }),
        ...(kind === KINDS.button && (style & BUTTON_KIND) === DEFAULT_BUTTON && { isDefault: true }),
      },
    }
  }

  function readOrNothing(control: number): SeenElement | undefined {
    try {
      return control && !windows.isHung(control) ? read(control) : undefined
    } catch {
      return undefined
    }
  }

  const controlAt = (point: Point) => api.WindowFromPoint(packPoint(toPixels(point)))

  return {
    async readWindow(window, budgetMs) {
      const elements: SeenElement[] = []
      if (windows.isHung(window)) return { elements, partial: true }
      const controls: number[] = []
      api.EnumChildWindows(
        window,
        (control) => {
          if (api.IsWindowVisible(control)) controls.push(control)
          return 1
        },
        0,
      )
      const deadline = performance.now() + budgetMs
      try {
        for (const control of controls) {
          if (performance.now() > deadline) return { elements, partial: true }
          // The field within a combo box follows it.
          const before = elements.at(-1)
          const names = before && ['text', 'combobox'].includes(before.kind.tag)
          const element = read(control, names ? before.label : '')
          if (element) elements.push(element)
        }
        return { elements, partial: false }
      } catch {
        return { elements, partial: true }
      }
    },
    focused: async () => readOrNothing(focusOf(windows.front())),
    // A control has no others within it.
    around: async (point) => [readOrNothing(controlAt(point)) ?? []].flat(),
    async selectedText() {
      const control = focusOf(windows.front())
      const field = readOrNothing(control)
      if (!field || field.value === undefined) return ''
      // To a rich field the end of a line is one character, though its text has two.
      const isRich = windows.classOf(control).toLowerCase() !== 'edit'
      const text = isRich ? field.value.replaceAll('\r\n', '\n') : field.value
      // The first and the last place, in 16 bits each.
      const places = send(control, GET_SELECTION)
      return text.slice(places & 0xffff, places >>> 16)
    },
    async act(at, action, choose) {
      const control = controlAt(at)
      const seen = read(control)
      if (!seen) throw new Refusal('nothing-there')
      choose([seen])
      if (action.kind === 'set-value') send(control, SET_TEXT, 0, Buffer.from(`${action.text}\0`, 'utf16le'))
      else if (action.kind === 'press' && /button|checkbox|radio/.test(seen.kind.tag)) {
        // Not sent: the button may open a dialog, and would answer only when that is closed.
        if (!api.PostMessageW(control, CLICK, 0, 0)) throw new Refusal('press-refused')
      } else throw new Refusal('not-supported')
      return seen
    },
  }
}
