import { getDomain, parse } from 'tldts'

/** Hosts of services, under which many unrelated projects are found. */
const SHARED_DOMAINS = new Set(
  `github.com gitlab.com bitbucket.org vercel.com netlify.com cloudflare.com render.com fly.io heroku.com railway.com
  supabase.com supabase.co firebase.google.com google.com googleapis.com lovable.dev bolt.new replit.com v0.dev
  npmjs.com pypi.org crates.io stackoverflow.com youtube.com figma.com linear.app notion.so notion.com slack.com
  discord.com discord.gg x.com twitter.com linkedin.com facebook.com instagram.com medium.com reddit.com
  stripe.com posthog.com mixpanel.com amplitude.com plausible.io usefathom.com sentry.io openai.com anthropic.com
  apple.com microsoft.com amazon.com amazonaws.com wikipedia.org localhost.run ngrok.io example.com example.org`.split(
    /\s+/,
  ),
)

/** The domain in its plain form, without "www."; empty when the text is no public domain. */
export function normDomain(text: string): string {
  const { hostname, domain, isIp, isIcann, isPrivate } = parse(text.trim(), { allowPrivateDomains: true })
  if (!hostname || !domain || isIp || !(isIcann || isPrivate)) return ''
  return hostname.replace(/^www\./, '').replace(/\.$/, '')
}

/** Whether the domain belongs to a service and so identifies no project of the user. */
const isSharedHost = (domain: string): boolean =>
  SHARED_DOMAINS.has(domain) || SHARED_DOMAINS.has(getDomain(domain, { allowPrivateDomains: true }) ?? '')

/** The plain domains that can identify a project, each once. */
export const ownDomains = (domains: readonly string[] = []): string[] => [
  ...new Set(domains.map(normDomain).filter((domain) => domain !== '' && !isSharedHost(domain))),
]
