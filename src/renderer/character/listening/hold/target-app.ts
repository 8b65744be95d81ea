type FrontApps = Pick<Window['jarn'], 'frontmostApp' | 'lastUserFrontmostApp'>

/** A development run has the shell's name. */
const isAssistant = (name: string) => /^(?:electron)?$|jarn/i.test(name.trim())

/** Returns the name of the app that a hold is aimed at, or null. */
export async function resolvePttTargetApp(jarn: FrontApps): Promise<string | null> {
  for (const read of [jarn.frontmostApp, jarn.lastUserFrontmostApp]) {
    const name = await read().catch(() => '')
    if (name && !isAssistant(name)) return name
  }
  return null
}
