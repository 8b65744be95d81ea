import { cutCharsSafe } from '../../../shared/util/cut-text.ts'

const RECORD = /^ {4}"?([^"=\s]+)"?\s*=\s*\{$/
const FIELD =
  /^ {8}(ApplicationType|CFBundleDisplayName|CFBundleExecutable|CFBundleName|CFBundleIdentifier)\s*=\s*"?([^";]*)"?;$/
const NAME_MAX = 80

export interface SimulatorUserApp {
  bundleId: string
  name: string
  /** Empty when it is unknown. */
  executable: string
}

/** Reads the user's apps from what `simctl listapps` prints, an old form of property list. */
export function parseUserApps(text: string): SimulatorUserApp[] {
  const apps: SimulatorUserApp[] = []
  let [key, fields]: [string, Record<string, string>] = ['', {}]
  for (const line of text.split('\n')) {
    const start = RECORD.exec(line)
    if (start) [key, fields] = [start[1]!, {}]
    const [, field, value = ''] = FIELD.exec(line) ?? []
    if (field) fields[field] = value.trim()
    if (line !== '    };' || fields.ApplicationType !== 'User') continue
    const executable = fields.CFBundleExecutable ?? ''
    apps.push({
      bundleId: fields.CFBundleIdentifier || key,
      name: cutCharsSafe(fields.CFBundleDisplayName || fields.CFBundleName || executable || key, NAME_MAX),
      executable: cutCharsSafe(executable, NAME_MAX),
    })
  }
  return apps
}

/** Reads the running apps' bundle ids from the simulator's `launchctl list`: "PID status UIKitApplication:ID[…]". */
export const parseRunningBundles = (text: string): Set<string> =>
  new Set([...text.matchAll(/^\d+\s+\S+\s+UIKitApplication:([\w.-]+)/gm)].map(([, id]) => id!))
