/** Calls `reset` once for each change of the signed-in user. Null stands for nobody. */
export function conversationAuthBoundary(readIdentity: () => Promise<string | null>, reset: () => void) {
  /** Undefined until it has been read; any identity then counts as a change. */
  let known: string | null | undefined
  let epoch = 0
  let disposed = false

  const firstRead = readIdentity().then(
    (identity) => {
      if (epoch === 0) known = identity
    },
    () => {},
  )

  return {
    identity: (): string | null => known ?? null,
    /** Undefined until the identity has been read. */
    knownIdentity: () => known,
    firstRead,

    /** Resolves to false when the identity could not be read or a newer change overtook this one. */
    async changed(signedIn: boolean): Promise<boolean> {
      epoch += 1
      const own = epoch
      const identity = signedIn ? await readIdentity().catch(() => undefined) : null
      if (identity === undefined || disposed || own !== epoch) return false
      if (identity !== known) {
        known = identity
        reset()
      }
      return true
    },

    dispose(): void {
      disposed = true
      epoch += 1
    },
  }
}
