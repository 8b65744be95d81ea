/** The system's own secure storage, which seals a text for this user on this machine. */
export interface Secrets {
  available(): boolean
  /** Both throw when the system refuses. */
  seal(text: string): Uint8Array
  unseal(sealed: Uint8Array): string
}
