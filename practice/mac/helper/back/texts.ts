import type { Texts } from '../../../../src/helper/program/back.ts'
import { Refusal } from '../../../../src/helper/program/commands/command.ts'
import { runScript } from '../../chromium/screen-page.ts'
import type { ScreenElement } from '../accessibility.ts'
import type { MacForHelper } from '../deps.ts'
import { frontWindowOf, type Sight } from '../sight.ts'

/** Returns null when the focus is in another document. A password is never returned as selected text. */
const selectionScript = `(() => {
  const field = document.activeElement
  if (!document.hasFocus() || field instanceof HTMLIFrameElement) return null
  if (field?.type === 'password') return ''
  const { selectionStart: from, selectionEnd: to } = field ?? {}
  return typeof from === 'number' ? field.value.slice(from, to) : String(getSelection())
})()`

/** The output, the prompt, and what is typed behind it. */
const terminalText = ({ role, name, value = '' }: ScreenElement) =>
  role === 'text' ? name : role === 'textbox' ? value : ''

/** What the helper reads of texts as they stand in an app. */
export const createTextBack = ({ devtools }: Pick<MacForHelper, 'devtools'>, sight: Sight): Texts => ({
  async selected() {
    const texts = [...sight.pages].map(async (page) => {
      const text = await runScript(devtools, page, selectionScript)
      return text === null ? Promise.reject() : String(text)
    })
    // A page that hangs has no focus to tell of.
    return Promise.any(texts).catch(() => '')
  },

  async terminal(pid) {
    const window = frontWindowOf(await sight.read(), pid)
    if (!window) throw new Refusal('no-window')
    if (!/terminal/i.test(window.app.name)) throw new Refusal('not-a-terminal')
    const text = window.elements.map(terminalText).join('')
    return { text, title: window.title, source: 'accessibility', truncated: false }
  },
})
