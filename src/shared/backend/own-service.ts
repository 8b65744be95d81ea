/** What the process of the service that a package brings along says first. */
export type OwnServiceStart =
  /** `hasLostAccounts` is set when the stored data was damaged, so that the service began anew. */
  { port: number; hasLostAccounts?: boolean } | { failure: string }

/** What it says afterwards. */
export interface OwnServiceCall {
  /** A page for the user's browser. Its address holds a secret and must not be logged. */
  openPage: string
}
