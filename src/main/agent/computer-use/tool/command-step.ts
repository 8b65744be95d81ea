import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { AppActions, FireResult } from '../../../app-knowledge/actions/fire.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import { givenParams } from './skill-step.ts'

const CHANGES_AT_ONCE: readonly string[] = ['commits', 'unknown']

const NOT_RUN: Record<Extract<FireResult, { fired: false }>['reason'], string> = {
  'bad-param': 'it cannot take this value for the param',
  'missing-param': 'it needs the param',
  'no-target': 'it cannot be run',
  refused: 'it is not allowed to run',
  declined: 'the user did not say yes',
  'not-in-front': 'its app did not come to the front',
  'no-answer': 'the app did not take it',
}

function receiptOf(result: FireResult): ToolReceipt {
  if (!result.fired) {
    const why = [NOT_RUN[result.reason], result.param].filter(Boolean).join(' ')
    const out = `nothing was done: ${why}. Do it another way`
    return { ok: false, error: result.reason.replaceAll('-', '_'), out }
  }
  if (result.failed)
    return {
      ok: false,
      error: 'no_effect',
      out: 'it was run, but nothing changed in the app. Do it another way',
    }
  if (result.evidence === 'prefill')
    return { ok: true, out: 'done: the focused field now holds the text. Nothing was sent' }
  if (result.evidence) return { ok: true, out: 'done: the app shows the result' }
  return { ok: true, out: 'it was run, but nothing shows whether it worked', data: { unread: true } }
}

/** Runs a stored command of an application, which the step names by its id. */
export async function commandStep(context: ToolRunContext, actions: AppActions): Promise<ToolReceipt> {
  const { step, situation, signal, confirmed, confirm, interpretation, holdUnordered } = context
  const entry = actions.find(trimmedText(step.input.command))
  if (!entry)
    return {
      ok: false,
      error: 'bad_input',
      out: 'no app command has this id, or it failed lately; nothing was done. Do it another way',
    }
  if (CHANGES_AT_ONCE.includes(entry.sideEffect)) {
    if (interpretation?.constraints.stop_before)
      return { ok: false, error: 'held', out: 'nothing was done: this command cannot stop before it sends' }
    if (!confirmed) return { ok: false, error: 'needs_confirm' }
  }
  const params = givenParams(step.input.params)
  const refused =
    entry.sideEffect === 'creates' &&
    (await holdUnordered?.({ does: 'add', text: Object.values(params).join(' ') }))
  if (refused) return refused
  const result = await actions.fire(entry, {
    params,
    ask: situation.ask.said,
    confirm: async (question) => (await confirm?.(question)) === true,
    signal,
  })
  return receiptOf(result)
}
