import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { readChromiumPreferences } from '../profiles/chromium.ts'
import { firefoxProfileFolder } from '../profiles/firefox.ts'
import { decodeMozLz4 } from '../profiles/mozlz4.ts'
import { choiceOfTemplate, isEngineId, type SearchEngineChoice } from './engines.ts'

const MAX_SETTINGS_BYTES = 4 * 1024 * 1024

async function firefoxEngine(home: string): Promise<SearchEngineChoice | null> {
  const profile = await firefoxProfileFolder(home)
  const file = profile && (await readFile(join(profile, 'search.json.mozlz4')).catch(() => null))
  const settings = file ? asObject(parseJson(decodeMozLz4(file, MAX_SETTINGS_BYTES) ?? '')) : null
  const engineId = trimmedText(asObject(settings?.metaData)?.defaultEngineId)
  if (!engineId) return null
  // A built-in engine's id may end in a region or, in older versions, in the id of its extension.
  const id = engineId.toLowerCase().split(/[-@]/)[0]!.replace(/^ddg$/, 'duckduckgo')
  if (isEngineId(id)) return { id }
  const urls = objectsOf(objectsOf(settings?.engines).find((engine) => engine.id === engineId)?._urls)
  return choiceOfTemplate((urls.find(({ type = 'text/html' }) => type === 'text/html') ?? urls[0])?.template)
}

/** The search engine that the user chose in a browser on macOS; null when its profile names none. */
export async function browserEngine(browser: string, home: string): Promise<SearchEngineChoice | null> {
  if (/^firefox/i.test(browser.trim())) return firefoxEngine(home)
  async function choiceIn(file: 'Preferences' | 'Secure Preferences') {
    const preferences = await readChromiumPreferences(browser, home, file)
    const provider = asObject(preferences?.default_search_provider_data)
    return choiceOfTemplate(asObject(provider?.template_url_data)?.url)
  }
  // On macOS Chromium keeps the settings that other programs like to change in a file of their own.
  return (await choiceIn('Secure Preferences')) ?? choiceIn('Preferences')
}
