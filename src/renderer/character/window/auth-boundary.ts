/** Calls `reset` once for each change of the signed-in user. Null stands for nobody. */
export function conversationAuthBoundary(readIdentity: () => Promise<string | null>, reset: () => void) {
  /** Undefined until it is known; any identity then counts as a change. */
  let known: string | null | undefined

  const firstRead = readIdentity().then(
    (identity) => {
      if (known === undefined) known = identity
    },
    () => {},
  )

  return {
    identity: (): string | null => known ?? null,
    /** Undefined until the identity is known. */
    knownIdentity: () => known,
    firstRead,

    /** Resets at once, because an ask that follows the sign-in right away must go on. */
    changed(identity: string | null): void {
      if (identity === known) return
      known = identity
      reset()
    },
  }
}
