/** Formats a value so that all types that a message can carry are distinguishable. */
export function shape(value: unknown): string {
  if (value instanceof Date) return `Date(${value.getTime()})`
  if (value instanceof Uint8Array) return `Uint8Array(${value.join()})`
  if (Array.isArray(value)) return `[${value.map(shape).join()}]`
  if (typeof value === 'object' && value !== null) {
    return `{${Object.entries(value)
      .map(([name, field]) => `${name}:${shape(field)}`)
      .join()}}`
  }
  return typeof value === 'string' ? JSON.stringify(value) : String(value)
}
