// "/auth/v1/…"
import { z } from 'zod'
import { text } from './common.ts'

const email = z.email('Unable to validate email address: invalid format')

/** "/token?grant_type=password" and "/signup" */
export const Credentials = z.object({ email, password: text })
export type Credentials = z.input<typeof Credentials>

/** "/token?grant_type=refresh_token": each token is accepted once. */
export const RefreshGrant = z.object({ refresh_token: text })
export type RefreshGrant = z.input<typeof RefreshGrant>

/** "/token?grant_type=pkce": the end of a sign-in with an outside provider. */
export const ProviderGrant = z.object({ auth_code: text, code_verifier: text })
export type ProviderGrant = z.input<typeof ProviderGrant>

/** "/oauth/token", as a form. A client that has no secret to prove names itself in `client_id`. */
export const OAuthGrant = z.discriminatedUnion('grant_type', [
  z.object({
    grant_type: z.literal('authorization_code'),
    code: z.string(),
    redirect_uri: z.string(),
    code_verifier: z.string(),
    client_id: z.string().optional(),
  }),
  z.object({
    grant_type: z.literal('refresh_token'),
    refresh_token: z.string(),
    client_id: z.string().optional(),
  }),
])
export type OAuthGrant = z.input<typeof OAuthGrant>

/** "/recover" */
export const RecoverRequest = z.object({ email })
export type RecoverRequest = z.input<typeof RecoverRequest>
export interface RecoverReply {
  /** No mail is sent: the service opens the page for a new password in the browser of its only user. */
  in_browser?: true
}

/** "/resend" */
export const ResendRequest = z.object({ type: z.literal('signup'), email })
export type ResendRequest = z.input<typeof ResendRequest>

/** "/settings" */
export interface AuthSettings {
  /** Whether users can sign in by "email", "google" and so on. */
  external: Record<string, boolean>
}

/** "/user" */
export interface AccountUser {
  id: string
  aud: 'authenticated'
  email: string
  created_at: string
  /** Absent until the e-mail address is confirmed. */
  email_confirmed_at?: string
  app_metadata: { provider: string }
  user_metadata: { full_name?: string; name?: string; given_name?: string }
}

/**
 * The reply of "/token", "/oauth/token" and, when no confirmation is required, "/signup", which otherwise
 * returns the user.
 */
export interface TokenReply {
  access_token: string
  token_type: 'bearer'
  expires_in: number
  /** Seconds since the epoch. */
  expires_at: number
  refresh_token: string
  user: AccountUser
}

/** The error body of "/auth/v1" paths, except "/oauth/…", which returns "error" and "error_description". */
export interface AuthRefusal {
  code: number
  error_code: string
  msg: string
}
