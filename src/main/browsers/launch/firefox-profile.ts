import { appendFile, readFile } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { parse } from 'ini'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'

const KEEP_SETTINGS = 'user_pref("remote.prefs.recommended", false);'

/**
 * Returns the folder of the profile that Firefox opens by default, from the text of "profiles.ini" and that file's folder.
 * Unlike for a mere look, no profile is guessed: Firefox would open the wrong one.
 */
export function firefoxUserProfile(ini: string, folder: string): string | undefined {
  const sections = Object.entries(parse(ini))
  const named = (prefix: string): JsonObject[] =>
    sections.filter(([name]) => name.startsWith(prefix)).map(([, keys]) => asObject(keys) ?? {})

  function resolved(path: string, isRelative: boolean): string | undefined {
    if (!path || path.includes('\0')) return undefined
    if (!isRelative) return isAbsolute(path) ? path : undefined
    return path.split('/').includes('..') ? undefined : join(folder, path)
  }
  const pathOf = ({ Path }: JsonObject) => textOr(Path, '')
  const isRelative = (profile: JsonObject) => String(profile.IsRelative) !== '0'

  const profiles = named('Profile').filter(pathOf)
  const installed = textOr(named('Install').find(({ Default }) => Default)?.Default, '')
  if (installed) {
    const owner = profiles.find((profile) => pathOf(profile) === installed)
    return resolved(installed, owner ? isRelative(owner) : !isAbsolute(installed))
  }
  const profile =
    profiles.find(({ Default }) => String(Default) === '1') ??
    (profiles.length === 1 ? profiles[0] : undefined)
  return profile && resolved(pathOf(profile), isRelative(profile))
}

/**
 * A Firefox that starts with its remote-control port otherwise stores settings for automated tests in the profile, such as
 * no phishing protection. Call it while Firefox is closed: it writes the file when it quits.
 */
export async function keepUserSettings(profile: string): Promise<void> {
  const file = join(profile, 'prefs.js')
  const preferences = await readFile(file, 'utf8').catch(() => '')
  if (!preferences.includes(KEEP_SETTINGS)) await appendFile(file, `\n${KEEP_SETTINGS}\n`, { mode: 0o600 })
}
