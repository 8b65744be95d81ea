const MATCHES_MAX = 6
const APPS_MAX = 80
const INSTALLED_APP_STOP = new Set('the app for and mac desktop microsoft google apple adobe pro'.split(' '))

const normalForm = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()
const withoutSuffix = (name: string) => name.replace(/\.(?:app|exe|lnk)$/i, '').trim()

/** Jarn or another build of it. */
const isJarn = (name: string) => /^jarn(?: (?:local|dev))?$/i.test(name)

/** The installed apps that the ask names and that are not running. */
function matchingInstalledApps(
  said: string,
  installed: readonly string[],
  running: readonly string[],
): string[] {
  const ask = normalForm(said)
  const askWords = new Set(ask.split(' '))
  const skipped = new Set(running.map((name) => withoutSuffix(name).toLowerCase()))
  const matches: string[] = []
  for (const name of installed.map(withoutSuffix)) {
    if (skipped.has(name.toLowerCase()) || isJarn(name)) continue
    const form = normalForm(name)
    const words = form.split(' ').filter((word) => word.length >= 3 && !INSTALLED_APP_STOP.has(word))
    const namedWhole = form.length >= 3 && ` ${ask} `.includes(` ${form} `)
    if (!namedWhole && !(words.length > 0 && words.every((word) => askWords.has(word)))) continue
    skipped.add(name.toLowerCase())
    if (matches.push(name) === MATCHES_MAX) break
  }
  return matches
}

/**
 * The installed apps that the planner may need, those with a word of the ask first. An ask that names one app may need
 * another as well, and "what does Tomas want?" depends on which chat app the user has.
 */
export function installedAppNames(
  said: string,
  installed: readonly string[],
  running: readonly string[],
): string[] {
  const named = matchingInstalledApps(said, installed, running)
  const skipped = new Set(running.map((name) => withoutSuffix(name).toLowerCase()))
  const others = installed
    .map(withoutSuffix)
    .filter((name) => !isJarn(name) && !skipped.has(name.toLowerCase()))
  return [...new Set([...named, ...others])].slice(0, APPS_MAX)
}
