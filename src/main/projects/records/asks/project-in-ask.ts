import { normText } from '../../../../shared/util/norm-text.ts'
import { normDomain } from '../domains.ts'
import { isGenericName, nameKeys } from '../names.ts'
import type { ProjectRecord } from '../project-record.ts'
import { domainMatchesInAsk } from './domains-in-ask.ts'

const MY_SITE_RE =
  /\b(?:my|our|the) (?:own )?(?:web ?site|site|web ?app|app|project|web ?page|landing page|repo(?:sitory)?|code ?base)\b/i

/** What an ask is about, and the part of a record that answers it. */
const FACETS: [RegExp, (record: ProjectRecord) => unknown][] = [
  [/\b(?:analytics|traffic|visitors?|page ?views?|users?)\b/i, ({ analytics }) => analytics.length > 0],
  [/\b(?:data ?base|supabase|tables?|sql|migrations?)\b/i, ({ db }) => db],
  [/\b(?:deploy\w*|hosting|hosted|vercel|netlify|live|online|down)\b/i, ({ host }) => host],
  [/\b(?:site|domain|page|url)\b/i, ({ domains }) => domains.length > 0],
  [/\b(?:repo\w*|pull requests?|prs?|commits?|issues?|github|gitlab)\b/i, ({ repo }) => repo],
  [/\b(?:folder|files?|code|build\w*|locally|localhost)\b/i, ({ folder }) => folder],
]

const onlyOne = (records: readonly ProjectRecord[]) => (records.length === 1 ? records[0]! : null)

const isFolderOnlyRecord = ({ folder, domains, repo, host, db, analytics }: ProjectRecord): boolean =>
  !!folder && !repo && !host && !db && domains.length === 0 && analytics.length === 0

/** A project's domain also stands for its subdomains; the longest one decides. */
function resolveProjectByDomain(records: readonly ProjectRecord[], domain: string): ProjectRecord | null {
  const owned = records.flatMap((record) =>
    record.domains
      .map(normDomain)
      .filter((own) => own && `.${domain}`.endsWith(`.${own}`))
      .map((own) => ({ record, length: own.length })),
  )
  const longest = Math.max(0, ...owned.map(({ length }) => length))
  const owners = [...new Set(owned.filter(({ length }) => length === longest).map(({ record }) => record))]
  return onlyOne(owners) ?? onlyOne(owners.filter(({ confirmedByUser }) => confirmedByUser))
}

/** The distinctive words of a record's names and domains. */
const recordNameTokens = (record: ProjectRecord): string[] => [
  ...nameKeys(record)
    .flatMap((key) => key.split(' '))
    .filter((word) => word.length >= 4 && !isGenericName(word)),
  ...record.domains
    .map((domain) => domain.split('.')[0]!)
    .filter((label) => label.length >= 3 && !isGenericName(label)),
]

/** Of projects that are named equally well: the only one with more than a folder, or with what the ask asks about. */
function ofTied(tied: readonly ProjectRecord[], ask: string): ProjectRecord | null {
  const richer = tied.filter((record) => !isFolderOnlyRecord(record))
  if (richer.length === 1) return richer[0]!
  const facets = FACETS.filter(([words]) => words.test(ask))
  const candidates = richer.length > 0 ? richer : tied
  return facets.length > 0
    ? onlyOne(candidates.filter((record) => facets.every(([, has]) => has(record))))
    : null
}

/** The project that an ask speaks of, by a domain or by its most specific name. Null rather than a guess. */
export function resolveProjectByAsk(records: readonly ProjectRecord[], ask: string): ProjectRecord | null {
  if (!ask.trim() || records.length === 0) return null
  const known = records.flatMap(({ domains }) => domains)
  for (const { domain } of domainMatchesInAsk(ask, known)) {
    const record = resolveProjectByDomain(records, domain)
    if (record) return record
  }

  const words = ` ${normText(ask)} `
  const named = records
    .map((record) => ({ record, keys: nameKeys(record).filter((key) => words.includes(` ${key} `)) }))
    .filter(({ keys }) => keys.length > 0)
    .map(({ record, keys }) => ({ record, keys, score: Math.max(...keys.map((key) => key.length)) }))
  const best = Math.max(0, ...named.map(({ score }) => score))
  const winners = named.filter(({ score }) => score === best)
  if (winners.length > 1)
    return ofTied(
      winners.map(({ record }) => record),
      ask,
    )
  const winner = winners[0]
  if (winner) {
    if (!isFolderOnlyRecord(winner.record)) return winner.record
    // "shop" may be a folder beside the record of "Shop Larkspur", which knows the site and the repository.
    const [key = ''] = winner.keys
    const [first = ''] = key.split(' ')
    const richer = records.filter(
      (record) =>
        record !== winner.record &&
        !isFolderOnlyRecord(record) &&
        (recordNameTokens(record).includes(first) || nameKeys(record).includes(key)),
    )
    return onlyOne(richer) ?? winner.record
  }
  if (!MY_SITE_RE.test(ask)) return null
  return onlyOne(records.filter(({ confirmedByUser }) => confirmedByUser)) ?? onlyOne(records)
}
