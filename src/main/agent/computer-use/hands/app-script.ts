/** The model's own scripts, by which an app does something directly. Each is judged, and most wait for the user's yes. */
import type { TurnRequest } from '../../../../shared/backend/protocol/computer-turn.ts'
import { maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { cutWithNote, trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { withSentText } from '../../../safety/gate/rules/confirm-question.ts'
import { addressesIn } from '../../../safety/outflow/read-addresses.ts'
import type { ToolResult } from './bookkeeping.ts'
import { askUser, noteOutcome, performWithConsent } from './consent.ts'
import type { ActOutcome } from './deps.ts'
import type { Run } from './run.ts'

/**
 * Limits what goes back to the model, not what the script may return.
 */
const OUTPUT_MAX = 4000

export const APP_SCRIPT_TOOL: NonNullable<TurnRequest['clientTools']>[number] = {
  name: 'app_script',
  description:
    'Runs an AppleScript, by which a scriptable app does something without clicks, such as a move in Finder. Returns what the script returns. The user is asked before most scripts and sees their text, so keep it under 400 characters, and use it only where the controls on the screen do not lead there. Never run shell commands with it.',
  input_schema: {
    type: 'object',
    properties: { source: { type: 'string' } },
    required: ['source'],
    additionalProperties: false,
  },
}

const TELLS_APP = /\btell\s+app(?:lication)?\s+"([^"]+)"/i
const NAME_MAX = 120

/** Keeps the scripts of a run whose result was checked, for later runs in the same app. */
export async function keepScripts({ deps, request, screen, scripts }: Run): Promise<void> {
  const running = await deps.apps.runningAppsDetailed()
  for (const source of scripts) {
    // The first app that the script tells gives the name: `tell application "Finder"` yields
    // Finder. A script without such a line is filed under the app now on the screen.
    const app = TELLS_APP.exec(source)?.[1] ?? screen.current().app
    // Undefined if the app is no longer running under exactly this name; the script is kept all
    // the same.
    const bundleId = running.find(({ name }) => name === app)?.bundle
    await deps.savedScripts.keep({ source, name: oneLine(request.task, NAME_MAX), app, bundleId })
  }
}

interface ScriptOutcome extends ActOutcome {
  output?: string
}

/** Whether the addresses that a script opens may get the text that they carry. */
async function maySendAddresses(run: Run, source: string): Promise<boolean> {
  // The addresses are judged one after another, and the first refusal stops the whole script,
  // since it cannot be run without one of its statements. Addresses allowed before that stay
  // allowed.
  const outflow = run.deps.outflow(run.request.askId)
  for (const address of addressesIn(source)) {
    const outgoing = { to: 'address', address } as const
    const held = await outflow.check(outgoing)
    if (!held) continue
    const question = { kind: 'private_text', question: withSentText(held.question, held.text) }
    // What is already refused is not put to the user again. Either way the decision is recorded
    // with the outflow check before the loop goes on or ends.
    if (held.isRefused || !(await askUser(run, question))) {
      outflow.refuse(outgoing)
      return false
    }
    outflow.allow(outgoing)
  }
  return true
}

/**
 * Runs a script in the order of its checks: the step's stop condition, the addresses, then the
 * consent to the script itself. Each failure comes back as a tool result with `is_error`, so the
 * model can go on; only an abort throws.
 */
export async function appScript(run: Run, input: JsonObject): Promise<ToolResult> {
  const { deps, request } = run
  const source = trimmedText(input.source)
  // Nobody can tell beforehand at which of its statements a script would have to stop.
  if (request.step?.stop_before)
    return { content: 'Not executed: a script cannot stop before it sends, pays or deletes.', is_error: true }

  if (!(await maySendAddresses(run, source)))
    return { content: 'Not executed: the script would send private text to a site.', is_error: true }

  async function perform(): Promise<ScriptOutcome> {
    const result = await deps.computerAct.runAppScript(
      { language: 'AppleScript', source, ask: request.task },
      request.signal,
    )
    // If the run was stopped while the script was at work, its result is discarded, even a
    // successful one.
    request.signal.throwIfAborted()
    if (result.ok) return { ok: true, output: result.output }
    const { error, app: label, consentHash, reason } = result
    // The hash and the reason travel with the failure for the consent step, and `command` carries
    // the full text of the script that the consent is about.
    return { ok: false, error, label, consentHash, reason, command: source }
  }
  // The outcome already has the shape that the consent step works with, so it is passed through
  // unchanged.
  const outcome = await performWithConsent<ScriptOutcome>(run, perform, (each) => each)
  const error = noteOutcome(run, 'app_script', outcome)
  if (error) return { content: error, is_error: true }
  // Reached only after a success, so `keepScripts` never gets a script that failed or was
  // declined.
  run.scripts.push(source)
  // Masked before anything else uses it, and before the cut, as a secret split at the limit might
  // no longer be recognised. Of 5000 masked characters, the outflow check reads all 5000, while
  // the model gets a version cut to the limit of 4000.
  const output = maskScreenSecrets(outcome.output?.trim() ?? '')
  if (output) deps.outflow(request.askId).read({ text: output, from: run.screen.current().app })
  return { content: output ? `The script returned:\n${cutWithNote(output, OUTPUT_MAX)}` : 'The script ran.' }
}
