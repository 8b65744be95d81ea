const OWN_PROJECT = /\b(?:my|our) (?:current |own )?project\b/i

/** The name of the project that an ask such as "the errors in my project" means, when only one is open. */
export async function ownProject(
  ask: string,
  openProjects: (() => Promise<readonly string[]>) | undefined,
): Promise<string | undefined> {
  if (!OWN_PROJECT.test(ask)) return undefined
  const names = new Set(await openProjects?.().catch(() => []))
  return names.size === 1 ? [...names][0] : undefined
}
