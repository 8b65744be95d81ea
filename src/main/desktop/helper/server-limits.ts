/** A helper that fails to start so often can't stay on this machine. */
export const SERVE_START_FAILURES = 3
/** How long a helper that stays may take until it can be asked. */
export const READY_TIMEOUT_MS = 5000
/** More than any command prints. */
export const MAX_LINE_CHARS = 32 * 1024 * 1024
