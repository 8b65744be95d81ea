import { html, page } from '../../../service/http/page.ts'

/** What a code or a token stands for. It is written into the token itself, so no process has to keep it. */
export interface Grant {
  scope: string
  issuedAt: number
  /** How a refresh token goes on: Google keeps it, and others issue a new one at each use. */
  refreshes?: 'kept' | 'renewed'
  isRefreshToken?: boolean
}

const PREFIX = 'practice-'

const encode = (grant: Grant) => PREFIX + Buffer.from(JSON.stringify(grant)).toString('base64url')

export function grantOf(text: string | null | undefined): Grant | undefined {
  if (!text?.startsWith(PREFIX)) return undefined
  try {
    return JSON.parse(Buffer.from(text.slice(PREFIX.length), 'base64url').toString())
  } catch {
    return undefined
  }
}

/** Plays a vendor's token endpoint, which redeems codes and refresh tokens. */
export function answerTokenRequest(form: URLSearchParams): Response {
  const isRefresh = form.has('refresh_token')
  const grant = grantOf(form.get('code') ?? form.get('refresh_token'))
  if (!grant || Boolean(grant.isRefreshToken) !== isRefresh)
    return Response.json({ error: 'invalid_grant' }, { status: 400 })
  const { scope, refreshes } = grant
  const issuedAt = Date.now()
  const getsRefreshToken = isRefresh ? refreshes === 'renewed' : refreshes
  return Response.json({
    token_type: 'Bearer',
    expires_in: 3600,
    scope,
    access_token: encode({ scope, issuedAt }),
    ...(getsRefreshToken && {
      refresh_token: encode({ scope, issuedAt, refreshes, isRefreshToken: true }),
    }),
  })
}

interface SignInPage {
  vendor: string
  /** Says whether the access outlasts its first token, from what Jarn asks for. */
  refreshes(query: URLSearchParams): Grant['refreshes']
  /** What the redirect carries beside the code. */
  extra?: Record<string, string>
}

/** Plays a vendor's sign-in page, on which the user allows or refuses the access. */
export async function answerSignIn(
  request: Request,
  { vendor, refreshes, extra = {} }: SignInPage,
): Promise<Response> {
  const query = new URL(request.url).searchParams
  if (request.method !== 'POST') {
    const { headers, body } = page(
      'Sign in',
      html`<form class="card" method="post">
        <h1>Connect Jarn to ${vendor}?</h1>
        <p>You are signed in as ann@example.com. Jarn asks for: ${query.get('scope')}</p>
        <button class="main" name="answer" value="allow">Allow</button>
        <button name="answer" value="cancel">Cancel</button>
      </form>`,
    )
    return new Response(body as string, { headers })
  }
  const back = new URL(query.get('redirect_uri') ?? '')
  const isAllowed = new URLSearchParams(await request.text()).get('answer') === 'allow'
  const outcome = isAllowed
    ? {
        code: encode({ scope: query.get('scope') ?? '', issuedAt: Date.now(), refreshes: refreshes(query) }),
        ...extra,
      }
    : { error: 'access_denied' }
  for (const [name, value] of Object.entries({ ...outcome, state: query.get('state') ?? '' }))
    back.searchParams.set(name, value)
  return new Response(null, { status: 303, headers: { location: back.href } })
}
