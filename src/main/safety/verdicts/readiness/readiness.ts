/*
 * Decides whether the judge is used and which batteries may act on its verdicts, and explains what
 * is missing. verdictRuntimeReadiness merges the environment, the build variables, the release
 * record and the platform into one VerdictReadiness, which judgeReadinessCheck turns into lists of
 * reasons. Evidence comes from the release record or from claims in the environment, and claims
 * count only in development. Nothing is stored between calls, so a changed setting shows at the
 * next call.
 */
import type { Battery, VerdictMode } from '../../../../shared/safety/run-verdict.ts'
import { BUILD } from '../../../config/build-variables.ts'
import type { Environment } from '../../../config/configuration.ts'
import { verdictRegistryVersion } from '../questions/registry.ts'
import { parseVerdictQuestionArm } from '../questions/tuning.ts'
import {
  type CalibrationPlatform,
  calibratedElsewhere,
  calibratedFor,
  DEFAULT_CALIBRATION_PLATFORM,
  parseCalibrationEntries,
} from '../release/calibration.ts'
import type { JudgeRelease } from '../release/record.ts'

export interface VerdictSettings {
  env: Environment
  /** False in a release build, where the environment can only turn verdicts down. */
  development: boolean
  /**
   * Expected to have passed parseJudgeRelease, since nothing here checks its shape again.
   */
  release: JudgeRelease
  platform: CalibrationPlatform
  /** Whether the backend's judge function can be called. */
  hasEdge: boolean
}

export interface VerdictReadiness {
  enabled: boolean
  /**
   * Is "live" as soon as one battery may decide, so read it together with `liveBatteries`.
   */
  mode: VerdictMode
  hostedVia: 'direct' | 'edge' | 'none'
  termsRecorded: boolean
  /**
   * Includes claimed batteries, so in development it can hold more than `liveBatteries`.
   */
  calibratedBatteries: Battery[]
  /** Absent on macOS. */
  platform?: CalibrationPlatform
  /**
   * Shares no battery with `calibratedBatteries`, and is absent when it would be empty.
   */
  calibratedElsewhere?: Battery[]
  /** When present, the other batteries run in shadow. */
  liveBatteries?: Battery[]
}

export const developerKey = (env: Environment): string | undefined =>
  env.KESTOVA_API_KEY || env.KESTOVA_AI_KEY

/**
 * Turns "dispatch, ax-step" into two names. An unset setting or stray commas give no empty items.
 */
export const commaList = (setting = ''): string[] =>
  setting
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean)

function routeOf({ env, hasEdge }: VerdictSettings): VerdictReadiness['hostedVia'] {
  // The key alone is not enough: without the switch the route falls back to the backend, or to
  // none.
  if (developerKey(env) && env.JARN_VERDICTS_DEVELOPMENT_KEY === '1') return 'direct'
  return hasEdge ? 'edge' : 'none'
}

/** Whether the judge is used, by which route, and which verdicts may decide. */
export function verdictRuntimeReadiness(settings: VerdictSettings): VerdictReadiness {
  const { env, development, release, platform } = settings
  const { calibration } = release
  // Claims must be read from `own`, which is empty in a release build. Read from `env`, they could
  // force a release live.
  const own = development ? env : {}
  const hostedVia = routeOf(settings)
  // Either source can turn verdicts off, and neither can undo the other.
  const isOff = env.JARN_VERDICTS === '0' || BUILD.MAIN_VITE_JARN_VERDICTS === '0'

  // Calibration holds for one registry version, so choosing another question arm voids records and
  // claims made for a different number.
  const revision = verdictRegistryVersion(parseVerdictQuestionArm(env.JARN_JUDGE_QUESTION_ARM).arm)
  const recorded =
    calibration.revision === revision
      ? parseCalibrationEntries(calibration.batteries, calibration.platform)
      : []
  // Compared as text, so "1" matches revision 1 but "01" does not. Bare claims mean macOS: on
  // Windows, ax-step has to be claimed as "win32:ax-step".
  const claimed =
    own.JARN_VERDICTS_CALIBRATION_REVISION === String(revision)
      ? parseCalibrationEntries(commaList(own.JARN_VERDICTS_CALIBRATED_BATTERIES))
      : []
  const entries = [...claimed, ...recorded]
  const elsewhere = calibratedElsewhere(entries, platform)

  // Takes recorded entries only, so a claim never makes a single battery live.
  const liveBatteries =
    env.JARN_VERDICTS_MODE !== 'shadow' && release.termsEvidence ? calibratedFor(recorded, platform) : []
  // A forced live mode leaves `liveBatteries` out, which lifts the limit for each calibrated
  // battery. It does not replace missing calibration or terms.
  const isForcedLive = own.JARN_VERDICTS_MODE === 'live'
  return {
    enabled: !isOff && (development || hostedVia !== 'none'),
    mode: isForcedLive || liveBatteries.length > 0 ? 'live' : 'shadow',
    hostedVia,
    termsRecorded: Boolean(release.termsEvidence || own.JARN_VERDICTS_TERMS_EVIDENCE?.trim()),
    calibratedBatteries: calibratedFor(entries, platform),
    ...(platform !== DEFAULT_CALIBRATION_PLATFORM && { platform }),
    ...(elsewhere.length > 0 && { calibratedElsewhere: elsewhere }),
    ...(!isForcedLive && liveBatteries.length > 0 && { liveBatteries }),
  }
}

function batteryReadiness(readiness: VerdictReadiness, battery: Battery) {
  const { enabled, mode, hostedVia, termsRecorded, calibratedBatteries, liveBatteries } = readiness
  const reasons: string[] = []
  if (!enabled) reasons.push('disabled')
  if (mode !== 'live') reasons.push('shadow')
  if (hostedVia === 'none') reasons.push('no-transport')
  if (!termsRecorded) reasons.push('terms-unrecorded')
  // Gives at most one of the three reasons. An absent `liveBatteries` yields undefined rather than
  // false, and so restricts nothing. The list exists only in live mode, so "shadow" is not pushed
  // twice.
  if (readiness.calibratedElsewhere?.includes(battery)) reasons.push('uncalibrated-on-platform')
  else if (!calibratedBatteries.includes(battery)) reasons.push('uncalibrated')
  else if (liveBatteries?.includes(battery) === false) reasons.push('shadow')
  return { ready: reasons.length === 0, reasons }
}

/** Says why verdicts cannot route an ask or choose a move. `structuredComputer` is the character page's report. */
export function judgeReadinessCheck(readiness: VerdictReadiness, structuredComputer?: boolean) {
  const preRoute = batteryReadiness(readiness, 'dispatch')
  const reported = structuredComputer ? 'on' : 'off'
  // Undefined means that the page has not reported, which blocks `preRouteActionable` just as
  // "off" does but gives a different reason.
  const renderer = structuredComputer === undefined ? 'unknown' : reported
  return {
    preRoute,
    axStep: batteryReadiness(readiness, 'ax-step'),
    renderer,
    preRouteActionable: preRoute.ready && renderer === 'on',
    reasons: renderer === 'on' ? preRoute.reasons : [...preRoute.reasons, `renderer-${renderer}`],
  }
}
