import { asObject, textOr } from '../util/json.ts'

/** Returns what the service tells the user when it refuses until they change something; undefined for any other reply. */
export function lastingMessageOf(reply: unknown): string | undefined {
  const { lasting, message } = asObject(reply) ?? {}
  return (lasting === true && textOr(message, '')) || undefined
}
