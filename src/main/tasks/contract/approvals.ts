/**
 * The user's yeses of one task. A key from `commandKey` or `terminalCallKey` lets one command run once; a grant
 * such as `remoteReadGrant` stays.
 */
export interface Approvals {
  /** Returns whether the command may run, and uses up its one-time key. */
  allows(onceKey: string, grant?: string): boolean
  add(key: string): void
  remove(key: string): boolean
  list(): string[]
}

export function createApprovals(keys: Iterable<string> = []): Approvals {
  const held = new Set(keys)
  return {
    allows: (onceKey, grant) => (grant !== undefined && held.has(grant)) || held.delete(onceKey),
    add: (key) => void held.add(key),
    remove: (key) => held.delete(key),
    list: () => [...held],
  }
}
