/*
 * Decides which tool an entry is about by searching its texts for known words. A named product
 * wins over the general kinds, SQL is tried before the terminal, and the category decides when
 * nothing matches. The result picks the row's icon, and its name can appear in the chip's label.
 */
import type { TimelineEntry } from './entries.ts'

/** The first pattern that matches decides. The name is also that of the logo. */
const NAMED_TOOLS: readonly (readonly [RegExp, string])[] = [
  [/\bsupabase\b/i, 'Supabase'],
  [/\bvercel\b/i, 'Vercel'],
  [/\bnetlify\b/i, 'Netlify'],
  [/\bcloudflare\b/i, 'Cloudflare'],
  [/\bfirebase\b/i, 'Firebase'],
  [/\bstripe\b/i, 'Stripe'],
  [/\bposthog\b/i, 'PostHog'],
  [/\bsentry\b/i, 'Sentry'],
  [/\bresend\b/i, 'Resend'],
  [/\bgithub\b/i, 'GitHub'],
  [/\bgitlab\b/i, 'GitLab'],
  [/\bfigma\b/i, 'Figma'],
  [/\blinear\.app\b|\bLinear\b/, 'Linear'],
  [/\bclaude code\b/i, 'Claude Code'],
  [/\bcodex\b/i, 'Codex'],
  [/\bcursor\b/i, 'Cursor'],
  [/\bxcode\b/i, 'Xcode'],
]

export interface TimelineTool {
  kind: 'named' | 'sql' | 'terminal' | 'report' | 'decision' | 'code'
  name?: string
}

const namedIn = (text: string) => NAMED_TOOLS.find(([pattern]) => pattern.test(text))?.[1]

/** Which tool an entry is about. */
export function detectTool({
  category,
  title,
  reportPath = '',
  tryAsk = '',
  summary = '',
  context = '',
}: TimelineEntry): TimelineTool {
  // Title and path are searched first, so a title about Stripe stays with Stripe even if the ask
  // mentions Supabase, which is earlier in the table.
  const primary = `${title} ${reportPath}`
  // A milestone's summary is the evidence of its whole phase, which may name tools that the step
  // has nothing to do with.
  const secondary = category === 'milestone' ? '' : `${tryAsk} ${summary} ${context}`
  const name = namedIn(primary) ?? namedIn(secondary)
  if (name) return { kind: 'named', name }
  const all = `${primary} ${secondary}`
  if (/\.sql\b|\b(?:migrations?|rls|sql)\b/i.test(all)) return { kind: 'sql', name: 'SQL migration' }
  if (/\b(?:terminal|cli|shell|npm|pnpm|yarn|bun|vitest|xcodebuild)\b/i.test(all))
    return { kind: 'terminal', name: 'Terminal' }
  return { kind: category === 'report' ? 'report' : category === 'cto' ? 'decision' : 'code' }
}
