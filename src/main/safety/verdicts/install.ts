/*
 * Wires the hosted judge together from its release record, edge transport, runtime client, dataset
 * and message channel. The settings and the transport come first because the runtime closes over
 * them. Registering the channel and the disk producer waits for the lifecycle's start hook, as do
 * the startup log lines, while the returned functions exist at once.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { Battery, RunVerdict } from '../../../shared/safety/run-verdict.ts'
import { parseJson } from '../../../shared/util/json.ts'
import type { Backend } from '../../backend/install.ts'
import { BUILD } from '../../config/build-variables.ts'
import type { DesktopConfig } from '../../config/configuration.ts'
import type { Perception } from '../../desktop/perception/install.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { registerDiskProducer } from '../../storage/disk-pressure.ts'
import { createVerdictsRuntime } from './client/runtime.ts'
import { createSloCheck } from './client/slo.ts'
import { VerdictDataset } from './dataset/dataset.ts'
import type { VerdictSettings } from './readiness/readiness.ts'
import { selfCheckLines } from './readiness/self-check.ts'
import { judgeReleaseProblems, parseJudgeRelease } from './release/record.ts'
import { buildScriptState } from './states/battery-states.ts'
import { verdictTraceHooks } from './trace-hooks.ts'
import { createJudgeEdgeTransport } from './transports/edge.ts'
import { createVerdictChannel } from './verdicts-ipc.ts'

interface VerdictsDeps {
  platform: Platform
  lifecycle: Lifecycle
  config: DesktopConfig
  releaseLocked: boolean
  appEnvPath?: string
  backend: Backend
  perception: Perception
}

export type Verdicts = ReturnType<typeof installVerdicts>

/** The hosted judge. A build without a release record sends nothing, and every verdict abstains. */
export function installVerdicts(deps: VerdictsDeps) {
  const { platform, lifecycle, config, releaseLocked, appEnvPath, backend, perception } = deps
  const { env } = process
  // Only an unlocked build lets the environment replace the built-in record. An empty variable
  // counts as unset, because the fallback uses `||`.
  const recordText = (!releaseLocked && env.JARN_JUDGE_RELEASE) || BUILD.MAIN_VITE_JUDGE_RELEASE
  const record = parseJson(recordText ?? '')
  const edge = createJudgeEdgeTransport(backend.access)
  // `env` is the live process environment, not a copy, so the runtime notices variables that
  // change later.
  const settings: VerdictSettings = {
    env,
    development: !releaseLocked,
    release: parseJudgeRelease(record),
    platform: platform.os.name,
    hasEdge: edge !== undefined,
  }
  const dataset = new VerdictDataset(lifecycle.keep('judgeRecord'))
  const runtimeVerdictsClient = createVerdictsRuntime({
    ...verdictTraceHooks,
    settings,
    edge,
    dataset,
    log: (line) => console.log(line),
    sloCheck: createSloCheck((line) => console.warn(line)),
  })
  // The client is fetched for each run instead of being held here; a held one would keep old
  // settings after a rebuild.
  const runVerdict: RunVerdict = (battery, input, options) =>
    runtimeVerdictsClient().run(battery, input, options)
  const channel = createVerdictChannel({ runVerdict, perception: perception.live })

  lifecycle.onStart('verdicts', () => {
    channel.register(platform.messages)
    registerDiskProducer(dataset.diskProducer())
    // A build without record text is a normal state and gives no warning; only text that is
    // present and has problems does.
    const problems = recordText ? judgeReleaseProblems(record) : []
    if (problems.length > 0)
      console.warn(`[jarn-verdict] the release record is ignored: ${problems.join('; ')}`)
    // The self-check gets the same settings as the runtime, plus facts that only its report needs
    // here.
    const source = { ...settings, supabaseUrl: config.supabaseUrl, ppid: process.ppid, appEnvPath }
    for (const line of selfCheckLines(source)) console.log(line)
  })

  return {
    runVerdict,
    buildScriptState,
    /** False when a run would abstain without a call, so that a caller can skip preparing its input. */
    canAsk: (battery: Battery) => runtimeVerdictsClient().canAsk(battery),
    noteObservation: channel.noteObservation,
  }
}
