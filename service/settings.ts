import type { SignInProvider } from '../src/shared/ipc/account.ts'

export interface ModelSettings {
  key: string
  /** The address of a server that speaks "/v1/messages". */
  url: string
  /** One model for every call, in place of the table by tier. */
  name?: string
  /** Whether the server knows the vendor's computer toolset. */
  toolset: boolean
}

export interface SpeechSettings {
  key: string
  /** The address of a server that speaks the ElevenLabs API. */
  url: string
  /** The id of the voice that reads texts aloud. */
  voice?: string
}

export interface VoiceSettings {
  key: string
  /** The address of a server that speaks the OpenAI Realtime API. */
  url: string
  model?: string
  /** The name of the voice. */
  voice?: string
}

export interface SearchSettings {
  key: string
  /** The address of a server that speaks the Exa search API. */
  url: string
}

export interface JudgeSettings {
  key: string
  /** The verdict provider's endpoint. */
  url: string
}

/** Jarn's client at an outside service that demands a secret. */
export interface ExchangeClient {
  id: string
  secret: string
  tokenUrl: string
}

export interface ServiceSettings {
  /** 0 takes a free port. */
  port: number
  /** The folder that holds the database. */
  folder: string
  accessTokenSeconds: number
  /** Whether an address must be confirmed by its link before it can sign in. */
  confirmMail: boolean
  /** The outside providers with which users can sign in. */
  providers: readonly SignInProvider[]
  /**
   * Opens a page in the browser of the service's only user, for a service that can't send mail. The address holds a secret:
   * other users of the computer must not see it.
   */
  openPage?(address: string): void
  /** The key that every caller sends. It identifies the application and is not a secret. */
  publicKey: string
  oauthClientId: string
  /** Empty for a client that cannot keep a secret. */
  oauthClientSecret: string
  /** Addresses that a sign-in may redirect to, beside those on this machine. */
  redirects: string[]
  /** The mail addresses of the administrators. */
  team: string[]
  /** Without it the model functions answer 503. */
  model?: ModelSettings
  /** Without it the speech functions answer 503. */
  speech?: SpeechSettings
  /** Without it "realtime-token" answers 503. */
  voice?: VoiceSettings
  /** Without it the web search answers 503. */
  search?: SearchSettings
  /** Without it "desktop-judge" answers 503. */
  judge?: JudgeSettings
  /** By the id of the connected service. Without any, "desktop-oauth-exchange" counts as missing. */
  exchange: ReadonlyMap<string, ExchangeClient>
  /** Where the user finds the keys, as the end of a sentence: "in …". */
  settingsPlace: string
  log(line: string): void
}

export const SERVICE_DEFAULTS: Omit<ServiceSettings, 'port' | 'folder'> = {
  accessTokenSeconds: 3600,
  confirmMail: false,
  providers: [],
  publicKey: 'jarn-local-public-key',
  oauthClientId: 'jarn-desktop',
  oauthClientSecret: '',
  redirects: ['jarn://oauth/callback', 'jarn://oauth/success'],
  team: [],
  exchange: new Map(),
  settingsPlace: 'service/.env',
  log: console.log,
}
