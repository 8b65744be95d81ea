import { z } from 'zod'
import { text } from './common.ts'

const client = {
  /** The id of the connected service. */
  provider: text.regex(/^[a-z\d]+$/),
  client_id: text,
}

/** "desktop-oauth-exchange" */
export const TokenExchangeRequest = z.discriminatedUnion('grant_type', [
  z.object({
    ...client,
    grant_type: z.literal('authorization_code'),
    code: text,
    redirect_uri: text,
    code_verifier: text,
  }),
  z.object({ ...client, grant_type: z.literal('refresh_token'), refresh_token: text }),
])
export type TokenExchangeRequest = z.input<typeof TokenExchangeRequest>
/** A refusal has the error "reauth" when the user must sign in again, and "not_configured" without a client. */
export interface TokenExchangeReply {
  ok: true
  /** What the service's token endpoint answered. */
  token: object
}
