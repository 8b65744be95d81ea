const SCAN_CHARS = 12_000
const PROSE_MIN = 40
const HEAD_WORDS = 4

const CODE = /(```|~~~)[\s\S]*?(?:\1|$)|`[^`\n]*`/g
const LIST_ITEM = /^[ \t]*(?:\d{1,2}[.)]|[-*+•]|step \d{1,2}[:.)]?)[ \t]+(?:\[[ x]?\][ \t]+)?(\S.*)$/i
const COMMAND_LINE =
  /^(?:\$ |(?:run:? )?(?:npm|pnpm|yarn|bun|npx|git|cd|curl|brew|docker|pip|python3?|node|export|vercel|supabase|stripe|gh|aws|gcloud) )/i
/** What a person does in a web service's pages. */
const VERB =
  /\b(?:create|generate|add|copy|get|grab|find|enable|turn on|set up|set|register|configure|sign (?:up|in)|log in|open|go to|visit|connect|verify|invite|paste|update|point|obtain|issue|rotate|request|choose|select|save|head)\b/i
const SINGLE_STEP_VERB = /\b(?:create|generate|add|get|grab|copy|register|enable|obtain|issue)\b/i
/** A web service, or a word for its pages. */
const SERVICE =
  /\b(?:dashboard|console|portal|settings (?:page|tab)|developer (?:page|site)|control panel|(?:api|access|publishable|secret|service) keys?|webhooks?|oauth (?:app|client)|client (?:id|secret)|dns|domain|stripe|supabase|vercel|netlify|cloudflare|firebase|google cloud|aws|azure|github|gitlab|openai|anthropic|resend|sendgrid|mailgun|postmark|twilio|clerk|auth0|sentry|posthog|mixpanel|segment|algolia|mapbox|contentful|sanity|shopify|paypal|slack|discord|notion|airtable|heroku|railway|render|fly\.io|neon|planetscale|mongodb atlas|upstash|app store connect|play console|npm account)\b/i
const URL_SHAPE = /\bhttps?:\/\/\S+|\b[a-z\d-]+(?:\.[a-z\d-]+)+\/\S+/i
const ASKS_USER =
  /\?\s*$|\b(?:would you like|do you want|should i|shall i|want me to|let me know (?:if|which|whether)|which (?:one|option)|can you (?:confirm|tell))\b/im
const USER_ACTION_CUE =
  /\b(?:you(?:'ll| will)? (?:need to|have to|must|should)|you still|(?:left|remaining|next) (?:for you|steps?)|manual(?:ly)?|by hand|before (?:it|this|you can)|on your (?:side|end)|one-time setup|to finish)\b/i

interface SetupListResult {
  pass: boolean
  steps: number
  reason: 'empty' | 'code-only' | 'too-few-steps' | 'asks-user' | 'ok'
}

/** Whether an agent's reply looks like a list of things that the user must do in web services. */
export function findSetupList(reply: string): SetupListResult {
  const text = reply.slice(0, SCAN_CHARS)
  const fail = (reason: SetupListResult['reason'], steps = 0) => ({ pass: false, steps, reason })
  if (!text.trim()) return fail('empty')
  const prose = text.replace(CODE, ' ')
  if (prose.replace(/\s/g, '').length < PROSE_MIN) return fail('code-only')
  const items = prose
    .split('\n')
    .flatMap((line) => LIST_ITEM.exec(line)?.[1] ?? [])
    .map((item) => item.replace(/[*_]+/g, ''))
  const headOf = (item: string) => item.split(/\s+/).slice(0, HEAD_WORDS).join(' ')
  const steps = items.filter(
    (item) => !COMMAND_LINE.test(item) && VERB.test(headOf(item)) && SERVICE.test(item),
  )
  const hasUrlStep = steps.some((item) => SINGLE_STEP_VERB.test(headOf(item)) && URL_SHAPE.test(item))
  if (steps.length < 2 && !(steps.length === 1 && hasUrlStep)) return fail('too-few-steps', steps.length)
  if (ASKS_USER.test(prose) && !USER_ACTION_CUE.test(prose)) return fail('asks-user', steps.length)
  return { pass: true, steps: steps.length, reason: 'ok' }
}
