/*
 * Builds the two log lines that describe a run at its start. The first joins the readiness of the
 * judge with facts about the build, the launcher and the backend as key=value pairs, and the
 * second is the flag report. Both use the same flag report, so the commit and the profile hash
 * agree between them.
 */
import { BUILD } from '../../../config/build-variables.ts'
import { type Environment, supabaseEnvOf, supabaseRefOf } from '../../../config/configuration.ts'
import { flagReport, formatFlagReportLine } from './flag-report.ts'
import { judgeReadinessCheck, type VerdictSettings, verdictRuntimeReadiness } from './readiness.ts'

interface SelfCheckSource extends VerdictSettings {
  supabaseUrl: string
  ppid: number
  appEnvPath?: string
}

function buildCommit(env: Environment): string {
  // The first value that looks like a commit hash wins, so a malformed build variable falls
  // through to the environment. A full hash of 40 digits is cut to 12.
  const commit = [BUILD.MAIN_VITE_BUILD_COMMIT, env.JARN_BUILD_COMMIT]
    .map((given = '') => given.trim())
    .find((given) => /^[\da-f]{7,40}$/i.test(given))
  return commit?.slice(0, 12) ?? 'unknown'
}

/** An application that the system launched has not inherited a shell's environment. */
function launcherKind(ppid: number, env: Environment): string {
  // The pattern admits no spaces or equals signs, which would break up the pairs of the log line.
  // It also needs one character, so the variable is set when it is returned.
  if (/^[a-z\d_-]{1,32}$/.test(env.JARN_LAUNCHER ?? '')) return env.JARN_LAUNCHER!
  if (ppid === 1) return 'system'
  return env.npm_lifecycle_event ? 'npm' : 'other'
}

/** The log lines that say how this run of the application is set up. */
export function selfCheckLines(source: SelfCheckSource): string[] {
  const { env, supabaseUrl, appEnvPath } = source
  const readiness = verdictRuntimeReadiness(source)
  // No page report is passed, so only the reasons of the two batteries are used, not the combined
  // ones.
  const { preRoute, axStep } = judgeReadinessCheck(readiness)
  const flags = flagReport({ env, commit: buildCommit(env), appEnvPath })
  // The order of the fields is the order in the log line.
  const fields = {
    judge: readiness.enabled ? readiness.mode : 'disabled',
    'pre-route': preRoute.reasons.join(',') || 'ready',
    'ax-step': axStep.reasons.join(',') || 'ready',
    journal: env.JARN_TURN_JOURNAL === '1' ? 'on' : 'off',
    build: flags.build.commit,
    launcher: launcherKind(source.ppid, env),
    flags: flags.profileHash,
    supabase: supabaseEnvOf(supabaseUrl),
    ref: supabaseRefOf(supabaseUrl) || 'none',
    route: readiness.hostedVia,
    at: 'start',
  }
  const pairs = Object.entries(fields).map((pair) => pair.join('='))
  return [`[jarn-self-check] ${pairs.join(' ')}`, formatFlagReportLine(flags)]
}
