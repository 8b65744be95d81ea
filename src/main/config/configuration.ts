import { BUILD } from './build-variables.ts'

/** The addresses and public keys of the backend and the reporting services. */
export interface DesktopConfig {
  supabaseUrl: string
  supabaseAnonKey: string
  oauthClientId: string
  oauthClientSecret: string
  posthogKey: string
  posthogHost: string
  oauthRedirectUri: string
  /** Empty leaves error reporting off. */
  sentryDsn: string
  /** The streaming speech-to-text service, which pages connect to themselves. */
  sttStreamUrl: string
  /** The realtime voice service, which the character page connects to itself. */
  realtimeUrl: string
  /** The ids under which Jarn is registered at services, such as "google=abc microsoft=def". */
  connectorClients: string
  /** Keeps the sign-ins of other backends apart from the production one's, which has no scope. */
  sessionScope: string
  /** The file with the settings of the service that the package brings along. */
  serviceSettings?: string | undefined
}

/** The service that a package without a backend brings along. */
export interface OwnService {
  url: string
  publicKey: string
  settingsFile: string
}

export type Environment = Record<string, string | undefined>
type PublicDefaults = Pick<
  DesktopConfig,
  | 'supabaseUrl'
  | 'supabaseAnonKey'
  | 'oauthClientId'
  | 'posthogKey'
  | 'posthogHost'
  | 'sentryDsn'
  | 'connectorClients'
>

// A release build gets its services from these build-time variables.
const PUBLIC_DEFAULTS: PublicDefaults = {
  supabaseUrl: BUILD.MAIN_VITE_SUPABASE_URL ?? '',
  supabaseAnonKey: BUILD.MAIN_VITE_SUPABASE_ANON_KEY ?? '',
  oauthClientId: BUILD.MAIN_VITE_OAUTH_CLIENT_ID ?? 'jarn-desktop',
  posthogKey: BUILD.MAIN_VITE_POSTHOG_KEY ?? '',
  posthogHost: BUILD.MAIN_VITE_POSTHOG_HOST ?? '',
  sentryDsn: BUILD.MAIN_VITE_SENTRY_DSN ?? '',
  connectorClients: BUILD.MAIN_VITE_CONNECTOR_CLIENTS ?? '',
}

/** Variables that a release ignores, so that nobody can redirect a user's Jarn to another service. */
const LOCKED_OVERRIDES: readonly string[] = [
  'JARN_SUPABASE_URL',
  'JARN_SUPABASE_ANON_KEY',
  'JARN_OAUTH_CLIENT_ID',
  'OAUTH_CLIENT_ID',
  'JARN_OAUTH_CLIENT_SECRET',
  'OAUTH_CLIENT_SECRET',
  'JARN_OAUTH_REDIRECT_URI',
  'JARN_POSTHOG_KEY',
  'JARN_POSTHOG_HOST',
  'JARN_SENTRY_DSN',
  'JARN_STT_STREAM_URL',
  'JARN_REALTIME_URL',
  'JARN_CONNECTOR_CLIENTS',
  'JARN_USE_PROD',
  'JARN_SERVICE_URL',
  'JARN_SERVICE_KEY',
]

interface ConfigurationSource {
  /** Whether this is a release, which ignores the overrides. */
  locked: boolean
  environment?: Environment
  publicDefaults?: PublicDefaults
  ownService?: OwnService | undefined
}

/** Its port changes with every start. */
const OWN_SERVICE_SCOPE = 'own-service'

/** Without a setting of its own, a development build talks to the service on this machine. */
function localService(environment: Environment): Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'> {
  return {
    supabaseUrl: environment.JARN_SERVICE_URL || 'http://127.0.0.1:47810',
    supabaseAnonKey: environment.JARN_SERVICE_KEY || 'jarn-local-public-key',
  }
}

function overridesOf({ locked, environment = process.env }: ConfigurationSource): Environment {
  const env = { ...environment }
  if (locked) for (const name of LOCKED_OVERRIDES) delete env[name]
  return env
}

/** Whether nobody names a backend: neither the build nor, in a development build, the environment. */
export function lacksBackend(source: ConfigurationSource): boolean {
  const { publicDefaults = PUBLIC_DEFAULTS } = source
  const env = overridesOf(source)
  return !(publicDefaults.supabaseUrl || env.JARN_SERVICE_URL || env.JARN_SUPABASE_URL)
}

/** Error reporting starts before the rest of the configuration is read. */
export function resolveSentryDsn(source: ConfigurationSource): string {
  const { publicDefaults = PUBLIC_DEFAULTS } = source
  return (overridesOf(source).JARN_SENTRY_DSN || publicDefaults.sentryDsn).trim()
}

