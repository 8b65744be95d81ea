/** The variables that were set when the application was built. */
export const BUILD: Record<string, string | undefined> =
  (import.meta as { env?: Record<string, string | undefined> }).env ?? {}
