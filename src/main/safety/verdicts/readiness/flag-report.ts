/*
 * Reports the flags this process runs with, beside what the build recorded and what the env file
 * names. `flagReport` checks the build record, reduces each main flag to a state word, compares
 * the env file if a path is given and hashes the resulting profile. `formatFlagReportLine` then
 * turns the report into a single log line.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { z } from 'zod'
import { parseJson } from '../../../../shared/util/json.ts'
import { BUILD } from '../../../config/build-variables.ts'
import type { Environment } from '../../../config/configuration.ts'
import { parseAndApply } from '../../../config/env-file.ts'

/**
 * These names are reported even when the build record is absent; names from the record are merged
 * in.
 */
const MAIN_FLAG_NAMES = [
  'JARN_AX_SERVE',
  'JARN_BROWSER_BRIDGE',
  'JARN_DEBUG',
  'JARN_DIAG_TEXT',
  'JARN_EVENT_PERCEPTION',
  'JARN_JUDGE_NARROW',
  'JARN_JUDGE_QUESTION_ARM',
  'JARN_LAUNCHER',
  'JARN_LOOP_FN',
  'JARN_PIXEL_LEVEL',
  'JARN_PTT_HELPER_MIC',
  'JARN_TURN_JOURNAL',
  'JARN_VERDICTS',
  'JARN_VERDICTS_MODE',
]
const OWN_VARIABLE = /^(?:RENDERER_VITE_)?JARN_/

/** What a packaging step can record about the flags of a build. A dead flag is one that no code reads. */
const BakedFlags = z.object({
  main: z.array(z.string()),
  renderer: z.record(z.string(), z.string()),
  dead: z.array(z.string()),
  knownDead: z.array(z.string()),
  dirty: z.boolean(),
})

interface FlagSource {
  env: Environment
  commit: string
  /** The env file that start-up loaded. */
  appEnvPath?: string
  baked?: unknown
}

/** Never the value itself, which could be a secret. */
function flagState(value = ''): string {
  if (value === '') return 'unset'
  if (/^(?:1|true|on|yes)$/i.test(value.trim())) return 'on'
  // After trimming, " TRUE " reads as on and "No" as off, while a value such as "2" is only
  // reported as set.
  return /^(?:0|false|off|no)$/i.test(value.trim()) ? 'off' : 'set'
}

function compareEnvFile(path: string, env: Environment, mainFlags: string[]) {
  // The file is parsed into a fresh object, so the comparison leaves the process environment
  // alone.
  const inFile: Environment = {}
  try {
    parseAndApply(readFileSync(path, 'utf8'), inFile)
  } catch {
    // An unreadable file gives the same null as a missing path, and the log line shows
    // `app-env=none` for both.
    return null
  }
  return {
    notInherited: Object.keys(inFile)
      .filter((name) => OWN_VARIABLE.test(name) && env[name] === undefined)
      .sort(),
    notInAppEnv: mainFlags.filter((name) => !(name in inFile) && name !== 'JARN_LAUNCHER'),
  }
}

export type FlagReport = ReturnType<typeof flagReport>

/** Compares the flags of this process with those of the build and of the env file. */
export function flagReport({
  env,
  commit,
  appEnvPath,
  baked = parseJson(BUILD.MAIN_VITE_FLAGS ?? ''),
}: FlagSource) {
  // One field of the wrong type rejects the whole record; the report then says `unbuilt` and uses
  // empty lists.
  const truth = BakedFlags.safeParse(baked).data
  const names = [...new Set([...(truth?.main ?? []), ...MAIN_FLAG_NAMES])].sort()
  // Only this part is hashed, with its entries sorted, so equal flags give equal hashes whatever
  // their order or commit. Changing a flag from one "set" value to another leaves the hash as it
  // was.
  const profile = {
    renderer: Object.fromEntries(Object.entries(truth?.renderer ?? {}).sort()),
    main: Object.fromEntries(names.map((name) => [name, flagState(env[name])])),
    dead: truth?.dead.toSorted() ?? [],
  }
  return {
    source: truth ? 'build' : 'unbuilt',
    build: { commit, dirty: truth?.dirty ?? null },
    ...profile,
    knownDead: truth?.knownDead.toSorted() ?? [],
    appEnv: appEnvPath ? compareEnvFile(appEnvPath, env, names) : null,
    profileHash: createHash('sha256').update(JSON.stringify(profile)).digest('hex').slice(0, 12),
  }
}

export function formatFlagReportLine(report: FlagReport): string {
  const { source, build, dead, knownDead, main, renderer, appEnv, profileHash } = report
  const list = (items: string[]) => items.join(',') || 'none'
  const pairs = (flags: Record<string, string>) => list(Object.entries(flags).map((pair) => pair.join(':')))
  const file = appEnv
    ? `app-env-missing=${list(appEnv.notInAppEnv)} not-inherited=${list(appEnv.notInherited)}`
    : 'app-env=none'
  // `??` keeps a false `dirty` visible as false; only null, from a missing record, prints as
  // unknown.
  return `[jarn-flags] source=${source} build=${build.commit} dirty=${build.dirty ?? 'unknown'} dead=${list(dead)} known-dead=${list(knownDead)} main=${pairs(main)} renderer=${pairs(renderer)} ${file} profile=${profileHash}`
}
