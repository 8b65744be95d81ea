import { stripVTControlCharacters } from 'node:util'
import { maskSecretsForUser } from '../../shared/redaction/scrub/shapes.ts'

const REDACTED = '[redacted]'
const SHORTEST_VALUE = 6
const SECRET_VARIABLE = /TOKEN|SECRET|PASSWORD|API_KEY|PRIVATE_KEY/i

export type Redact = (text: string) => string

/** Returns a function that masks secrets in what a task stores, shows and logs. `env` is the application's own. */
export function createRedact(env: Record<string, string | undefined>): Redact {
  const values = Object.entries(env)
    .flatMap(([name, value = '']) =>
      SECRET_VARIABLE.test(name) && value.length >= SHORTEST_VALUE ? [value] : [],
    )
    .sort((a, b) => b.length - a.length)
  return (text) =>
    values.reduce(
      (masked, value) => masked.replaceAll(value, REDACTED),
      maskSecretsForUser(stripVTControlCharacters(text), REDACTED),
    )
}
