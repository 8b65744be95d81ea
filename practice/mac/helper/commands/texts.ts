import {
  type Commands,
  numbersOf,
  Refusal,
  requestOf,
} from '../../../../src/helper/program/commands/command.ts'
import type { HelperInputs } from '../../../../src/shared/desktop/helper/commands.ts'
import { runScript } from '../../chromium/screen-page.ts'
import type { ScreenElement } from '../accessibility.ts'
import type { MacForHelper } from '../deps.ts'
import { frontWindowOf, type Sight } from '../sight.ts'

const MAX_TEXT = 100_000

/** Returns null when the focus is in another document. A password is never returned as selected text. */
const selectionScript = `(() => {
  const field = document.activeElement
  if (!document.hasFocus() || field instanceof HTMLIFrameElement) return null
  if (field?.type === 'password') return ''
  const { selectionStart: from, selectionEnd: to } = field ?? {}
  return typeof from === 'number' ? field.value.slice(from, to) : String(getSelection())
})()`

/** What the helper reads of texts as they stand in an app. */
export function createTextCommands(mac: MacForHelper, sight: Sight): Commands {
  return {
    async selection() {
      const texts = [...sight.pages].map(async (page) => {
        const text = await runScript(mac.devtools, page, selectionScript)
        return text === null ? Promise.reject() : String(text)
      })
      // A page that hangs has no focus to tell of.
      return { ok: true, text: await Promise.any(texts).catch(() => '') }
    },

    async textmarkers({ input }) {
      const started = performance.now()
      const asked = requestOf<HelperInputs['textmarkers']>(input)
      const { pid = (await sight.front()).pid, windowId } = asked
      const window = (await sight.read()).find(
        ({ id, app, alert }) => (windowId ? id === windowId : !alert) && app.pid === pid,
      )
      if (!window) throw new Refusal('no-window')
      // The document, where the window shows one.
      const page = window.elements.findIndex(({ role }) => role === 'webarea')
      const elements = window.elements.slice(page + 1)
      const text = elements.map(({ name, value, editable }) => (editable ? value : name) ?? '').join('\n')
      return {
        ok: true,
        text: text.slice(0, MAX_TEXT),
        chars: text.length,
        truncated: text.length > MAX_TEXT,
        method: 'text-markers',
        ms: Math.round(performance.now() - started),
      }
    },

    async terminaltext({ args }) {
      const [pid] = numbersOf(args.slice(0, 1))
      const window = frontWindowOf(await sight.read(), pid!)
      if (!window) throw new Refusal('no-window')
      if (!/terminal/i.test(window.app.name)) throw new Refusal('not-a-terminal')
      return {
        ok: true,
        text: window.elements.map(terminalText).join(''),
        title: window.title,
        source: 'accessibility',
        truncated: false,
      }
    },
  }
}

/** The output, the prompt, and what is typed behind it. */
const terminalText = ({ role, name, value = '' }: ScreenElement) =>
  role === 'text' ? name : role === 'textbox' ? value : ''
