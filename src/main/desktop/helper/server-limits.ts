/** After this many failed starts, the persistent mode is abandoned. */
export const SERVE_START_FAILURES = 3
/** How long a persistent helper may take to become ready. */
export const READY_TIMEOUT_MS = 5000
/** More than any command prints. */
export const MAX_LINE_CHARS = 32 * 1024 * 1024
