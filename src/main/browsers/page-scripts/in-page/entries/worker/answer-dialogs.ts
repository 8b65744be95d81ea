import type { PageDialogNote } from '../../../contract.ts'
import { storeOnce } from '../../page-state.ts'

/** Afterwards the page's dialogs are the user's again, who may take over the window. */
const ANSWERED_MS = 30_000
const EVENT = 'jarn-page-dialog'
const MESSAGE_MAX = 500
const DIALOGS_MAX = 20

/** Must not refer to anything outside itself, because it is also run as source text. */
function replaceDialogs(eventName: string, answeredMs: number): void {
  const key = Symbol.for('jarn.crew.answered-until')
  const isReplaced = Reflect.has(globalThis, key)
  Reflect.set(globalThis, key, Date.now() + answeredMs)
  if (isReplaced) return
  for (const [kind, answer] of Object.entries({ alert: undefined, confirm: false, prompt: null })) {
    const show = Reflect.get(globalThis, kind) as (...details: unknown[]) => unknown
    Reflect.set(globalThis, kind, (...details: unknown[]) => {
      if (Date.now() > Number(Reflect.get(globalThis, key))) return show.apply(globalThis, details)
      const detail = JSON.stringify({ kind, message: String(details[0] ?? '') })
      globalThis.dispatchEvent(new CustomEvent(eventName, { detail }))
      return answer
    })
  }
}

function noteDialogs(): PageDialogNote[] {
  const dialogs: PageDialogNote[] = []
  globalThis.addEventListener(EVENT, (event) => {
    const { kind, message } = JSON.parse(String((event as CustomEvent).detail))
    dialogs.push({ kind, message: message.slice(0, MESSAGE_MAX) })
    if (dialogs.length > DIALOGS_MAX) dialogs.shift()
  })
  return dialogs
}

/** An open dialog would stop every script. So an alert closes at once, a question says Cancel, and both are noted. */
export default function answerDialogs(): void {
  storeOnce('jarn.crew.dialogs', noteDialogs)
  replaceDialogs(EVENT, ANSWERED_MS)
  // Chromium runs this script apart from the page's own, whose dialogs are replaced by a script in the page.
  try {
    const script = document.createElement('script')
    script.textContent = `(${replaceDialogs})(${JSON.stringify(EVENT)}, ${ANSWERED_MS})`
    document.documentElement.append(script)
    script.remove()
  } catch {
    // The page allows no such scripts.
  }
}
