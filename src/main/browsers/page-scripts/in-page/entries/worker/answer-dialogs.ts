import type { PageDialogNote } from '../../../contract.ts'
import { storeOnce } from '../../page-state.ts'

/** Afterwards the page's dialogs are the user's again, who may take over the window. */
const ANSWERED_MS = 30_000
const ANSWERS = { alert: undefined, confirm: false, prompt: null }
const MESSAGE_MAX = 500
const DIALOGS_MAX = 20

/** An open dialog would stop every script. So an alert closes at once, a question says Cancel, and both are noted. */
export default function answerDialogs(): void {
  const state = storeOnce('jarn.crew.answering', () => {
    const answering = { until: 0 }
    for (const kind of Object.keys(ANSWERS) as PageDialogNote['kind'][]) {
      const show = Reflect.get(globalThis, kind) as (...details: unknown[]) => unknown
      Reflect.set(globalThis, kind, (...details: unknown[]) => {
        if (Date.now() > answering.until) return show.apply(globalThis, details)
        const dialogs = storeOnce('jarn.crew.dialogs', () => [])
        dialogs.push({ kind, message: String(details[0] ?? '').slice(0, MESSAGE_MAX) })
        if (dialogs.length > DIALOGS_MAX) dialogs.shift()
        return ANSWERS[kind]
      })
    }
    return answering
  })
  state.until = Date.now() + ANSWERED_MS
}
