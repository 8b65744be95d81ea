/** The service's settings in "service/.env" and the environment. The environment wins. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseEnv } from 'node:util'
import type {
  ExchangeClient,
  JudgeSettings,
  ModelSettings,
  SearchSettings,
  ServiceSettings,
  SpeechSettings,
  VoiceSettings,
} from './settings.ts'

const ENV_FILE = join(import.meta.dirname, '.env')
const VENDOR_URL = 'https://api.anthropic.com'
const SPEECH_VENDOR_URL = 'https://api.elevenlabs.io'
const VOICE_VENDOR_URL = 'https://api.openai.com'
const SEARCH_VENDOR_URL = 'https://api.exa.ai'

/** Every variable of the service begins with one of these prefixes. Add the prefix of a new key here. */
const SERVICE_VARIABLE =
  /^KESTOVA_API_KEY$|^JARN_(?:MODEL|EXCHANGE_|JUDGE_URL$|SEARCH_(?:KEY|URL)$|SPEECH_(?:KEY|URL|VOICE)$|VOICE_(?:KEY|URL|MODEL|NAME)$)/i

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

/** Returns undefined when no key is set. */
export function readVoiceSettings(
  environment: NodeJS.ProcessEnv,
  file = ENV_FILE,
): VoiceSettings | undefined {
  const values = readValues(environment, file)
  const key = values.JARN_VOICE_KEY?.trim()
  if (!key) return undefined
  return {
    key,
    url: readUrl(values, 'JARN_VOICE_URL') || VOICE_VENDOR_URL,
    model: values.JARN_VOICE_MODEL?.trim() || undefined,
    voice: values.JARN_VOICE_NAME?.trim() || undefined,
  }
}

/** Returns undefined when no key is set. */
export function readSearchSettings(
  environment: NodeJS.ProcessEnv,
  file = ENV_FILE,
): SearchSettings | undefined {
  const values = readValues(environment, file)
  const key = values.JARN_SEARCH_KEY?.trim()
  return key ? { key, url: readUrl(values, 'JARN_SEARCH_URL') || SEARCH_VENDOR_URL } : undefined
}

/** Returns undefined unless both the key and the address are set. */
export function readJudgeSettings(
  environment: NodeJS.ProcessEnv,
  file = ENV_FILE,
): JudgeSettings | undefined {
  const values = readValues(environment, file)
  const [key, url] = [values.KESTOVA_API_KEY?.trim(), readUrl(values, 'JARN_JUDGE_URL')]
  return key && url ? { key, url } : undefined
}

/** Reads the clients that need a secret, one variable for each connected service. */
export function readExchangeClients(
  environment: NodeJS.ProcessEnv,
  file = ENV_FILE,
): Map<string, ExchangeClient> {
  const clients = new Map<string, ExchangeClient>()
  for (const [name, value] of Object.entries(readValues(environment, file))) {
    const service = /^JARN_EXCHANGE_([A-Z\d]+)$/.exec(name)?.[1]?.toLowerCase()
    if (!service || !value?.trim()) continue
    const [id, secret, tokenUrl] = value.trim().split(/\s+/)
    if (!id || !secret || URL.parse(tokenUrl ?? '')?.protocol !== 'https:')
      throw new Error(`${name} must be a client id, a secret and an https address, with blanks between them.`)
    clients.set(service, { id, secret, tokenUrl: tokenUrl! })
  }
  return clients
}

/** Reads the keys and addresses of all outside services. */
export const readServiceSettings = (
  environment: NodeJS.ProcessEnv,
  file = ENV_FILE,
): Pick<ServiceSettings, 'model' | 'speech' | 'voice' | 'search' | 'judge' | 'exchange'> => ({
  model: readModelSettings(environment, file),
  speech: readSpeechSettings(environment, file),
  voice: readVoiceSettings(environment, file),
  search: readSearchSettings(environment, file),
  judge: readJudgeSettings(environment, file),
  exchange: readExchangeClients(environment, file),
})

/** Returns the environment for the application, which passes it on to every shell that it starts. */
export const withoutServiceVariables = (environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv =>
  Object.fromEntries(Object.entries(environment).filter(([name]) => !SERVICE_VARIABLE.test(name)))
