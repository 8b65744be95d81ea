/*
 * Builds input routes on a fake helper for either system. Windows commands pass through the fake
 * runner and Mac input through a fake daemon client, and both end in the same function, which
 * records the request and returns the test's answer. The cancel object and the routes are real, so
 * stops and refusals behave as in the application.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import { createAxBackend } from '../helper/ax-backend.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { createInputCancel } from './input-cancel.ts'
import { createInputRoutes } from './input-routes.ts'

type Answer = (args: readonly string[]) => object | Promise<object>

/** Input routes with a fake helper that gives the test's answers and records its requests. */
export function inputForTests(name: SystemName, answer: Answer = () => ({ ok: true })) {
  const asked: string[] = []
  const ask: Answer = (args) => {
    // Recorded before answering, so a request whose answer throws still counts as asked.
    asked.push(args.join(' '))
    return answer(args)
  }
  // Read at each use, so a test can change these fields after setup.
  const settings = { axControl: true, helper: '/jarn-ax' as string | null }
  const axControlAllowed = () => settings.axControl
  const axBinaryPath = () => settings.helper
  const runHelper: RunHelper = async (args) => ({ stdout: JSON.stringify(await ask(args)), stderr: '' })
  // Mouse releases use the same fake, so one caused by a stop appears in `asked` too.
  const cancel = createInputCancel({ cancelQueuedInput: () => {}, runHelper, runHelperOnce: runHelper })
  const backend = createAxBackend({
    client: {
      async call(_path, lane, _word, params) {
        const { args } = params as { args: string[] }
        // Wraps the answer as a successful daemon reply; an `ok` inside the answer stays in
        // `result`.
        return { ok: true, ms: 0, lane, result: { ...(await ask(args)) } }
      },
    },
    axBinaryPath,
    policy: {
      axControlAllowed,
      accessibilityTrusted: () => true,
      inputSignal: cancel.inputSignal,
    },
  })
  const routes = createInputRoutes({
    os: { name },
    cancel,
    axBinaryPath,
    axControlAllowed,
    runHelper,
    macBackend: () => backend,
  })
  // The signal never aborts, so the front application appears not to change.
  const watchFront = () => ({ changed: new AbortController().signal, end: () => {} })
  return {
    os: { name },
    asked,
    settings,
    axControlAllowed,
    axBinaryPath,
    runHelper,
    cancel,
    routes,
    watchFront,
  }
}
