/** The groups of the catalog, in their order on the page. */
export const CONNECTOR_GROUP_TITLES = {
  mac: 'On this Mac',
  mail: 'Mail and calendar',
  documents: 'Documents and files',
  planning: 'Tasks and projects',
  talk: 'Chat and meetings',
  development: 'Development',
  data: 'Databases',
  analytics: 'Analytics',
  money: 'Money',
  sales: 'Sales and support',
  marketing: 'Marketing',
  design: 'Design and websites',
  servers: 'Other servers',
} as const

/**
 * Derived from the titles, so a new group needs only a title there.
 */
export type ConnectorGroup = keyof typeof CONNECTOR_GROUP_TITLES
/**
 * Object.keys keeps the order in which the titles are written, but returns string[], hence the
 * cast.
 */
export const CONNECTOR_GROUPS = Object.keys(CONNECTOR_GROUP_TITLES) as ConnectorGroup[]
