/** The word lists of the router's reply, which the service's schema and the page's parser share. */

export const MEANS_SURFACES = ['app', 'web', 'cli', 'mcp', 'connector', 'none'] as const
export const MEANS_GOALS = ['read', 'write', 'open', 'none'] as const
export const ASK_KINDS = ['open', 'look', 'answer', 'converse', 'do', 'show'] as const
export const GUIDE_MODES = ['do', 'show_how', 'teach', 'coach', 'tour', 'explain'] as const
export const MEMORY_GOALS = ['look', 'save', 'change', 'forget'] as const
/** Where the value of a fact to save comes from. */
export const MEMORY_VALUES = ['ask', 'screen', 'answer', 'none'] as const
