import { type Command, Refusal, requestOf, shows } from '../../../../src/helper/program/commands/command.ts'
import type {
  ControlMutation,
  ControlRequest,
  ControlResults,
} from '../../../../src/shared/desktop/helper/streams.ts'
import { keyAt, parseChord } from '../../screen/keys.ts'
import type { ScreenElement } from '../accessibility.ts'
import { setText } from '../back/elements.ts'
import type { MacForHelper } from '../deps.ts'
import { callOn } from '../nodes.ts'
import { hitOf, isRow, rowOf } from '../rows.ts'
import type { Sight } from '../sight.ts'

/** How long an app may take to show a change. */
const CHANGE_MS = 300

type OfWindow = Pick<ControlMutation, 'pid' | 'windowId'>

type Requests = {
  [Kind in keyof ControlResults]: (
    request: Extract<ControlRequest, { kind: Kind }>,
    signal: AbortSignal,
  ) => Promise<ControlResults[Kind]>
}

/** Puts text where the field's own cursor is. */
const insertText = `function (text) {
  this.setRangeText(text, this.selectionStart, this.selectionEnd, 'end')
  this.dispatchEvent(new InputEvent('input', { bubbles: true, data: text, inputType: 'insertText' }))
}`

const pressKey = `function (code, key, meta, ctrl, alt, shift) {
  const options = { bubbles: true, cancelable: true, code, key, metaKey: meta, ctrlKey: ctrl, altKey: alt, shiftKey: shift }
  const goesOn = this.dispatchEvent(new KeyboardEvent('keydown', options))
  this.dispatchEvent(new KeyboardEvent('keyup', options))
  if (goesOn && key === 'Enter') this.form?.requestSubmit()
  if (goesOn && meta && code === 'KeyA') this.select?.()
}`

const chordText = (keys: string) => JSON.stringify(parseChord(keys) ?? keys)

/** The helper's commands for background windows, for one caller. */
export function createControl(mac: MacForHelper, sight: Sight): Command {
  const { devtools, screen } = mac
  let lastSequence = 0
  /** What the last inspection of each window found, by the window's id. */
  const inspections = new Map<number, { sequence: number; elements: ScreenElement[] }>()

  async function windowOf({ pid, windowId }: OfWindow) {
    const window = (await sight.read()).find(({ id, app }) => id === windowId && app.pid === pid)
    if (!window) throw new Refusal('window-not-found')
    return window
  }

  async function press(element: ScreenElement, app: string, keys: string, path: string[] | undefined) {
    if (path) {
      const ran = await screen.call('runCommand', { app, path, behind: true })
      if (!ran) throw new Refusal('target-gone')
      return
    }
    const chord = parseChord(keys)
    if (!chord) throw new Refusal('unsupported-key')
    const { code, meta, ctrl, alt, shift } = chord
    await callOn(devtools, element, pressKey, code, keyAt(code).keys[shift ? 1 : 0], meta, ctrl, alt, shift)
  }

  const requests: Requests = {
    async 'window-inspect'(request) {
      const started = performance.now()
      const window = await windowOf(request)
      const elements = window.elements.filter((element) => isRow(element) && element.visible)
      const sequence = ++lastSequence
      inspections.set(window.id, { sequence, elements })
      const rows = elements.map((element, index) => ({ index, ...rowOf(element, window, 0) }))
      const ms = Math.round(performance.now() - started)
      const stats = { nodes: window.elements.length, axCalls: 1, ms }
      return { sequence, partial: false, rows, stats }
    },

    async mutate(request, signal) {
      const started = performance.now()
      const { action, text = '', keys = [], menuPaths = {} } = request
      const before = await windowOf(request)
      const { frontApp } = mac.state()
      const inspection = inspections.get(before.id)
      if (inspection?.sequence !== request.sequence) throw new Refusal('stale-sequence')
      const element = inspection.elements[request.target]
      const now = before.elements.find(({ id }) => id === element?.id)
      if (!element || !now) throw new Refusal('target-gone')
      if (now.secure) throw new Refusal('secure-field')
      if (!now.enabled) throw new Refusal('disabled')
      const writes = action !== 'press' && (text !== '' || action !== 'keys')
      if (writes && !now.editable) throw new Refusal('not-settable')

      if (action === 'set-value') await callOn(devtools, now, setText, text)
      else if (action === 'press') await callOn(devtools, now, 'function () { this.click() }')
      else {
        if (text) await callOn(devtools, now, insertText, text)
        for (const chord of keys) await press(now, before.app.name, chord, menuPaths[chord])
      }
      const changed = await shows(
        async () => {
          const after = (await sight.read()).find(({ id }) => id === before.id)
          return JSON.stringify(after?.elements) !== JSON.stringify(before.elements)
        },
        CHANGE_MS,
        signal,
      )
      return {
        receipt: {
          delivery: changed ? 'exact' : 'posted-unverified',
          focusDisturbed: mac.state().frontApp !== frontApp,
          settleMs: Math.round(performance.now() - started),
          settledBy: changed ? 'change' : 'time',
          target: hitOf(now),
        },
      }
    },

    async 'menu-shortcut'(request) {
      const window = await windowOf(request)
      const commands = await screen.call('listMenus', { app: window.app.name })
      const items = request.keys.flatMap((combo) => {
        const command = commands.find(({ keys }) => keys && chordText(keys) === chordText(combo))
        return command ? [{ combo, path: command.path, keys: command.keys }] : []
      })
      return { items }
    },

    async 'background-probe'(request) {
      const listen = mac.state().permissions.input === 'granted'
      const window = await windowOf(request).then(
        () => 'ok',
        ({ message }) => message,
      )
      return { listen, records: true, getWindow: true, postToPid: true, window }
    },

    // The watching process receives the input events itself.
    'control-watch': async () => ({
      tap: mac.state().permissions.input === 'granted',
      syntheticFocus: true,
    }),
  }

  return ({ input, signal }) => {
    const request = requestOf<ControlRequest>(input)
    const run = Object.hasOwn(requests, request.kind) ? requests[request.kind] : undefined
    if (!run) throw new Refusal('invalid-request')
    return run(request as never, signal)
  }
}
