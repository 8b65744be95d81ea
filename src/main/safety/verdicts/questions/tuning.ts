/*
 * Reads the two settings that tune the questions: band overrides as a JSON object and the arm as a
 * letter. The parse functions return a value together with any problems and log nothing. The apply
 * functions call them, log refusals and changes, and hand back the value alone.
 */
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import {
  type Bands,
  isProbability,
  QUESTION_ARMS,
  type QuestionArm,
  VERDICT_QUESTION_HEADS,
} from './registry.ts'

type Log = (line: string) => void

/** Returns the bands, or what is wrong with them. */
function readBands(head: string, value: unknown): Bands | string {
  // Keys must be bare heads: `step_done` is accepted, `step_done:s1` is refused.
  if (!VERDICT_QUESTION_HEADS.includes(head)) return 'unknown question'
  const given = asObject(value)
  if (!given) return 'not an object'
  const { act, confirm } = given
  if (!isProbability(act) || !isProbability(confirm)) return 'act and confirm must be numbers in [0, 1]'
  // Equal numbers are allowed, while act 0.6 with confirm 0.8 is refused. Only these two fields
  // are copied, so extra ones are dropped.
  return confirm > act ? 'confirm above act' : { act, confirm }
}

/** A refused entry is reported, and the others still apply. */
export function parseVerdictBands(raw = ''): { bands: Record<string, Bands>; problems: string[] } {
  const bands: Record<string, Bands> = {}
  // A blank setting means no overrides and is no problem to report.
  if (!raw.trim()) return { bands, problems: [] }
  const parsed = parseJson(raw.trim())
  const entries = asObject(parsed)
  if (!entries) return { bands, problems: [parsed === undefined ? 'not valid JSON' : 'not a JSON object'] }
  const problems: string[] = []
  for (const [head, value] of Object.entries(entries)) {
    const read = readBands(head, value)
    if (typeof read === 'string') problems.push(`${head.slice(0, 40)}: ${read}`)
    else bands[head] = read
  }
  return { bands, problems }
}

export function parseVerdictQuestionArm(raw = ''): { arm: QuestionArm; problem?: string } {
  const given = raw.trim()
  // An empty setting becomes A without a problem, and " d " becomes D.
  const arm = QUESTION_ARMS.find((each) => each === (given.toUpperCase() || 'A'))
  if (arm) return { arm }
  return { arm: 'A', problem: `unknown arm "${given.slice(0, 16)}" (one of A, B, C, D); using A` }
}

/** Parses the setting and logs what it changes. */
export function applyBandOverrides(raw: string, log: Log): Record<string, Bands> {
  const { bands, problems } = parseVerdictBands(raw)
  // Sorted so that the log line does not depend on the order in the setting.
  const applied = Object.keys(bands).sort()
  if (problems.length > 0) log(`[jarn-verdict] JARN_VERDICTS_BANDS: refused ${problems.join('; ')}`)
  if (applied.length > 0)
    log(`[jarn-verdict] bands overridden for ${applied.join(', ')} (JARN_VERDICTS_BANDS)`)
  return bands
}

/** Parses the setting and logs what it changes. */
export function applyQuestionArm(raw: string, log: Log): QuestionArm {
  const { arm, problem } = parseVerdictQuestionArm(raw)
  if (problem) log(`[jarn-verdict] JARN_JUDGE_QUESTION_ARM: refused ${problem}`)
  else if (arm !== 'A') log(`[jarn-verdict] question arm ${arm} (JARN_JUDGE_QUESTION_ARM)`)
  return arm
}