export function loadConfig(source: ConfigurationSource): DesktopConfig {
  const { locked, publicDefaults = PUBLIC_DEFAULTS, ownService } = source
  const env = overridesOf(source)
  const defaults = {
    ...publicDefaults,
    ...(ownService
      ? { supabaseUrl: ownService.url, supabaseAnonKey: ownService.publicKey }
      : !locked && env.JARN_USE_PROD !== '1' && localService(env)),
  }
  const supabaseUrl = (env.JARN_SUPABASE_URL || defaults.supabaseUrl).trim().replace(/\/$/, '')
  const config: DesktopConfig = {
    supabaseUrl,
    supabaseAnonKey: (env.JARN_SUPABASE_ANON_KEY || defaults.supabaseAnonKey).trim(),
    // An empty client id or secret is deliberate and overrides the other sources.
    oauthClientId: (env.JARN_OAUTH_CLIENT_ID ?? env.OAUTH_CLIENT_ID ?? defaults.oauthClientId).trim(),
    oauthClientSecret: (env.JARN_OAUTH_CLIENT_SECRET ?? env.OAUTH_CLIENT_SECRET ?? '').trim(),
    posthogKey: (env.JARN_POSTHOG_KEY || defaults.posthogKey).trim(),
    posthogHost: (env.JARN_POSTHOG_HOST || defaults.posthogHost).trim(),
    oauthRedirectUri: (env.JARN_OAUTH_REDIRECT_URI || 'jarn://oauth/callback').trim(),
    sentryDsn: resolveSentryDsn(source),
    sttStreamUrl: (env.JARN_STT_STREAM_URL || 'wss://api.elevenlabs.io').trim().replace(/\/$/, ''),
    realtimeUrl: (env.JARN_REALTIME_URL || 'https://api.openai.com').trim().replace(/\/$/, ''),
    connectorClients: (env.JARN_CONNECTOR_CLIENTS || defaults.connectorClients).trim(),
    serviceSettings: ownService?.settingsFile,
    sessionScope: ownService ? OWN_SERVICE_SCOPE : sessionScopeOf(supabaseUrl, publicDefaults.supabaseUrl),
  }
  const missing = [
    !config.supabaseUrl && 'JARN_SUPABASE_URL',
    !config.supabaseAnonKey && 'JARN_SUPABASE_ANON_KEY',
    !config.oauthClientId && 'JARN_OAUTH_CLIENT_ID',
  ].filter(Boolean)
  if (missing.length > 0) console.warn(`[jarn-desktop] missing config: ${missing.join(', ')}`)
  return config
}

/** The banner's lines; keys appear only by their length. */
export function describeConfig(config: DesktopConfig, environment: Environment = process.env): string[] {
  const presence = (value: string) => (value ? `set (${value.length} chars)` : 'UNSET')
  const source = (...names: string[]) =>
    names.some((name) => environment[name]?.trim()) ? 'from env' : 'built-in default'
  const { supabaseUrl: url } = config
  return [
    `supabase env=${supabaseEnvOf(url)} ref=${supabaseRefOf(url) || 'custom'} url=${url} (${source('JARN_SUPABASE_URL')}), anonKey=${presence(config.supabaseAnonKey)} (${source('JARN_SUPABASE_ANON_KEY')})`,
    `oauth clientId=${presence(config.oauthClientId)} (${source('JARN_OAUTH_CLIENT_ID', 'OAUTH_CLIENT_ID')}), clientSecret=${presence(config.oauthClientSecret)}, redirect=${config.oauthRedirectUri}`,
    `posthog key=${presence(config.posthogKey)} host=${presence(config.posthogHost)}`,
    `sentry ${config.sentryDsn ? 'ON' : 'OFF'} — dsn=${presence(config.sentryDsn)} (${source('JARN_SENTRY_DSN')})`,
  ]
}

type BackendKind = 'production' | 'local' | 'custom'

export function supabaseEnvOf(url: string, production = PUBLIC_DEFAULTS.supabaseUrl): BackendKind {
  if (production && url === production.trim().replace(/\/$/, '')) return 'production'
  const host = URL.parse(url)?.hostname ?? ''
  return ['127.0.0.1', 'localhost', '[::1]'].includes(host) ? 'local' : 'custom'
}

/** Returns the product's web site, without a trailing slash. A non-production service hosts its own. */
export function siteUrlOf(url: string): string {
  const site = supabaseEnvOf(url) === 'production' ? BUILD.MAIN_VITE_SITE_URL : undefined
  return site || `${url}/site`
}

/** The reference of a hosted project; empty for any other address. */
export function supabaseRefOf(url: string): string {
  return /^([a-z0-9-]+)\.supabase\.co$/.exec(URL.parse(url)?.hostname ?? '')?.[1] ?? ''
}

export function sessionScopeOf(url: string, production = PUBLIC_DEFAULTS.supabaseUrl): string {
  if (supabaseEnvOf(url, production) === 'production') return ''
  return supabaseRefOf(url) || URL.parse(url)?.host || 'custom'
}
