/** Removes the link that started the application, so that a relaunch does not follow it again. */
export const relaunchArguments = (args: readonly string[]): string[] =>
  args.filter((argument) => !/^[a-z][a-z\d+.-]+:\/\//i.test(argument))
