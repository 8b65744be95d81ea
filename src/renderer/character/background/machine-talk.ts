/*
 * Matches the words for a machine against the granted hosts, withdraws those grants and words the
 * reply.
 */
import { listWords } from '../../../shared/util/words.ts'
import { hostMatches } from '../ask-kinds/background/machines.ts'

/**
 * A leading "all" or a plural ending takes every host; "build machine" has neither, so
 * `hostMatches` decides.
 */
const EVERY_RE = /^(?:all|every|any)\b|(?:machines|computers|hosts|servers)$/i

type Grants = Pick<Window['jarn'], 'getBackgroundHostGrants' | 'forgetBackgroundHostGrant'>

/** Takes back the yes for the machines that are meant, and returns what Jarn says then. */
export async function forgetMachines(jarn: Grants, named: string): Promise<string> {
  const grants = await jarn.getBackgroundHostGrants()
  const hosts = grants
    .map(({ host }) => host)
    .filter((host) => EVERY_RE.test(named) || hostMatches(host, named))
  if (hosts.length === 0)
    return `There is no standing yes for ${named}, so I already ask before looking around there.`
  // One at a time: a rejection ends the loop with earlier hosts already forgotten.
  for (const host of hosts) await jarn.forgetBackgroundHostGrant(host)
  return `Done. I will ask again before looking around on ${listWords(hosts)}.`
}
