const prefix = '--jarn-boot='

/** A renderer's command line reorders, drops and quotes arguments and adds its own, so they are packed into one. */
export function writeBootArguments(bootArguments: readonly string[]): string {
  return prefix + encodeURIComponent(JSON.stringify(bootArguments))
}

export function readBootArguments(commandLine: readonly string[]): string[] {
  const written = commandLine.findLast((argument) => argument.startsWith(prefix))
  return written ? JSON.parse(decodeURIComponent(written.slice(prefix.length))) : []
}
