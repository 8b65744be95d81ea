/** A start for a link has the link among its arguments. It was followed then, and is not to be followed again. */
export const relaunchArguments = (args: readonly string[]): string[] =>
  args.filter((argument) => !/^[a-z][a-z\d+.-]+:\/\//i.test(argument))
