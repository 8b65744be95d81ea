import type { MeetingSignals } from '../../../../shared/desktop/helper/commands.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import type { RunHelper } from '../../helper/run-result.ts'

const READ_TIMEOUT_MS = 3000
/** Chat apps that can also call are left out: being in front says nothing about a call. */
const CALL_APP_NAME_RE =
  /^(zoom(\.us| workplace)?|facetime|(cisco )?webex( meetings)?|google meet|gotomeeting)$/i
const CALL_APP_BUNDLE_RE =
  /^(us\.zoom\.xos|com\.apple\.facetime|com\.(cisco\.)?webex|com\.logmein\.gotomeeting)/i

export interface MeetingOptions {
  /** Whether Jarn's own microphone is open. Unknown when absent. */
  selfMicOpen?: boolean
}

/** Resolves with null when the signals cannot be read. */
export async function readMeetingSignals(
  runHelper: RunHelper,
  ownPids: number[],
): Promise<MeetingSignals | null> {
  const pids = ownPids.filter((pid) => Number.isInteger(pid) && pid > 0)
  const args = pids.length > 0 ? ['meeting', `--exclude-pids=${pids.join(',')}`] : ['meeting']
  const run = await runHelper(args, { timeout: READ_TIMEOUT_MS }).catch(() => null)
  const signals = asObject(parseJson(run?.stdout ?? ''))
  return signals?.ok === true ? { ...signals, ok: true } : null
}

const isCallApp = (name = '', bundle = '') => CALL_APP_NAME_RE.test(name) || CALL_APP_BUNDLE_RE.test(bundle)

export function meetingReasons(
  signals: MeetingSignals | null,
  { selfMicOpen }: MeetingOptions = {},
): string[] {
  if (!signals) return []
  const { mic, camera, calendar, front, frontBundle } = signals
  const applies = {
    mic: mic?.other ?? (mic?.device === true && selfMicOpen === false),
    camera,
    calendar: calendar?.current,
    'call-app': isCallApp(front, frontBundle),
  }
  return Object.entries(applies).flatMap(([reason, holds]) => (holds === true ? reason : []))
}
