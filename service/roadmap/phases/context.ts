import type { Stack } from '../stack.ts'
import type { Subject } from '../subject.ts'

/** A step of a phase. It is done when its signs are found. */
export interface StepRule {
  title: string
  detail: string
  /** A request that can be handed over as it stands. */
  ask: string
  /** The files, packages or addresses that show it. */
  found: string[]
  /** What was found has been seen working. */
  isVerified?: boolean
}

const CODE = String.raw`\.(?:[jt]sx?|mjs|vue|svelte|astro|html|py|rb|php|go|rs|swift|kt|dart)$`
export const inFolder = (names: string, ending = CODE) => new RegExp(`(?:^|/)(?:${names})/.*${ending}`, 'i')
/** Matches code whose file, or a folder above it, has one of the names in its own. */
export const named = (names: string, ending = CODE) => new RegExp(`(?:^|/)[^/]*(?:${names}).*${ending}`, 'i')

/** The words for the tools that fit the project, so that each ask names the right one. */
function toolsFor({ framework, notable_deps }: Stack['assessed'], { has }: Subject) {
  const isPython = /^(?:Django|FastAPI|Flask|Streamlit|Python)$/.test(framework)
  const isSwift = /^Swift/.test(framework)
  const isNode = has(/^package\.json$/) || /^(?:Next\.js|Astro|Fastify|React Native)/.test(framework)
  const usesSupabase = has(/supabase/) || notable_deps.includes('Supabase')
  const pick = (python: string, swift: string, node: string, other = '') =>
    isPython ? python : isSwift ? swift : isNode ? node : other
  const ownSignIn = pick(
    'sessions and hashed passwords',
    'Sign in with Apple',
    'Better Auth',
    'a proven library',
  )
  return {
    usesSupabase,
    tests: pick(' with pytest', ' with XCTest', has(/^jest$/) ? ' with Jest' : ' with Vitest'),
    audit: pick(' with pip-audit', ' against their latest releases', ' with npm audit'),
    validation: pick('Pydantic', 'Codable', 'Zod', 'one common check'),
    data: usesSupabase ? 'Supabase' : pick('SQLite', 'SwiftData', 'Postgres', 'SQLite'),
    signIn: usesSupabase ? 'Supabase Auth' : has(/firebase/) ? 'Firebase Auth' : ownSignIn,
    registry: pick('PyPI', 'the Swift Package Index', 'npm', 'its registry'),
    settings: isSwift ? 'Config.example.xcconfig' : '.env.example',
  }
}

export type PhaseContext = ReturnType<typeof phaseContext>

/** What the steps of all phases are written from. `site` is the address of the live site, if it was reached. */
export function phaseContext(subject: Subject, stack: Stack, site: string | null) {
  return {
    ...subject,
    ...stack,
    site,
    framework: stack.assessed.framework,
    tools: toolsFor(stack.assessed, subject),
    isTool: stack.surface === 'tool',
    isPhone: stack.surface === 'phone',
  }
}

export const step = (title: string, detail: string, ask: string, ...found: string[][]): StepRule => ({
  title,
  detail,
  ask,
  found: found.flat(),
})
