/*
 * Turns a written idea for a project without code into a full roadmap at the 'idea' stage.
 * planIdea splits the text with readIdea, sorts it by keywords into a surface and a nature, picks
 * the tools to begin with, and passes the resulting stack through stepsOf and phasesOf. ideaName
 * works apart from that: planIdea takes the name as an argument. Nothing is stored and no clock is
 * read, since the time comes in as an argument too.
 */
import type { ProjectRoadmap } from '../../src/shared/roadmap/roadmap.ts'
import { cutCharsSafe, ellipsize } from '../../src/shared/util/cut-text.ts'
import { oneLine } from '../../src/shared/util/one-line.ts'
import { capitalised } from '../../src/shared/util/words.ts'
import { phasesOf } from './assess.ts'
import type { StepRule } from './phases/context.ts'
import { stepsOf } from './phases/phases.ts'
import type { Stack, Surface } from './stack.ts'
import { subjectOf } from './subject.ts'

const NAME_WORDS = 4
const NAME_CHARS = 40
const QUOTE_CHARS = 300

interface Idea {
  text: string
  audience: string
  firstVersion: string
}

/** Reads the idea, and the lines "For: …" and "First version: …" that may follow it. */
export function readIdea(written: string): Idea {
  // The first line with the label wins, in any letter case, and a missing one gives ''. The label
  // goes into the pattern unescaped, so it must hold no regex signs.
  const lineOf = (label: string) => new RegExp(`^${label}:(.*)$`, 'im').exec(written)?.[1]?.trim() ?? ''
  return {
    text: oneLine(written.replace(/^(?:for|first version):.*$/gim, '')),
    audience: lineOf('For'),
    firstVersion: lineOf('First version'),
  }
}

const OPENING =
  /^(?:(?:i(?:['’]d| would)? (?:want|like|need)(?: to (?:build|make|create|have))?|(?:let['’]?s |please )?(?:build|make|create)(?: me)?)\s+)?(?:(?:an?|the|my)\s+)?/i
const KIND =
  /^(?:(?:command[- ]line|simple|small|new|free|little|web|mobile|iphone|ios|android|phone|online)\s+)*(?:app|application|site|website|web ?app|tool|service|platform|program|script|game|api|bot|page)\s+(?:(?:for|that|which|to|where|with|in which)\s+)?(?:(?:you|people|users|i)\s+(?:can\s+)?)?(?:(?:helps?|lets?)\s+(?:me|you|people|users)\s+(?:to\s+)?)?/i
const FILLER =
  /^(?:an?|the|my|your|their|and|or|of|for|to|with|in|on|at|by|from|so|when|that|which|who|where|as|near|them|me|i|is)$/i

/** Names the project after the first telling words of the idea. */
export function ideaName(text: string): string {
  const rest = text.replace(OPENING, '').replace(KIND, '')
  const words = (rest || text)
    .split(/[.!?,;:\n(]/)[0]!
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, NAME_WORDS)
  // Four words can end in the middle of a phrase: "tracking plants in my" becomes "tracking
  // plants". One word always stays, even a filler.
  while (words.length > 1 && FILLER.test(words.at(-1)!)) words.pop()
  return cutCharsSafe(capitalised(words.join(' ').replace(/["/\\]/g, '')), NAME_CHARS) || 'New project'
}

/**
 * The first match wins, so an iPhone app with a backend is 'phone'. Without a match it is 'web'.
 */
function surfaceOf(text: string): keyof typeof BEGINNINGS {
  if (/\b(?:iphone|ipad|ios|android|mobile app|phone app|app for (?:my|the) phone)\b/i.test(text))
    return 'phone'
  if (/\b(?:command[- ]line|cli|script|library|package)\b/i.test(text)) return 'tool'
  return /\b(?:api|backend|webhook)\b/i.test(text) ? 'server' : 'web'
}

const NATURES: Partial<Record<Surface, string>> = {
  phone: 'mobile_app',
  tool: 'library_cli',
  server: 'api_backend',
}

/** What a new project of each kind is best begun with. */
const BEGINNINGS = {
  web: ['Next.js', 'Vercel', 'Supabase'],
  phone: ['React Native with Expo', 'App Store', 'Supabase'],
  tool: ['Python', 'PyPI'],
  server: ['Fastify', 'Fly.io', 'Postgres'],
}

/** Draws the roadmap of a project that has no code yet. */
export function planIdea(written: string, key: string, name: string, at: string): ProjectRoadmap {
  const { text, audience, firstVersion } = readIdea(written)
  const surface = surfaceOf(text)
  const isPage = /\b(?:landing page|portfolio|homepage|blog|(?:web)?site for my)\b/i.test(text)
  const isForTeam = /\b(?:internal|(?:my|our|the) (?:team|office|company))\b/i.test(text)
  const webNature = isPage ? 'marketing_site' : isForTeam ? 'internal_tool' : 'consumer_product'
  // Page and team only decide for the web: an internal API stays 'api_backend'.
  const nature = NATURES[surface] ?? webNature
  const beginning = isPage ? ['Astro', 'Vercel'] : BEGINNINGS[surface]
  const [framework = 'unknown', hosting = 'unknown', ...notable_deps] = beginning
  const recommended = (tool: string) => `${tool} (recommended)`
  // Holds the bare tool names, for the texts of the steps; only the returned roadmap adds
  // "(recommended)".
  const stack: Stack = {
    assessed: { framework, hosting, notable_deps },
    nature,
    surface,
    hasServer: surface === 'server',
  }
  const about = [
    `"${ellipsize(text, QUOTE_CHARS)}"`,
    audience && `It is for ${ellipsize(audience, 120)}.`,
    firstVersion && `The first version: ${ellipsize(firstVersion, 200)}.`,
  ]
    .filter(Boolean)
    .join(' ')
  const first: StepRule[] = [
    {
      title: 'Write the plan on one page',
      detail: 'What it does, for whom, and what the first version leaves out.',
      ask: `Make a new folder for the project ${name} and write a one-page PLAN.md in it from this idea: ${about}`,
      found: [],
    },
    {
      title: 'Start the project',
      detail: 'A first version that runs, however small.',
      ask: `Start the project ${name} in its folder with ${beginning[0]}, with git from the first commit. The idea: ${about}`,
      found: [],
    },
  ]
  // plan comes after the spread, so it replaces the one from stepsOf. Its empty found lists make
  // phaseOf call the phase 'missing'.
  const steps = { ...stepsOf(subjectOf(name), stack, null), plan: first }
  return {
    version: 1,
    generated_at: at,
    repo: { full_name: key, default_branch: '', commit_sha: '', installation_id: 0, project_url: null },
    project_summary: ellipsize(text, QUOTE_CHARS),
    stack: {
      framework: recommended(framework),
      hosting: recommended(hosting),
      notable_deps: notable_deps.map(recommended),
    },
    stage: 'idea',
    nature,
    live_url: null,
    live_url_ok: false,
    phases: phasesOf(steps, at),
  }
}
