/*
 * Offers Vercel's web analytics as a read-only tool in a session. A call cleans its arguments,
 * takes the current token, reads the numbers and returns them with a summary. Refusals become a
 * `ToolFailure` with advice for the model, except when the key itself is refused: then the token
 * source is told, and a `ReauthRequired` from it passes through the base class to the caller.
 */
import { clamp } from '../../../../shared/util/clamp.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { numberOr } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { TokenSource } from '../../contract/token-store.ts'
import type { VendorSessionDeps } from '../../contract/vendor-service.ts'
import { ToolFailure } from '../session/failures.ts'
import { readTool, textProperty } from '../session/tool-definition.ts'
import { type ServiceTool, ToolSession } from '../session/tool-session.ts'
import { fetchVercelAnalytics, keyRejected, listVercelProjects } from './vercel-reads.ts'

const DAY_MS = 86_400_000
const MAX_DAYS = 90
const MAX_NAME_CHARS = 200

interface VercelApi {
  tokens: TokenSource
  fetch: typeof fetch
  apiBase: string
  now(): number
}

const webAnalytics: ServiceTool<VercelApi> = {
  listed: readTool('web_analytics', {
    title: 'Vercel Web Analytics',
    description:
      'Reads how many visitors and page views a site on Vercel had over the last days (Vercel Web Analytics). Use it for traffic, visits and views of a project.',
    properties: {
      project: textProperty('The name or id of the Vercel project.'),
      days: { type: 'number', description: 'The period in days, ending now: 1 to 90 (default 7).' },
      domain: textProperty("The site's domain, by which the answer names it."),
      team: textProperty("The team's id or short name. Leave out unless the user names a team."),
    },
    required: ['project'],
  }),
  async run({ tokens, fetch, apiBase, now }, args, signal) {
    // These come from the model, so each is trimmed and limited before use. A blank project is
    // then caught below.
    const [project, domain, team] = [args.project, args.domain, args.team].map((value) =>
      trimmedText(value, MAX_NAME_CHARS),
    )
    if (!project) throw new ToolFailure('Say which Vercel project to read.')
    // Rounds before clamping, so 0.4 becomes 0 and then 1. A request for 365 days is cut to 90,
    // and a missing number gives 7.
    const days = clamp(Math.round(numberOr(args.days, 7)), 1, MAX_DAYS)
    // The clock is read once, so the period is exactly `days` long.
    const until = now()
    // The same token serves the read, the key check and the report of a refusal, so the source
    // learns exactly which token was refused.
    const token = await tokens.current()
    const access = { fetch, apiBase, signal }
    const named = presentFields({ domain, team })
    const period = { since: until - days * DAY_MS, until }
    const outcome = await fetchVercelAnalytics(access, { token, projectId: project, ...named, ...period })
    if (outcome.ok) {
      const { summary, visitors, pageviews } = outcome
      return { summary, project, ...presentFields({ domain }), days, visitors, pageviews }
    }
    // Both statuses can concern just the project or team, so they alone don't prove that the key
    // is bad.
    if (outcome.status === 401 || outcome.status === 403) {
      // Asks about the key itself first. Reporting a good key as refused would make the user sign
      // in again over a mistyped project.
      if (await keyRejected(access, token)) await tokens.onUnauthorized(token)
      throw new ToolFailure(
        `Vercel would not show ${project} with this token. Check the project name, team and the token's scope.`,
      )
    }
    // Only a 404 suggests a wrong name, so only then is a further request spent on the names. With
    // no names to offer, the plain error of the read is used.
    const known = outcome.status === 404 ? await listVercelProjects(access, token, team) : []
    if (known.length === 0) throw new ToolFailure(outcome.error)
    throw new ToolFailure(
      `Vercel has no project "${project}" for this key. Projects this key can read: ${known.join(', ')}.`,
    )
  },
}

export const VERCEL_TOOLS = [webAnalytics]

/** Reads the visitors and page views of the user's sites. */
export class VercelSourceSession extends ToolSession<VercelApi> {
  constructor({
    connection,
    tokens,
    fetch,
    now,
  }: Pick<VendorSessionDeps, 'connection' | 'tokens' | 'fetch' | 'now'>) {
    super({
      service: 'vercel',
      tools: VERCEL_TOOLS,
      api: { tokens, fetch, apiBase: trimEndChars(connection.endpoint, '/'), now },
      // Reached only for errors that `callTool` has no words for, since failed reads come back as
      // outcomes and end in a `ToolFailure`.
      explain: () => 'Could not read Vercel analytics.',
    })
  }
}
