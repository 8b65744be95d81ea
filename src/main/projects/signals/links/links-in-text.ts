/*
 * Finds web addresses in free text and keeps those that belong to one project: its repository, its
 * dashboards or its live site. Each address becomes at most one link in a normalised form, so that
 * different pages of a repository count as the same link. Callers gather the links of several
 * texts and then have strongestLinks add up the counts and choose one link for each service.
 */
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

export interface ProjectLink {
  service: 'GitHub' | 'GitLab' | 'Vercel' | 'Supabase' | 'Live site'
  url: string
  /** The weight of the evidence for it. */
  count: number
}

/**
 * Brackets and quotes end an address, so a Markdown link gives its target without the closing ")".
 */
const ADDRESS = /\bhttps?:\/\/[^\s"'`<>()[\]{}|\\]+/gi
const SUPABASE_REF = /^[a-z\d]{20}$/
const DEPLOYMENT = /\.(?:vercel\.app|netlify\.app|pages\.dev|onrender\.com|fly\.dev|web\.app|lovable\.app)$/
/** The address of one deployment or branch, which ends with it. */
const PREVIEW = /-git-|--|-(?=[a-z]*\d)[a-z\d]{9}-|^[\da-f]{8}\./

const repository = (
  service: 'GitHub' | 'GitLab',
  host: string,
  [owner, name = '']: string[],
  project: string,
) => {
  // For the project "shop", the path "/acme/shop.git" and the path "/acme/shop/issues/5" both give
  // "/acme/shop".
  const plain = name.replace(/\.git$/, '')
  return plain.toLowerCase() === project && { service, url: `https://${host}/${owner}/${plain}`, count: 1 }
}

function linkOf(address: string, project: string, isOwnDocument: boolean): ProjectLink | false {
  // Punctuation that ends a sentence isn't part of the address.
  const url = URL.parse(trimEndChars(address, '.,;:'))
  if (!url) return false
  const host = url.hostname.replace(/^www\./, '')
  const path = url.pathname.split('/').filter(Boolean)
  const supabase = (ref: string): ProjectLink => ({
    service: 'Supabase',
    url: `https://supabase.com/dashboard/project/${ref}`,
    count: 1,
  })
  if (host === 'vercel.com')
    return (
      path[1]?.toLowerCase() === project && {
        service: 'Vercel',
        url: `https://vercel.com/${path[0]}/${path[1]}`,
        count: 1,
      }
    )
  if (host === 'supabase.com')
    return (
      path[0] === 'dashboard' &&
      path[1] === 'project' &&
      SUPABASE_REF.test(path[2] ?? '') &&
      supabase(path[2]!)
    )
  if (host.endsWith('.supabase.co')) {
    const ref = host.split('.')[0]!
    return SUPABASE_REF.test(ref) && supabase(ref)
  }
  if (host === 'github.com') return repository('GitHub', host, path, project)
  if (host === 'gitlab.com') return repository('GitLab', host, path, project)
  // "shop-git-main-acme.vercel.app" is dropped for its "-git-", and so is a host with a
  // nine-character part that holds a digit, such as "-3f9k2m1qz-".
  if (!DEPLOYMENT.test(host) || PREVIEW.test(host)) return false
  // A host that starts with the project's name counts 3. Any other deployment counts 1, and only
  // in the project's own documents, since a transcript may mention other sites.
  const isNamed = host.startsWith(project)
  return (
    (isNamed || isOwnDocument) && { service: 'Live site', url: `https://${host}`, count: isNamed ? 3 : 1 }
  )
}

/** The links to the project's repository, dashboards and live site. `project` is its lower-case name. */
export const linksFromText = (text: string, project: string, isOwnDocument: boolean): ProjectLink[] =>
  [...text.matchAll(ADDRESS)].flatMap(([address]) => linkOf(address, project, isOwnDocument) || [])

/** For each service the link with the most evidence; the strongest comes first. */
export function strongestLinks(links: readonly ProjectLink[]): ProjectLink[] {
  // Two mentions of a named live site make 2 × 3 = 6, which beats five mentions of another at 1
  // each.
  const totals = [...Map.groupBy(links, ({ service, url }) => `${service} ${url}`).values()].map((same) => ({
    ...same[0]!,
    count: same.reduce((sum, { count }) => sum + count, 0),
  }))
  // The sort is stable, so among equal counts the link found first stays ahead.
  const strongest = totals.sort((a, b) => b.count - a.count)
  return strongest.filter((link, at) => strongest.findIndex(({ service }) => service === link.service) === at)
}
