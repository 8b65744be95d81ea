export interface ServiceSettings {
  /** 0 takes a free port. */
  port: number
  /** Everything that the service keeps lies in here. */
  folder: string
  accessTokenSeconds: number
  /** Whether an address must be confirmed by its link before it can sign in. */
  confirmMail: boolean
  /** The key that every caller of the backend sends. It names the application and keeps nothing secret. */
  publicKey: string
  oauthClientId: string
  /** Empty for a client that can keep no secret. */
  oauthClientSecret: string
  /** Addresses that a sign-in may lead back to, beside those on this machine. */
  redirects: string[]
  analyticsKey: string
  errorReportKey: string
  /** The mail addresses of the maker's own people. */
  team: string[]
  /** The pause between two pieces of a streamed reply. */
  streamPauseMs: number
  log(line: string): void
}

export const DEFAULT_SETTINGS: Omit<ServiceSettings, 'port' | 'folder'> = {
  accessTokenSeconds: 3600,
  confirmMail: true,
  publicKey: 'jarn-local-public-key',
  oauthClientId: 'jarn-desktop',
  oauthClientSecret: '',
  redirects: ['jarn://oauth/callback', 'jarn://oauth/success'],
  analyticsKey: 'jarn-practice-analytics-key',
  errorReportKey: 'jarn_practice_error_key',
  team: [],
  streamPauseMs: 40,
  log: console.log,
}
