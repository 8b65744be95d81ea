import type { ProjectContribution } from '../../../../shared/ipc/registry.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { normDomain, ownDomains } from '../domains.ts'
import { nameKeys } from '../names.ts'
import type { ProjectRecord } from '../project-record.ts'
import { withoutSlash } from './apply-claim.ts'

const plainUrl = (url?: string): string => withoutSlash(url?.toLowerCase())

/** The id of a record that starts with this claim. */
export function idFrom({
  folder,
  repo,
  host,
  db,
  domains = [],
  brand,
  names = [],
}: ProjectContribution): string {
  const domain = domains.map(normDomain).find(Boolean)
  const name = (brand || names[0] || '').trim()
  if (folder) return `path:${withoutSlash(folder)}`
  if (repo?.url) return `repo:${plainUrl(repo.url)}`
  if (host?.projectId) return `host:${host.projectId.toLowerCase()}`
  if (db?.ref) return `db:${db.ref.toLowerCase()}`
  return domain ? `domain:${domain}` : `name:${normText(name) || name.toLowerCase()}`
}

/** Whether another repository, or without one another folder, shows that a shared domain is no proof. */
function identityConflict(record: ProjectRecord, claim: ProjectContribution): boolean {
  const differ = (one: string, other: string) => one !== '' && other !== '' && one !== other
  const [known, claimed] = [plainUrl(record.repo?.url), plainUrl(claim.repo?.url)]
  if (known && claimed) return known !== claimed
  return differ(withoutSlash(record.folder), withoutSlash(claim.folder))
}

/** The records of the project that the claim is about. More than one shows that they are one project. */
export function matchingRecords(
  records: readonly ProjectRecord[],
  claim: ProjectContribution,
): ProjectRecord[] {
  const domains = ownDomains(claim.domains)
  const keys = nameKeys(claim)
  const same = (one: string | undefined, other: string | undefined) => !!one && one === other
  return records.filter(
    (record) =>
      (ownDomains(record.domains).some((domain) => domains.includes(domain)) &&
        !identityConflict(record, claim)) ||
      same(plainUrl(record.repo?.url), plainUrl(claim.repo?.url)) ||
      same(withoutSlash(record.folder), withoutSlash(claim.folder)) ||
      same(record.host?.projectId?.toLowerCase(), claim.host?.projectId?.toLowerCase()) ||
      same(record.db?.ref?.toLowerCase(), claim.db?.ref?.toLowerCase()) ||
      nameKeys(record).some((key) => keys.includes(key)),
  )
}

/** Whether the claim names no project, such as an analytics dashboard seen in a browser. */
export const isUnbound = ({ names = [], brand, domains, repo, host, folder }: ProjectContribution): boolean =>
  !brand &&
  !folder &&
  !repo?.url &&
  !host?.projectId &&
  names.every((name) => name.trim() === '') &&
  ownDomains(domains).length === 0

const onlyOne = (records: readonly ProjectRecord[]) => (records.length === 1 ? records[0]! : null)

/** The one record that a claim about no named project can belong to. */
export function unboundTarget(
  records: readonly ProjectRecord[],
  { analytics = [], db }: ProjectContribution,
): ProjectRecord | null {
  const entry = analytics.find(({ dashboardUrl }) => dashboardUrl)
  if (entry) {
    const url = withoutSlash(entry.dashboardUrl)
    const exact = records.filter((record) =>
      record.analytics.some(({ dashboardUrl }) => dashboardUrl && withoutSlash(dashboardUrl) === url),
    )
    const waiting = records.filter((record) =>
      record.analytics.some(
        ({ provider, dashboardUrl }) =>
          !dashboardUrl && provider.toLowerCase() === entry.provider.toLowerCase(),
      ),
    )
    return onlyOne(exact.length > 0 ? exact : waiting)
  }
  if (!db?.ref) return null
  const exact = records.filter((record) => record.db?.ref?.toLowerCase() === db.ref!.toLowerCase())
  const waiting = records.filter(
    (record) => record.db && !record.db.ref && (!db.provider || record.db.provider === db.provider),
  )
  return onlyOne(exact.length > 0 ? exact : waiting)
}
