/** Returns the OAuth client id that a connector's catalog entry was registered with, when it is well formed. */
export function registeredClientId(entry: { registeredClientId?: string | null }): string | undefined {
  const id = entry.registeredClientId?.trim() ?? ''
  return /^[\w.-]{1,128}$/.test(id) ? id : undefined
}
