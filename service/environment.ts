/** The service's settings in "service/.env" and the environment. The environment wins. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseEnv } from 'node:util'
import type { ModelSettings, SpeechSettings } from './settings.ts'

const ENV_FILE = join(import.meta.dirname, '.env')
const VENDOR_URL = 'https://api.anthropic.com'
const SPEECH_VENDOR_URL = 'https://api.elevenlabs.io'

/** Every variable of the service begins with one of these prefixes. Add the prefix of a new key here. */
const SERVICE_VARIABLE = /^JARN_(?:MODEL|SPEECH_(?:KEY|URL|VOICE)$)/i

const readValues = (environment: NodeJS.ProcessEnv, file: string) => ({
  ...(existsSync(file) ? parseEnv(readFileSync(file, 'utf8')) : {}),
  ...environment,
})

function readUrl(values: NodeJS.ProcessEnv, name: string): string | undefined {
  const url = values[name]?.trim()
  if (url && !/^https?:$/.test(URL.parse(url)?.protocol ?? ''))
    throw new Error(`${name} must be an address that begins with http:// or https://.`)
  return url
}

/** Returns undefined when neither a key nor an address is set. */
export function readModelSettings(
  environment: NodeJS.ProcessEnv,
  file = ENV_FILE,
): ModelSettings | undefined {
  const values = readValues(environment, file)
  const key = values.JARN_MODEL_KEY?.trim()
  const url = readUrl(values, 'JARN_MODEL_URL')
  if (!key && !url) return undefined
  return {
    // A local server needs no key, but the SDK would look for its own variables without one.
    key: key || 'no-key',
    url: url || VENDOR_URL,
    name: values.JARN_MODEL?.trim() || undefined,
    toolset: values.JARN_MODEL_TOOLSET?.trim().toLowerCase() !== 'off',
  }
}

/** Returns undefined when no key is set. */
export function readSpeechSettings(
  environment: NodeJS.ProcessEnv,
  file = ENV_FILE,
): SpeechSettings | undefined {
  const values = readValues(environment, file)
  const key = values.JARN_SPEECH_KEY?.trim()
  if (!key) return undefined
  return {
    key,
    url: readUrl(values, 'JARN_SPEECH_URL') || SPEECH_VENDOR_URL,
    voice: values.JARN_SPEECH_VOICE?.trim() || undefined,
  }
}

/** Returns the environment for the application, which passes it on to every shell that it starts. */
export const withoutServiceVariables = (environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv =>
  Object.fromEntries(Object.entries(environment).filter(([name]) => !SERVICE_VARIABLE.test(name)))
