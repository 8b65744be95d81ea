/** Returns the message of a thrown value. Never throws, whatever the value is. */
export function messageOf(error: unknown): string {
  try {
    return error instanceof Error ? error.message : String(error)
  } catch {
    // An object without a prototype cannot be converted to a string.
    return '[object Object]'
  }
}
