import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { asObject, type JsonObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { canonicalBrowserApp } from '../../desktop/focus/browsers.ts'

/** Within "Application Support". */
export const CHROMIUM_DIRS: Record<string, string> = {
  'Google Chrome': 'Google/Chrome',
  'Google Chrome Beta': 'Google/Chrome Beta',
  'Google Chrome Canary': 'Google/Chrome Canary',
  'Brave Browser': 'BraveSoftware/Brave-Browser',
  'Microsoft Edge': 'Microsoft Edge',
  Arc: 'Arc/User Data',
  Vivaldi: 'Vivaldi',
  Chromium: 'Chromium',
  Browser: 'Browser',
}
const PROFILE_NAME = /^(?!.*\.\.)[\w .-]{1,64}$/

const readObject = async (path: string) => asObject(parseJson(await readFile(path, 'utf8').catch(() => '')))

/** The preferences of the profile that the browser used last; null when they can't be read. */
export async function readChromiumPreferences(
  app: string,
  home: string,
  file: 'Preferences' | 'Secure Preferences' = 'Preferences',
): Promise<JsonObject | null> {
  const name = CHROMIUM_DIRS[canonicalBrowserApp(app)]
  if (!name) return null
  const folder = join(home, 'Library', 'Application Support', name)
  const lastUsed = textOr(asObject((await readObject(join(folder, 'Local State')))?.profile)?.last_used, '')
  return readObject(join(folder, PROFILE_NAME.test(lastUsed) ? lastUsed : 'Default', file))
}

export async function chromiumSavedJsAllow(app: string, home: string): Promise<boolean | undefined> {
  const preferences = await readChromiumPreferences(app, home)
  return preferences ? asObject(preferences.browser)?.allow_javascript_apple_events === true : undefined
}
