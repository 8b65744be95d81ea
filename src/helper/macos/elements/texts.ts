import type { Texts } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { Attributes } from './attributes.ts'
import { isPassword } from './kinds.ts'

/** The latest lines of a terminal are at the end of its text. */
const TERMINAL_MAX = 60_000
/** The text lies a few levels below the window: in a split view, then a scroll area. */
const MAX_DEPTH = 8

export function createTexts(objects: Objects, { app, desktop, read }: Attributes): Texts {
  const { textOf, listOf, elementOf } = objects

  function findTextArea(element: Ref, depth = 0): Ref | undefined {
    if (textOf(read(element, 'AXRole')) === 'AXTextArea') return element
    if (depth === MAX_DEPTH) return undefined
    for (const child of listOf(read(element, 'AXChildren'))) {
      const found = findTextArea(child, depth + 1)
      if (found) return found
    }
    return undefined
  }

  return {
    selected: async () =>
      objects.release(() => {
        const element = elementOf(read(desktop, 'AXFocusedUIElement'))
        if (!element || isPassword(textOf(read(element, 'AXSubrole')))) return ''
        return textOf(read(element, 'AXSelectedText')) ?? ''
      }),

    terminal: async (pid) =>
      objects.release(() => {
        const window = elementOf(read(app(pid), 'AXFocusedWindow'))
        if (!window) throw new Refusal('no-window')
        const area = findTextArea(window)
        if (!area) throw new Refusal('not-a-terminal')
        const text = textOf(read(area, 'AXValue')) ?? ''
        return {
          text: text.slice(-TERMINAL_MAX),
          title: textOf(read(window, 'AXTitle')) ?? '',
          source: 'accessibility',
          truncated: text.length > TERMINAL_MAX,
        }
      }),
  }
}
