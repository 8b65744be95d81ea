const prefix = '--jarn-boot='

/**
 * The command line of a page's process sorts, drops and quotes what it is given, and adds switches of its own.
 * So the arguments travel as one.
 */
export function writeBootArguments(bootArguments: readonly string[]): string {
  return prefix + encodeURIComponent(JSON.stringify(bootArguments))
}

export function readBootArguments(commandLine: readonly string[]): string[] {
  const written = commandLine.findLast((argument) => argument.startsWith(prefix))
  return written ? JSON.parse(decodeURIComponent(written.slice(prefix.length))) : []
}
