/**
 * Sorts a service into a coarse kind by its name. The patterns are tried from top to bottom and
 * the first match wins, so their order matters: "Google Cloud DNS" fits both domains and hosting
 * and becomes 'domains'. A name without a match becomes 'other'.
 */
const KINDS: [string, RegExp][] = [
  ['payments', /stripe|paypal|paddle|lemon squeezy|adyen|square|braintree/i],
  ['email', /resend|sendgrid|mailgun|postmark|mailchimp|\bses\b|\be-?mail/i],
  ['auth', /clerk|auth0|okta|oauth|workos|sign-?in/i],
  ['ai', /openai|anthropic|gemini|mistral|replicate|hugging ?face|\bai\b/i],
  ['domains', /\bdns\b|domain|namecheap|godaddy|registrar/i],
  ['analytics', /posthog|mixpanel|segment|amplitude|analytics|sentry|datadog/i],
  ['code', /github|gitlab|bitbucket|npm/i],
  ['database', /supabase|neon|planetscale|mongo|firebase|upstash|redis|database|postgres/i],
  ['hosting', /vercel|netlify|cloudflare|heroku|railway|render|fly\.io|aws|azure|google cloud|hosting/i],
]

/** A coarse kind for analytics, which never get the name itself. */
export const serviceKindOf = (service: string): string =>
  KINDS.find(([, names]) => names.test(service))?.[0] ?? 'other'
