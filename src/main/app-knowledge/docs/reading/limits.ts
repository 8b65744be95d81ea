const HOUR_MS = 3_600_000

/** How much may be read for one tool. */
export const FLY_BUDGET_MS = 120_000
export const FLY_MAX_PAGES = 100
export const FLY_PAGE_BYTES = 1024 * 1024
export const FLY_PER_HOST_DELAY_MS = 1000
/** The characters of all pages together, because the pack is built without a pause. */
export const FLY_TEXT_MAX = 400_000
export const FLY_SEARCH_TIMEOUT_MS = 12_000

/** How long a pack counts, and how long it is remembered that there was nothing to read. */
export const FLY_PACK_TTL_MS = 14 * 24 * HOUR_MS
export const FLY_EMPTY_TTL_MS = 24 * HOUR_MS
export const FLY_TRIGGER_EVERY_MS = 6 * HOUR_MS
export const FLY_SEARCH_EVERY_MS = 24 * HOUR_MS

export const FLY_MAX_QUEUE = 8
export const FLY_MAX_RECORDS = 200
