/*
 * Checks a release record of unknown shape and returns either a normalized copy or the empty
 * record. judgeReleaseProblems gathers the messages from the top level, the calibration and the
 * images, and parseJudgeRelease accepts a record only when there are none. One bad field therefore
 * discards the whole record, including its terms and calibration.
 */
import { isPlainObject, type JsonObject } from '../../../../shared/util/json.ts'
import {
  type CalibrationPlatform,
  DEFAULT_CALIBRATION_PLATFORM,
  isCalibrationPlatform,
  parseCalibrationEntry,
} from './calibration.ts'

/** What has been established about the hosted judge for a release. */
export interface JudgeRelease {
  v: 1
  /** Refers to the recorded acceptance of the judge's data terms. Nothing is sent while it is empty. */
  termsEvidence: string
  /** `platform` is that of the entries which name none. */
  calibration: { revision: number; batteries: string[]; platform?: CalibrationPlatform }
  /**
   * `helps` stays null while `measured` is false, so a result cannot be recorded before its
   * measurement.
   */
  images: { measured: boolean; helps: boolean | null }
}

/**
 * Shared by all calls, so it must be cloned before it is handed out.
 */
const EMPTY_JUDGE_RELEASE: JudgeRelease = {
  v: 1,
  termsEvidence: '',
  calibration: { revision: 0, batteries: [] },
  images: { measured: false, helps: null },
}

/**
 * Equal counts plus the presence of each field rule out extra fields as well as missing ones.
 */
const hasExactly = (value: unknown, ...fields: string[]): value is JsonObject =>
  isPlainObject(value) &&
  Object.keys(value).length === fields.length &&
  fields.every((field) => Object.hasOwn(value, field))

/**
 * Keeps the messages of the rules that do not hold, in the order of the rules.
 */
const broken = (rules: [holds: boolean, problem: string][]) =>
  rules.flatMap(([holds, problem]) => (holds ? [] : problem))

function areDistinctEntries(entries: unknown, bare?: CalibrationPlatform): boolean {
  if (!Array.isArray(entries)) return false
  const parsed = entries.flatMap((entry) => parseCalibrationEntry(entry, bare) ?? [])
  // One comparison catches both faults. An unreadable entry is missing from `parsed`, and a
  // duplicate collapses in the set: "lane" and "darwin:lane" give size 1 for 2 entries when the
  // bare platform is darwin.
  return new Set(parsed.map(({ platform, battery }) => `${platform}:${battery}`)).size === entries.length
}

function calibrationProblems(calibration: unknown): string[] {
  const fields = ['revision', 'batteries']
  if (!hasExactly(calibration, ...fields) && !hasExactly(calibration, ...fields, 'platform'))
    return ['calibration must be { revision, batteries } or { revision, batteries, platform }']
  // An omitted platform takes the default here, so it passes the platform rule below.
  const { revision, batteries, platform = DEFAULT_CALIBRATION_PLATFORM } = calibration
  return broken([
    [Number.isSafeInteger(revision) && Number(revision) >= 0, 'calibration.revision must be a whole number'],
    [isCalibrationPlatform(platform), 'calibration.platform must be darwin, win32 or linux'],
    [
      areDistinctEntries(batteries, isCalibrationPlatform(platform) ? platform : undefined),
      'calibration.batteries must be distinct battery names, each bare or as platform:battery',
    ],
  ])
}

function imagesProblems(images: unknown): string[] {
  if (!hasExactly(images, 'measured', 'helps')) return ['images must be { measured, helps }']
  const { measured, helps } = images
  return broken([
    [typeof measured === 'boolean', 'images.measured must be a boolean'],
    [helps === null || typeof helps === 'boolean', 'images.helps must be true, false or null'],
    [measured !== false || helps === null, 'images.helps must be null until images.measured is true'],
  ])
}

export function judgeReleaseProblems(value: unknown): string[] {
  if (!isPlainObject(value)) return ['not an object']
  const { v, termsEvidence, calibration, images } = value
  // Goes on after a failed rule, so one call reports the faults of all parts. A missing part
  // arrives as undefined and gets the message about its shape.
  return [
    ...broken([
      [
        hasExactly(value, 'v', 'termsEvidence', 'calibration', 'images'),
        'fields must be exactly v, termsEvidence, calibration, images',
      ],
      [v === 1, 'v must be 1'],
      [
        typeof termsEvidence === 'string' && termsEvidence.length <= 200,
        'termsEvidence must be a string of at most 200 characters',
      ],
    ]),
    ...calibrationProblems(calibration),
    ...imagesProblems(images),
  ]
}

/** A record with any problem counts as the empty one, with which every verdict abstains. */
export function parseJudgeRelease(value: unknown): JudgeRelease {
  const isSound = judgeReleaseProblems(value).length === 0
  // The clone keeps the changes below away from the caller's object and from the shared empty
  // record.
  const release = structuredClone(isSound ? (value as JudgeRelease) : EMPTY_JUDGE_RELEASE)
  // Naming macOS means the same as naming no platform, so both spellings end as one form.
  if (release.calibration.platform === DEFAULT_CALIBRATION_PLATFORM) delete release.calibration.platform
  // Terms of blanks alone become empty, and so count as unrecorded wherever they are tested for
  // truth.
  return { ...release, termsEvidence: release.termsEvidence.trim() }
}
