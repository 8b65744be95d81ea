/** The length of what the web says about a task in an application. */
export const LEARN_WEB_MAX_CHARS = 2400
