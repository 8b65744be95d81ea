/** How many records a card shows. */
export const MAX_RESULT_ITEMS = 5
/** How many of them the user can be taken through. */
export const MAX_WALK_ITEMS = 25
