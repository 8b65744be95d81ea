/** The user's yes to read-only looks at one machine, for every later task. */
export interface HostGrant {
  host: string
  scope: 'read-only'
  /** ISO time. */
  at: string
}
