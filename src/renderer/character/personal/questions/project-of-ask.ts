/*
 * Works out which project, if any, an ask is about, from its wording, the project names on memory
 * items and the user's current project. Saved names are looked for first, and a relative reference
 * is tried only when none of them occurs. After that, a name spelled out in the ask wins over a
 * mention, and a mention over the current project. The winner is then matched with its saved
 * spelling and id, and ambiguous is returned where several candidates cannot be told apart.
 */
import type { MemoryItem } from '../../../../shared/memory/item.ts'
import { canonicalProject, type ProjectNames } from '../../../../shared/memory/project.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { trimChars } from '../../../../shared/util/trim-chars.ts'
import { relativeMemoryProject } from '../../../shared/memory/recall/project-keys.ts'

/** The project that the user is working on. */
export interface AskContext {
  project?: string
  projectPath?: string
}

interface MemoryProjectScope extends ProjectNames {
  ambiguous?: boolean
  /** A reference such as "yesterday's project" found no project at all. */
  referenceMissing?: boolean
  /** The ask speaks of a project that memory does not know. */
  newProject?: boolean
}

/** After "project", these begin no name: "our project deadline is in May", "in the shop project we use npm". */
const NO_NAME = phrase`(?:(?:budget|deadline|folder|goal|lead|manager|name|plan|status|team)s?|
  i|we|you|they|it|that|this|which|who|at|for|from|in|of|on|to|with|and|also|always|currently|now|only|still) `
/**
 * In "project web-admin uses bun" the capture is "web-admin". The g flag is required by matchAll,
 * which finds the declarations so that two in one ask can be called ambiguous.
 */
