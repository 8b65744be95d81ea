/** The helper cuts longer values: what Jarn reads of them has to fit into a prompt. */
export const VALUE_MAX = 20_000
