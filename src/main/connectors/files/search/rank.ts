/*
 * Gives each hit three numbers and sorts by the first that differs, the larger one ahead. Ranking
 * and strongNameHits reduce a request to the same cleaned terms in lower case, so they agree on
 * what a name match is. When no term is left, no hit counts as named, and the other two numbers
 * decide.
 */
import type { FileFindRequest, FileHit } from '../../../../shared/connectors/file-find.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { isCode } from './kinds.ts'
import { piecesInScope } from './scopes.ts'
import { screenshotWords, spotlightTerms } from './terms.ts'

const IN_PROJECT_MS = 60 * 24 * 3_600_000
/** Folder names that only code projects have. */
const PROJECT_FOLDERS = wordSet(
  'src lib test tests docs packages repos repositories projects code dev github workspace',
)
/**
 * From the dates of a request to the fields of a hit. The Spotlight tools write their rows under
 * these same fields.
 */
export const DATE_FIELD = { used: 'lastUsed', added: 'added', modified: 'modified' } as const

type Asked = Pick<FileFindRequest, 'nameTerms' | 'textTerms' | 'kinds' | 'sortBy'>

/** An old picture that somebody called "Screenshot" is no better than a screenshot with another name. */
function termsOf(asked: Asked): string[] {
  const meansScreenshot = screenshotWords(asked)
  return [...spotlightTerms(asked.nameTerms), ...spotlightTerms(asked.textTerms)]
    .filter((term) => !meansScreenshot(term))
    .map((term) => term.toLowerCase())
}

/**
 * A missing date counts as 0, so any date after 1970 beats it.
 */
const timeOf = (date: string | null) => (date ? Date.parse(date) : 0)
const recencyOf = ({ lastUsed, modified, added }: FileHit) =>
  Math.max(timeOf(lastUsed), timeOf(modified), timeOf(added))

/**
 * An empty list must be ruled out, as "every" is true for it. The terms are in NFC, so a name that
 * stores "é" as two characters has to be joined first.
 */
const isNamed = ({ name }: FileHit, terms: readonly string[]) =>
  terms.length > 0 && terms.every((term) => name.normalize('NFC').toLowerCase().includes(term))
const wantsCode = ({ kinds = [] }: Asked) => kinds.includes('text')
const isDocument = (hit: FileHit, asked: Asked) => wantsCode(asked) || !isCode(hit)

/**
 * The last piece is the file's own name, so a file called "test" isn't in a project for that.
 */
const isInProject = (path: string, scopes: readonly string[]) =>
  piecesInScope(path, scopes)
    .slice(0, -1)
    .some((piece) => PROJECT_FOLDERS.has(piece))

/** Files whose names hold every term come first, then documents before code, then the most recent. */
export function rankFileHits(hits: readonly FileHit[], request: Asked, scopes: readonly string[]): FileHit[] {
  const terms = termsOf(request)
  const { sortBy } = request
  const scored = hits.map((hit) => {
    const time = sortBy ? timeOf(hit[DATE_FIELD[sortBy]]) : recencyOf(hit)
    // A project file used today ranks like another file used 60 days ago. This shifts only the
    // time, so the first two numbers still come before it.
    const behind = !wantsCode(request) && isInProject(hit.path, scopes) ? IN_PROJECT_MS : 0
    return {
      hit,
      order: [Number(isNamed(hit, terms)), Number(isDocument(hit, request)), time - behind],
    }
  })
  return scored
    .toSorted((one, other) => {
      // Hits with equal numbers keep the order they came in, since the sort is stable.
      const differs = one.order.findIndex((value, at) => value !== other.order[at])
      return differs < 0 ? 0 : other.order[differs]! - one.order[differs]!
    })
    .map(({ hit }) => hit)
}

/** How many documents hold every term in their name. */
export const strongNameHits = (hits: readonly FileHit[], request: Asked): number =>
  hits.filter((hit) => isNamed(hit, termsOf(request)) && isDocument(hit, request)).length
