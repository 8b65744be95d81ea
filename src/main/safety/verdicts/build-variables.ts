import type { Environment } from '../../config/configuration.ts'

/** The variables that were set when the application was built. */
export const BUILD: Environment = (import.meta as { env?: Environment }).env ?? {}
