/** The service's settings in "service/.env" and the environment. The environment wins. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseEnv } from 'node:util'
import type { ModelSettings } from './settings.ts'

const ENV_FILE = join(import.meta.dirname, '.env')
const VENDOR_URL = 'https://api.anthropic.com'

/** Every variable of the service begins with one of these prefixes. Add the prefix of a new key here. */
const SERVICE_VARIABLE = /^JARN_MODEL/i

/** Returns undefined when neither a key nor an address is set. */
export function readModelSettings(
  environment: NodeJS.ProcessEnv,
  file = ENV_FILE,
): ModelSettings | undefined {
  const values = { ...(existsSync(file) ? parseEnv(readFileSync(file, 'utf8')) : {}), ...environment }
  const key = values.JARN_MODEL_KEY?.trim()
  const url = values.JARN_MODEL_URL?.trim()
  if (!key && !url) return undefined
  if (url && !/^https?:$/.test(URL.parse(url)?.protocol ?? '')) {
    throw new Error('JARN_MODEL_URL must be an address that begins with http:// or https://.')
  }
  return {
    // A local server needs no key, but the SDK would look for its own variables without one.
    key: key || 'no-key',
    url: url || VENDOR_URL,
    name: values.JARN_MODEL?.trim() || undefined,
    toolset: values.JARN_MODEL_TOOLSET?.trim().toLowerCase() !== 'off',
  }
}

/** Returns the environment for the application, which passes it on to every shell that it starts. */
export const withoutServiceVariables = (environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv =>
  Object.fromEntries(Object.entries(environment).filter(([name]) => !SERVICE_VARIABLE.test(name)))
