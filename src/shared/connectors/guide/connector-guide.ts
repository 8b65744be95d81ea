import { BUSINESS } from './business.ts'
import { DEVELOPMENT } from './development.ts'
import type { ConnectorGuideEntry } from './entry.ts'
import { THIS_COMPUTER } from './this-computer.ts'
import { WORK } from './work.ts'

export const CONNECTOR_GUIDE: readonly ConnectorGuideEntry[] = [
  ...THIS_COMPUTER,
  ...WORK,
  ...DEVELOPMENT,
  ...BUSINESS,
]

const byService = new Map(CONNECTOR_GUIDE.map((entry) => [entry.id, entry]))

/** Undefined for a server that the user added or that another app uses. */
export const connectorGuide = (service: string): ConnectorGuideEntry | undefined => byService.get(service)
