/*
 * Turns the many ways of writing a tool's name into one key, and that key into a logo reference. A
 * name first loses its plan note, capitals and leading at sign, then passes through the alias
 * table or the scope check, and the resulting key is looked up in the logo map. Keys without a row
 * there go on to the shared tool lookup, and last to a reference of kind none. Because names are
 * lowercased before the lookup, keys in both tables must be lowercase.
 */
import { toolRefFor } from '../../../tiles/tool-ref.ts'
import type { LogoRef } from './records.ts'

/**
 * For tools whose key is also their provider id. Cloudflare has a row of its own because the two
 * differ. The const assertion keeps the pairs as tuples with a literal kind, as the map's type
 * demands.
 */
const providers = (...ids: string[]) => ids.map((id) => [id, { kind: 'provider', id }] as const)
const site = (key: string, host: string) => [key, { kind: 'site', host }] as const
const app = (key: string, name: string) => [key, { kind: 'app', name }] as const
const agent = (key: string, name: string) => [key, { kind: 'agent', name }] as const

const TOOL_LOGOS: ReadonlyMap<string, LogoRef> = new Map<string, LogoRef>([
  ...providers('vercel', 'supabase', 'github', 'gitlab', 'bitbucket', 'posthog', 'plausible', 'sentry'),
  ...providers('stripe', 'netlify', 'railway', 'render', 'fly', 'firebase', 'clerk', 'auth0', 'resend'),
  ...providers('twilio', 'playwright', 'vitest', 'jest', 'cypress', 'vercel-analytics', 'convex', 'neon'),
  ...providers('planetscale', 'authjs', 'postmark', 'knock', 'polar', 'paddle', 'lemonsqueezy'),
  ...providers('aws-amplify'),
  ['cloudflare', { kind: 'provider', id: 'cloudflare-pages' }],
  site('lovable', 'lovable.dev'),
  site('v0', 'v0.dev'),
  site('bolt', 'bolt.new'),
  site('replit', 'replit.com'),
  site('mixpanel', 'mixpanel.com'),
  site('ga4', 'analytics.google.com'),
  site('react', 'react.dev'),
  site('vite', 'vite.dev'),
  site('next', 'nextjs.org'),
  site('tailwind', 'tailwindcss.com'),
  site('expo', 'expo.dev'),
  app('cursor', 'Cursor'),
  app('vs code', 'Visual Studio Code'),
  app('vscode', 'Visual Studio Code'),
  app('xcode', 'Xcode'),
  app('terminal', 'Terminal'),
  app('google chrome', 'Google Chrome'),
  app('chrome', 'Google Chrome'),
  agent('claude code', 'Claude Code'),
  agent('claude-code', 'Claude Code'),
  agent('codex', 'Codex'),
])

/** Other names of the tools above. A package in a scope named like a tool needs no row. */
const TOOL_ALIASES: Record<string, string> = {
  'auth.js': 'authjs',
  'cloudflare pages': 'cloudflare',
  'cloudflare workers': 'cloudflare',
  'fly.io': 'fly',
  'github pages': 'github',
  'google analytics': 'ga4',
  'google-analytics': 'ga4',
  'next-auth': 'authjs',
  'next.js': 'next',
  nextjs: 'next',
  'posthog-js': 'posthog',
  'posthog-node': 'posthog',
  'react-dom': 'react',
  tailwindcss: 'tailwind',
  'tailwind css': 'tailwind',
  'vercel analytics': 'vercel-analytics',
  'vercel/analytics': 'vercel-analytics',
  wrangler: 'cloudflare',
}

/**
 * The global flag lets replace remove several notes. It would make test() remember its position
 * between calls, whereas search() starts at the beginning each time.
 */
const PLAN_NOTE = /\s*\((?:recommended|planned|future[^)]*)\)\s*/gi

/** Whether an assessment names the tool as a choice to make, and not as something that it found. */
export const isRecommendation = (name: string): boolean => name.search(PLAN_NOTE) >= 0

/** Returns the same key for all ways of writing a tool's name. */
export function normalizeTool(name: string): string {
  // A note becomes a space, so that the words around it don't run together. Trimming comes before
  // the removal of the at sign, which is matched at the very start.
  const key = name.replace(PLAN_NOTE, ' ').trim().toLowerCase().replace(/^@/, '')
  // A key without a slash is its own scope, so both branches below then give the same result.
  const [scope = ''] = key.split('/')
  return TOOL_ALIASES[key] ?? (TOOL_LOGOS.has(scope) ? scope : key)
}

/**
 * The local map wins over the shared lookup, which receives the normalized key and not the name as
 * written.
 */
export function logoForTool(name: string): LogoRef {
  const key = normalizeTool(name)
  return TOOL_LOGOS.get(key) ?? toolRefFor(key) ?? { kind: 'none' }
}