const DECLARATION_RE = new RegExp(
  phrase`\bproject (?!${NO_NAME})["“]?([^:,.?]{1,80}?)["”]? (?:uses?|has|is|prefers?)\b`,
  'gi',
)
const QUOTED_RE = /\bproject ["“]([^"”]{1,80})["”]/i
const SLUG = /\w+(?:[-_/]\w+)+/
const LEADING_SLUG_RE = phrase`^${SLUG}(?= |$)`
/**
 * The lookahead keeps people and times from passing as projects, as in "remember for me:".
 * "Remember for the shop project: use npm" captures "shop".
 */
export const SCOPED_SAVE = phrase`^(?:please )?(?:remember|save) for (?!(?:me|us|later|today|tonight|tomorrow|next|(?:mon|tues|wednes|thurs|fri|satur|sun|birth|holi|pay|week|yester)day)\b)(?:the )?(?:project )?([^:]{1,80}?)(?: project)?(?: only)?:`
const CORRECTION_RE = phrase`^(?:actually,? )?correction for ([^:]{1,80}?)(?: only)?:`
/**
 * No captured word may be a preposition, so the last one before the name counts: "about tests for
 * the shop project" yields "shop", not "tests for the shop". The capture keeps its trailing space,
 * which explicitName trims.
 */
const NAMED_RE = phrase`\b(?:for|about|in) (?:the )?(?:synthetic )?((?:(?!(?:for|about|in) )[\w./-]+ ){1,4})(?:project|repo)\b`
const NOT_A_NAME_RE = phrase`^(?:the|this|that|current|active|same|our|my|an?|another|(?:a |my |our )?new)\s*$`
const SLUG_AFTER_RE = phrase`\b(?:for|about|in) (${SLUG})`
const NEW_PROJECT_RE = phrase`\b(?:new|another)(?: \S+){0,3} (?:project|app|repo)\b`

/**
 * Drops undefined and empty strings as well as repeats, so a length above 1 means real
 * alternatives.
 */
const distinct = (values: (string | undefined)[]) => [...new Set(values.flatMap((value) => value || []))]
const sameName = (one = '', other = '') => one.toLowerCase() === other.toLowerCase()

function mentionedMemoryProjects(ask: string, names: readonly string[]): string[] {
  // The added spaces make this a whole-word test: "web" is not found in "website".
  const holds = (text: string, name: string) => ` ${normText(text)} `.includes(` ${normText(name)} `)
  const found = names.filter((name) => holds(ask, name))
  // "web-admin" does not also mention "web".
  return found.filter((name) => !found.some((other) => other.length > name.length && holds(other, name)))
}

function explicitName(ask: string, declared: string | undefined, context: AskContext, known: string[]) {
  const isCurrentProject = declared && normText(declared) === normText(context.project ?? '')
  const named = NAMED_RE.exec(ask)?.[1]
  const slug = SLUG_AFTER_RE.exec(ask)?.[1]
  // Many ordinary words have a hyphen ("about check-in"), so a slug alone must name a known project.
  const isProjectSlug = slug && known.some((name) => normText(name) === normText(slug))
  const scoped = SCOPED_SAVE.exec(ask)?.[1] ?? CORRECTION_RE.exec(ask)?.[1]
  // "Remember for this project:" captures "this". The empty result lets the caller fall back to a
  // mention or the current project.
  if (scoped && NOT_A_NAME_RE.test(scoped.replace(/ project$/i, ''))) return ''
  // The first pattern that matches wins, so the order is the priority. A declaration is cut to its
  // leading slug ("web-admin backend" gives "web-admin"), unless it names the current project,
  // whose own spelling is kept.
  const name =
    SCOPED_SAVE.exec(ask)?.[1] ??
    QUOTED_RE.exec(ask)?.[1] ??
    (isCurrentProject ? context.project : declared && (LEADING_SLUG_RE.exec(declared)?.[0] ?? declared)) ??
    CORRECTION_RE.exec(ask)?.[1] ??
    (named && !NOT_A_NAME_RE.test(named) ? named : undefined) ??
    (isProjectSlug ? slug : '')
  return trimChars(name, ' "“”\'.,')
}

/** The project that a question or a save is about. */
export function memoryProjectForAsk(
  ask: string,
  items: readonly MemoryItem[],
  context: AskContext,
): MemoryProjectScope {
  const names = distinct(items.map(({ entities }) => entities.project))
  const mentions = mentionedMemoryProjects(ask, names)
  const relative = mentions.length === 0 && relativeMemoryProject(ask, items)
  if (relative) return relative
  const declarations = [...ask.matchAll(DECLARATION_RE)]
  if (declarations.length > 1) return { ambiguous: true }
  const known = distinct([...names, context.project])
  const explicit = explicitName(ask, declarations[0]?.[1], context, known)
  // Must come before the fallback to the current project, which would otherwise be credited with
  // an ask about a new one.
  if (!explicit && mentions.length === 0 && NEW_PROJECT_RE.test(ask)) return { newProject: true }

  const said = explicit || mentions[0] || context.project
  if (!said) return {}
  const aliases = known.filter((alias) => normText(alias) === normText(said))
  // Spellings that differ only until normalized are settled by an exact match; a sole alias
  // replaces the spelling in the ask.
  if (aliases.length > 1 && !aliases.includes(said)) return { ambiguous: true }
  const name = aliases.length === 1 ? aliases[0]! : said

  const entitiesOf = (project: string) =>
    items.map(({ entities }) => entities).filter((entities) => sameName(entities.project, project))
  // Compares ids rather than names, because two mentioned names may belong to one project.
  const mentionedIds = mentions
    .flatMap(entitiesOf)
    .map(({ project = '', projectId }) => projectId ?? canonicalProject(project)?.id)
  if (!explicit && mentions.length > 1 && distinct(mentionedIds).length > 1) return { ambiguous: true }

  const path = sameName(name, context.project) ? context.projectPath : undefined
  const knownIds = distinct(entitiesOf(name).map(({ projectId }) => projectId))
  // One name with two saved ids can be told apart only by a path, and that is known just for the
  // current project.
  if (knownIds.length > 1 && !path) return { project: name, ambiguous: true }
  const identity = canonicalProject(name, path)
  // Without a path, the saved id goes before one derived from the name, so the scope stays tied to
  // the existing items.
  return { project: identity?.name, projectId: (!path && knownIds[0]) || identity?.id }
}
