export interface Shortcuts {
  /** False when the system or another application holds the keys ("Alt+Space"). */
  register(keys: string, pressed: () => void): boolean
  /** Whether this application holds the keys. */
  isRegistered(keys: string): boolean
  unregister(keys: string): void
  unregisterAll(): void
}
