/**
 * Holds the screenshot note in its Mac wording; the permission rows pass it through `ownLine`.
 */
export const SCREENSHOT_NOTE =
  'Jarn takes pictures of your screen so that it can help. They stay on this Mac, except for those that it needs to answer you or to do what you asked.'
