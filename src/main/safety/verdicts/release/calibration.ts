/*
 * Reads calibration entries and decides on which platforms they count. Text entries become pairs
 * of platform and battery, which calibratedFor filters for the platform asked about.
 * calibratedElsewhere returns the batteries that this filter leaves out, so the two results never
 * overlap.
 */
import { type Battery, isBattery } from '../../../../shared/safety/run-verdict.ts'

const PLATFORMS = ['darwin', 'win32', 'linux'] as const
export type CalibrationPlatform = (typeof PLATFORMS)[number]

export const DEFAULT_CALIBRATION_PLATFORM: CalibrationPlatform = 'darwin'

/** These read only asks and titles, which look the same on macOS and Windows. */
const TEXT_BATTERIES: readonly Battery[] = ['lane', 'dispatch', 'progress']

export const isCalibrationPlatform = (name: unknown): name is CalibrationPlatform =>
  (PLATFORMS as readonly unknown[]).includes(name)

export interface CalibrationEntry {
  platform: CalibrationPlatform
  battery: Battery
}

/** Reads "lane" or "win32:lane". Undefined for an unknown platform or battery. */
export function parseCalibrationEntry(
  entry: unknown,
  bare = DEFAULT_CALIBRATION_PLATFORM,
): CalibrationEntry | undefined {
  if (typeof entry !== 'string') return undefined
  // Without a colon the index is -1, so the slice from 0 keeps the whole name and `bare` supplies
  // the platform. ":lane" has an empty platform and is rejected.
  const colon = entry.indexOf(':')
  const [platform, battery] = [colon < 0 ? bare : entry.slice(0, colon), entry.slice(colon + 1)]
  return isCalibrationPlatform(platform) && isBattery(battery) ? { platform, battery } : undefined
}

/**
 * Drops unreadable entries silently. Callers that must notice them compare the lengths, as the
 * check of a release record does.
 */
export const parseCalibrationEntries = (entries: readonly string[], bare?: CalibrationPlatform) =>
  entries.flatMap((entry) => parseCalibrationEntry(entry, bare) ?? [])

const distinctBatteries = (entries: readonly CalibrationEntry[]) => [
  ...new Set(entries.map(({ battery }) => battery)),
]

export function calibratedFor(entries: readonly CalibrationEntry[], asked: CalibrationPlatform): Battery[] {
  // For entries "lane" and "ax-step" recorded on macOS, Windows gets lane here and ax-step from
  // calibratedElsewhere. Linux neither lends nor borrows, so there both are elsewhere.
  const counts = ({ platform, battery }: CalibrationEntry) =>
    platform === asked || (TEXT_BATTERIES.includes(battery) && platform !== 'linux' && asked !== 'linux')
  return distinctBatteries(entries.filter(counts))
}

export function calibratedElsewhere(
  entries: readonly CalibrationEntry[],
  asked: CalibrationPlatform,
): Battery[] {
  const here = calibratedFor(entries, asked)
  return distinctBatteries(entries).filter((battery) => !here.includes(battery))
}
