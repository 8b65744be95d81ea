/**
 * Derives the names of frameworks, languages, hosts and analytics tools from the signals read in a
 * repository. The signals may be nested in any mix of lists and objects; they are flattened to
 * texts, and each text is looked up as a "dep:" package, a file name or an "fn:" function name.
 * Both exported functions drop duplicates in order of first appearance before they cut the list.
 */
const byPackage = (names: Record<string, string>) =>
  new Map(Object.entries(names).map(([dep, name]) => [`dep:${dep}`, name]))

const STACK_NAMES = byPackage({
  next: 'Next.js',
  react: 'React',
  'react-native': 'React Native',
  expo: 'Expo',
  vue: 'Vue',
  nuxt: 'Nuxt',
  svelte: 'Svelte',
  astro: 'Astro',
  '@angular/core': 'Angular',
  electron: 'Electron',
  vite: 'Vite',
  typescript: 'TypeScript',
  tailwindcss: 'Tailwind',
  express: 'Express',
  '@supabase/supabase-js': 'Supabase',
  firebase: 'Firebase',
  '@prisma/client': 'Prisma',
  'drizzle-orm': 'Drizzle',
  stripe: 'Stripe',
  django: 'Django',
  fastapi: 'FastAPI',
})
/**
 * The patterns accept a file at the start or after a slash, so "api/go.mod" matches but "mygo.mod"
 * does not.
 */
const STACK_FILES: [RegExp, string][] = [
  [/(?:^|\/)tsconfig\.json$/, 'TypeScript'],
  [/(?:^|\/)(?:pyproject\.toml|requirements\.txt)$/, 'Python'],
  [/(?:^|\/)Cargo\.toml$/, 'Rust'],
  [/(?:^|\/)go\.mod$/, 'Go'],
  [/(?:^|\/)Package\.swift$|\.xcodeproj$/, 'Swift'],
  [/(?:^|\/)Gemfile$/, 'Ruby'],
  [/(?:^|\/)Dockerfile$/, 'Docker'],
  [/(?:^|\/)vercel\.json$/, 'Vercel'],
  [/(?:^|\/)netlify\.toml$/, 'Netlify'],
]
const ANALYTICS_PROVIDERS = byPackage({
  'posthog-js': 'PostHog',
  'posthog-node': 'PostHog',
  'mixpanel-browser': 'Mixpanel',
  '@amplitude/analytics-browser': 'Amplitude',
  '@vercel/analytics': 'Vercel Analytics',
  '@segment/analytics-next': 'Segment',
})

/**
 * Keys are ignored. Null, undefined and numbers have no values to walk, so they give no texts.
 */
const textsOf = (signals: unknown): string[] =>
  typeof signals === 'string' ? [signals] : Object.values(signals ?? {}).flatMap(textsOf)

export function stackFromSignals(signals: unknown): string[] {
  // An exact package match wins; any other text is tested against every file pattern. "dep:next"
  // gives "Next.js", and an unknown text gives nothing.
  const names = textsOf(signals).flatMap(
    (text) =>
      STACK_NAMES.get(text) ?? STACK_FILES.filter(([file]) => file.test(text)).map(([, name]) => name),
  )
  return [...new Set(names)].slice(0, 12)
}

export function analyticsFromSignals(signals: unknown): string[] {
  // Function names are searched without regard to case, so "fn:initPosthog" gives "PostHog".
  // Packages need an exact match instead.
  const calledIn = (text: string) =>
    ['Mixpanel', 'PostHog', 'Amplitude'].find((name) => text.toLowerCase().includes(name.toLowerCase()))
  const names = textsOf(signals).flatMap(
    (text) => (text.startsWith('fn:') ? calledIn(text) : ANALYTICS_PROVIDERS.get(text)) ?? [],
  )
  return [...new Set(names)].slice(0, 8)
}
