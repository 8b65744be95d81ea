/**
 * Names the analytics services of a project from three kinds of evidence: package names, marks in
 * HTML and names of called functions. Detection in HTML yields short marker names, which come back
 * to the second function as signals with the prefix "html:". Packages are looked up exactly, while
 * markers and function names go through ordered lists of patterns in which the first match wins.
 */
const PACKAGES = new Map<string, string>([
  ['posthog-js', 'PostHog'],
  ['posthog-node', 'PostHog'],
  ['mixpanel', 'Mixpanel'],
  ['mixpanel-browser', 'Mixpanel'],
  ['@amplitude/analytics-browser', 'Amplitude'],
  ['@amplitude/analytics-node', 'Amplitude'],
  ['amplitude-js', 'Amplitude'],
  ['@vercel/analytics', 'Vercel Analytics'],
  ['@segment/analytics-next', 'Segment'],
  ['@segment/analytics-node', 'Segment'],
  ['plausible-tracker', 'Plausible'],
  ['fathom-client', 'Fathom'],
  ['react-ga4', 'Google Analytics'],
])

/**
 * The broad words stand last, so that a specific service is tried before the general "Analytics".
 */
const BY_MARKER: [RegExp, string][] = [
  [/gtag|google/i, 'Google Analytics'],
  [/posthog/i, 'PostHog'],
  [/plausible/i, 'Plausible'],
  [/fathom/i, 'Fathom'],
  [/mixpanel/i, 'Mixpanel'],
  [/amplitude/i, 'Amplitude'],
  [/vercel|insights/i, 'Vercel Analytics'],
  [/segment|analytics/i, 'Analytics'],
]

/**
 * "mixpanelTrack" matches the first row and the last; the order makes it Mixpanel.
 */
const BY_FUNCTION: [RegExp, string][] = [
  [/mixpanel/i, 'Mixpanel'],
  [/posthog/i, 'PostHog'],
  [/amplitude/i, 'Amplitude'],
  [/analytic|track|telemetry|metric|stats/i, 'Analytics'],
]

/**
 * A new marker name also needs a matching row in BY_MARKER, or its signal names no provider.
 */
const MARKERS: [string, RegExp][] = [
  ['gtag', /\bgtag\s*\(|googletagmanager\.com|google-analytics\.com|\bga\('create'|\bG-[A-Z\d]{6,}\b/],
  ['posthog', /posthog\.(?:init|com)|\/static\/array\.js|window\.posthog/i],
  ['plausible', /plausible\.io|data-domain=|plausible\s*\(/i],
  ['fathom', /usefathom\.com|fathom\.trackPageview/i],
  ['mixpanel', /cdn\.mxpnl\.com|mixpanel\.(?:init|com)/i],
  ['amplitude', /amplitude\.(?:getInstance|init)|cdn\.amplitude\.com/i],
  ['vercel', /\/_vercel\/insights|@vercel\/analytics|va\.track\(/i],
  ['segment', /cdn\.segment\.com|analytics\.load\(|window\.analytics/i],
]

/** The marks that analytics services leave in a page. */
export const detectHtmlAnalytics = (html: string): string[] =>
  MARKERS.filter(([, mark]) => mark.test(html)).map(([name]) => name)

const named = (table: readonly [RegExp, string][], text: string) =>
  table.find(([word]) => word.test(text))?.[1]

/** The analytics services that "dep:", "html:" and "fn:" signals show. */
export function analyticsProvidersFromSignals(signals: readonly string[]): string[] {
  const found = signals.map((signal) => {
    // A signal with another prefix leaves kind undefined and adds nothing.
    const [, kind, text = ''] = /^(dep|html|fn):(.*)$/s.exec(signal) ?? []
    if (kind === 'dep') return PACKAGES.get(text)
    return kind && named(kind === 'html' ? BY_MARKER : BY_FUNCTION, text)
  })
  // "dep:posthog-js" and "html:posthog" both give PostHog, which is listed once.
  return [...new Set(found.flatMap((provider) => provider || []))]
}
