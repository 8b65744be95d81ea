import { presentFields } from '../../util/present.ts'
import type { ConnectorCatalogEntry } from '../catalog-entry.ts'
import type { ConnectorGroup } from '../groups.ts'

type Defaulted = 'icon' | 'authModes'
type Lists = 'hotTools' | 'topicWords' | 'keywords' | 'everyday' | 'creates' | 'sites'

/** A catalog entry in short form. */
interface ServiceRow
  extends Omit<ConnectorCatalogEntry, 'group' | Defaulted | Lists>,
    Partial<Pick<ConnectorCatalogEntry, Defaulted>> {
  /** The server's own names of the tools to offer first, in lower case, with blanks between them. */
  hot?: string
  /** With commas between them, like `names`. */
  topics?: string
  names?: string
  creates?: string
  sites?: string
  /** By the name in lower case. */
  everyday?: Record<string, string>
}

const listed = (text = '', separator = ',') =>
  text
    .split(separator)
    .map((each) => each.trim())
    .filter(Boolean)

/** Most services sign in with a client that needs no registration, and have a mark under their id. */
export const inGroup = (group: ConnectorGroup, rows: readonly ServiceRow[]): ConnectorCatalogEntry[] =>
  rows.map(({ hot, topics, names, creates, sites, everyday, ...row }) => ({
    icon: row.id,
    authModes: ['cimd', 'dcr'],
    ...row,
    group,
    ...presentFields({
      hotTools: listed(hot, ' ').map((tool) => `${row.id}_${tool}`),
      topicWords: listed(topics),
      keywords: listed(names),
      creates: listed(creates),
      sites: listed(sites),
      everyday:
        everyday &&
        Object.fromEntries(Object.entries(everyday).map(([name, phrases]) => [name, listed(phrases)])),
    }),
  }))
