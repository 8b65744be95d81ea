/** What pages may know about the signed-in user; never a token. */
export interface SessionInfo {
  email: string | null
  userId: string
  expiresAt: string
}

/** "expired-offline": the session ran out while the auth service could not be reached. */
export type SessionLifecycle = 'signed-in' | 'expired-offline' | 'signed-out'

export type AuthErrorCode =
  | 'invalid_input'
  | 'network'
  | 'rate_limited'
  | 'not_confirmed'
  | 'invalid_credentials'
  | 'exists'
  | 'other'
  | 'cancelled'
  | 'timeout'

export interface AuthResult {
  ok: boolean
  session?: SessionInfo
  /** The account's e-mail address is not confirmed yet. */
  needsConfirm?: boolean
  /** A message for the user. */
  error?: string
  code?: AuthErrorCode
}

export interface MailResult {
  ok: boolean
  /** No mail was sent: the page opens in the user's browser, if the address has an account. */
  inBrowser?: boolean
  error?: string
}

export type SignInProvider = 'google' | 'apple'

/** The part of the configuration that pages may know. */
export interface PageConfig {
  supabaseUrl: string
  /** "prod" for production. */
  supabaseEnv: string
  devBuild: boolean
  /** Jarn's own. */
  version: string
}

declare module './ipc.ts' {
  interface AuthOps {
    'jarn:auth:session': () => (SessionInfo & { lifecycle: SessionLifecycle }) | null
    'jarn:auth:isSessionUnreadable': () => boolean
    'jarn:auth:config': () => PageConfig
    'jarn:auth:deviceId': () => string
    'jarn:auth:openSignIn': () => void
    /** The providers with which the auth service lets users sign in. */
    'jarn:auth:offeredProviders': () => readonly SignInProvider[]
    'jarn:auth:signInWithPassword': (email: string, password: string) => AuthResult
    'jarn:auth:signUpWithPassword': (email: string, password: string) => AuthResult
    'jarn:auth:signInWithProvider': (provider: SignInProvider) => AuthResult
    'jarn:auth:cancelProviderSignIn': () => void
    'jarn:auth:sendPasswordReset': (email: string) => MailResult
    'jarn:auth:resendConfirmation': (email: string) => MailResult
    'jarn:auth:signOut': () => void
  }
  interface AuthEvents {
    /** `userId` is null when nobody is signed in. */
    'jarn:authChanged': (signedIn: boolean, userId: string | null) => void
  }
}
