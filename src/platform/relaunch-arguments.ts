/** Windows starts Jarn with it at login, and tells it in no other way. */
export const OPENED_AT_LOGIN = '--opened-at-login'

/** Removes the link or the login that started the application, so that a relaunch does not follow it again. */
export const relaunchArguments = (args: readonly string[]): string[] =>
  args.filter((argument) => argument !== OPENED_AT_LOGIN && !/^[a-z][a-z\d+.-]+:\/\//i.test(argument))
