import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { ConnectorGroup } from '../../../../shared/connectors/groups.ts'
import { presentFields } from '../../../../shared/util/present.ts'

type Defaulted = 'icon' | 'authModes'
type Lists = 'hotTools' | 'topicWords' | 'keywords'

/** A catalog entry in short form. */
interface ServiceRow
  extends Omit<ConnectorCatalogEntry, 'group' | Defaulted | Lists>,
    Partial<Pick<ConnectorCatalogEntry, Defaulted>> {
  /** The server's own names of the tools to offer first, in lower case, with blanks between them. */
  hot?: string
  /** With commas between them, like `names`. */
  topics?: string
  names?: string
}

const listed = (text = '', separator = ',') =>
  text
    .split(separator)
    .map((each) => each.trim())
    .filter(Boolean)

/** Most services sign in with a client that needs no registration, and have a mark under their id. */
export const inGroup = (group: ConnectorGroup, rows: readonly ServiceRow[]): ConnectorCatalogEntry[] =>
  rows.map(({ hot, topics, names, ...row }) => ({
    icon: row.id,
    authModes: ['cimd', 'dcr'],
    ...row,
    group,
    ...presentFields({
      hotTools: listed(hot, ' ').map((tool) => `${row.id}_${tool}`),
      topicWords: listed(topics),
      keywords: listed(names),
    }),
  }))
