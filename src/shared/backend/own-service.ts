/** What the process of the service that a package brings along says first. */
export type OwnServiceStart = { port: number } | { failure: string }
