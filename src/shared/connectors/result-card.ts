export interface ResultItem {
  title: string
  subtitle?: string
  /** An https address. */
  url?: string
}

export interface ResultTable {
  title?: string
  columns: string[]
  rows: { cells: string[]; url?: string }[]
  /** How many records have no row. */
  more: number
  /** There may be more than `more`. */
  moreUnknown?: boolean
  /** The whole list in the service. */
  url?: string
}

/** What a call to a connected service found or changed. */
export interface ConnectorResultCard {
  /** The service's spoken name. */
  service: string
  kind: 'found' | 'changed'
  items: ResultItem[]
  /** How many records are not among `items`. */
  more: number
  /** Those of them that a spoken walk through the results goes on with. */
  rest?: ResultItem[]
  table?: ResultTable
}
