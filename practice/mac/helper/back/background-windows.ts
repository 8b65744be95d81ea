/*
 * Lets commands read and change a window while another stays in front. Holding a window takes one
 * reading and numbers its visible rows. Each later action reads the screen again, finds the row's
 * element by its id, and then runs a function on its node in the page or sends a menu command to
 * the screen. A window or element that has gone ends in a `Refusal`.
 */
import type { BackgroundAction, BackgroundWindows, WindowRows } from '../../../../src/helper/program/back.ts'
import { Refusal } from '../../../../src/helper/program/commands/command.ts'
import { type Chord, chordText } from '../../../../src/helper/program/keys.ts'
import { keyAt, parseChord } from '../../screen/keys.ts'
import type { ScreenElement } from '../accessibility.ts'
import type { MacForHelper } from '../deps.ts'
import { callOn } from '../nodes.ts'
import { isRow, rowOf } from '../rows.ts'
import type { ReadWindow, Sight } from '../sight.ts'
import { ACTIONS, foundOf, setText } from './elements.ts'

/** Puts text where the field's own cursor is. */
const insertText = `function (text) {
  this.setRangeText(text, this.selectionStart, this.selectionEnd, 'end')
  this.dispatchEvent(new InputEvent('input', { bubbles: true, data: text, inputType: 'insertText' }))
}`

/**
 * A page's own script events do not trigger the browser's default actions, so submitting on Enter
 * and selecting all on Command-A are done by hand. Both are left out when a listener cancelled the
 * keydown; the keyup follows either way.
 */
const pressKey = `function (code, key, meta, ctrl, alt, shift) {
  const options = { bubbles: true, cancelable: true, code, key, metaKey: meta, ctrlKey: ctrl, altKey: alt, shiftKey: shift }
  const goesOn = this.dispatchEvent(new KeyboardEvent('keydown', options))
  this.dispatchEvent(new KeyboardEvent('keyup', options))
  if (goesOn && key === 'Enter') this.form?.requestSubmit()
  if (goesOn && meta && code === 'KeyA') this.select?.()
}`

/** The practice Mac's windows, for changes that leave the front one in front. */
export function createBackgroundWindows({ devtools, screen }: MacForHelper, sight: Sight): BackgroundWindows {
  // The position in this list is the row number, so filter and order must stay the same for
  // `rowsOf` and `held`.
  const shownIn = ({ elements }: ReadWindow) =>
    elements.filter((element) => isRow(element) && element.visible)

  // `visited` counts the hidden and non-row elements too: 40 elements with 12 visible rows give 12
  // rows and 40 visited.
  const rowsOf = (window: ReadWindow): WindowRows => ({
    rows: shownIn(window).map((element) => rowOf(element, window, 0)),
    partial: false,
    visited: window.elements.length,
  })

  async function pressKeys(element: ScreenElement, chord: Chord) {
    const { code, meta, ctrl, alt, shift } = parseChord(chordText(chord))!
    // A key has two characters: index 1 is the one with Shift, index 0 the one without.
    await callOn(devtools, element, pressKey, code, keyAt(code).keys[shift ? 1 : 0], meta, ctrl, alt, shift)
  }

  return {
    functions: () => ({ records: true, getWindow: true, postToPid: true }),

    async hold({ pid, id }) {
      async function read(): Promise<ReadWindow> {
        // Both must match: an id under another process counts as not found.
        const window = (await sight.read()).find((each) => each.id === id && each.app.pid === pid)
        if (!window) throw new Refusal('window-not-found')
        return window
      }

      const first = await read()
      // Row numbers given to `find` and `act` count in this list for the whole hold. `readAgain`
      // does not replace it.
      const held = shownIn(first)

      async function find(row: number) {
        const window = await read()
        // Searches all elements, so a row that has since scrolled out of sight is still found. A
        // row number out of range gives an undefined id, which matches nothing and is refused as
        // gone.
        const element = window.elements.find((each) => each.id === held[row]?.id)
        if (!element) throw new Refusal('target-gone')
        return { window, element }
      }

      // The row must still exist for every kind of action, even a menu command, which does not use
      // the element. Keys are refused while the window's process is in front, even if another of
      // its windows is the front one.
      async function act(row: number, action: BackgroundAction): Promise<void> {
        const { window, element } = await find(row)
        const { name: app } = window.app
        if ('text' in action)
          await callOn(devtools, element, action.kind === 'set-value' ? setText : insertText, action.text)
        else if (action.kind === 'press') await callOn(devtools, element, ACTIONS.press)
        else if (action.kind === 'menu') {
          const path = [...action.path]
          // The screen's answer tells whether the command ran; a falsy one is treated like a
          // vanished target.
          if (!(await screen.call('runCommand', { app, path, behind: true })))
            throw new Refusal('target-gone')
        } else if ((await sight.front()).pid === pid) throw new Refusal('unsupported-key')
        else await pressKeys(element, action.chord)
      }

      return {
        ...rowsOf(first),
        readAgain: async () => rowsOf(await read()),
        async find(row) {
          const { window, element } = await find(row)
          return foundOf(window, element)
        },
        act,
        // A hold is only a list in memory, so there is nothing to give back.
        release() {},
      }
    },
  }
}
