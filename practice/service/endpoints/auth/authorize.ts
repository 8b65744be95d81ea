import { z } from 'zod'
import { checkRedirect } from '../../../../service/accounts/redirects.ts'
import { open, readQuery, redirect } from '../../../../service/http/endpoint.ts'

const Query = z.object({
  provider: z.enum(['google', 'apple']),
  redirect_to: z.string(),
  code_challenge: z.string().length(43),
  code_challenge_method: z.literal('s256'),
  scopes: z.string(),
})

/** The start of a sign-in with an outside provider: sends the browser on to the provider's own page. */
export const GET = open((call, { address, settings, tickets }) => {
  const query = readQuery(call, Query)
  checkRedirect(query.redirect_to, settings)
  const ticket = tickets.issue('provider', {
    provider: query.provider,
    redirect: query.redirect_to,
    challenge: query.code_challenge,
  })
  return redirect(`${address()}/provider?request=${ticket}&name=${query.provider}`)
})
