import { fetchPublic } from '../favicons/public-fetch.ts'

const TIMEOUT_MS = 20_000
/** The site runs, but lets only its users in, or no programs. */
const GUARDED = [401, 403, 429]
/** The home page in a manifest often leads to the code or to the package, and not to a site of the project. */
const NO_SITE =
  /(?:^|\.)(?:github\.com|gitlab\.com|bitbucket\.org|npmjs\.com|pypi\.org|crates\.io|example\.(?:com|org)|localhost|local)$|^[\d.]+$|^\[/

/** Finds the project's live site among the addresses that its files name, and whether it answers. */
export async function findLiveSite(
  addresses: readonly string[],
): Promise<{ address: string; isReached: boolean } | null> {
  const site = addresses
    .flatMap((address) => URL.parse(address) ?? [])
    .find(({ hostname }) => !NO_SITE.test(hostname))
  if (!site) return null
  site.protocol = 'https:'
  const isReached = await fetchPublic(site, AbortSignal.timeout(TIMEOUT_MS)).then(
    () => true,
    ({ cause }) => GUARDED.includes(cause),
  )
  return { address: site.href, isReached }
}
