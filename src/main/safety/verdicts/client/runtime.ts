/*
 * Builds the verdict client on demand and keeps one instance in a closure. Each call reads the
 * settings that may change and serialises them to a signature. While that signature stays equal
 * the same client is returned; otherwise tuning, narrowing and transport are worked out again and
 * a new client takes its place. Problems in the settings are thus logged once for each rebuild,
 * not for each run.
 */
import { messageOf } from '../../../../shared/util/message-of.ts'
import { parseNarrowK } from '../narrowing/narrow.ts'
import { applyBandOverrides, applyQuestionArm } from '../questions/tuning.ts'
import {
  commaList,
  developerKey,
  type VerdictSettings,
  verdictRuntimeReadiness,
} from '../readiness/readiness.ts'
import { createJudgeTransport } from '../transports/direct.ts'
import type { JudgeTransport } from '../transports/transport.ts'
import { createVerdictsClient, type VerdictsClient } from './client.ts'
import type { ReportHooks } from './report.ts'

interface RuntimeDeps extends ReportHooks {
  settings: VerdictSettings
  edge?: JudgeTransport
}

/** Returns a function that gives the shared client, which is rebuilt when a setting changes. */
export function createVerdictsRuntime({ settings, edge, ...hooks }: RuntimeDeps): () => VerdictsClient {
  const { env, development, release } = settings
  const { log } = hooks
  let cached: { signature: string; client: VerdictsClient } | undefined

  function directTransport(): JudgeTransport | undefined {
    // A failure leaves the client without a hosted transport. That client is cached too, so the
    // direct route is not tried again until the signature changes.
    try {
      return createJudgeTransport(
        () => developerKey(env),
        (development && env.JARN_JUDGE_ENDPOINT) || undefined,
      )
    } catch (error) {
      log(`[jarn-verdict] no direct route: ${messageOf(error)}`)
      return undefined
    }
  }

  return function runtimeVerdictsClient() {
    const current = {
      readiness: verdictRuntimeReadiness(settings),
      disabled: env.JARN_VERDICTS_DISABLE,
      bands: (development && env.JARN_VERDICTS_BANDS) || '',
      arm: env.JARN_JUDGE_QUESTION_ARM ?? '',
      narrow: env.JARN_JUDGE_NARROW,
    }
    // Comparing text lets a fresh but equal readiness object count as unchanged.
    const signature = JSON.stringify(current)
    if (cached?.signature === signature) return cached.client

    const { readiness } = current
    const tuning = { bands: applyBandOverrides(current.bands, log), arm: applyQuestionArm(current.arm, log) }
    const { k, problem } = parseNarrowK(current.narrow)
    if (problem) log(`[jarn-verdict] JARN_JUDGE_NARROW: refused ${problem}`)
    const client = createVerdictsClient({
      ...hooks,
      readiness,
      hosted: readiness.hostedVia === 'direct' ? directTransport() : edge,
      tuning,
      narrowK: k,
      imageBatteries: release.images.helps ? ['lane'] : [],
      disabledQuestions: commaList(current.disabled),
    })
    // Stored only after the client exists, so a throw above leaves the earlier entry in place.
    cached = { signature, client }
    return client
  }
}
