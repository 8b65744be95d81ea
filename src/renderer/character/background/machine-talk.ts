import { imperativeOf } from '../../../shared/asks/imperative.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { listWords } from '../../../shared/util/words.ts'

const ASK_CHARS = 200
const MACHINE_RE = phrase`\b(?:machines?|box|boxes|servers?|computers?|hosts?|laptop|ssh|mac mini|mac studio|macbook|imac)\b`
/** "Forget the build machine", "ask me before you look around on the server" */
const FORGET_FORMS = [
  phrase`^forget (?:about )?(?:the yes (?:for|to) )?(?!that\b|about\b|what\b|how\b|where\b)(.{2,60})$`,
  phrase`^ask(?: me)?(?: again)? before (?:you )?look(?:ing)?(?: around)? (?:on|at|in) (.{2,60})$`,
  phrase`^(?:don't|do not|stop|never) look(?:ing)?(?: around)? (?:on|at|in) (.{2,60}?) (?:any more |anymore )?without asking$`,
  phrase`^(?:take back|revoke|remove) (?:my|the|your) (?:yes|permission|access) (?:for|to|on) (.{2,60})$`,
]
const FILLERS = new Set(['mac', 'machine', 'box', 'the', 'my', 'our'])

/** The machine at which tasks may no longer look without asking; null when the ask is about none. */
export function forgetMachineAsk(ask: string): string | null {
  const said = imperativeOf(ask)
  if (said.length > ASK_CHARS || !MACHINE_RE.test(said)) return null
  const named = FORGET_FORMS.map((form) => form.exec(said)?.[1]).find(Boolean) ?? ''
  return (
    named
      .replace(/^(?:the|my|our)\s+/i, '')
      .replace(/\s+(?:over|via|through) ssh$/i, '')
      .trim() || null
  )
}

function isMeant(host: string, named: string): boolean {
  if (/^(?:all|every|any)\b/i.test(named) || /(?:machines|computers|hosts|servers)$/i.test(named)) return true
  const bare = host.toLowerCase().replace(/^.*@/, '')
  const words = named
    .toLowerCase()
    .split(/[^a-z\d.-]+/)
    .filter((word) => word.length > 1 && !FILLERS.has(word))
  return (
    bare === named.toLowerCase() || words.some((word) => word === bare || bare.split(/[-.]/).includes(word))
  )
}

type Grants = Pick<Window['jarn'], 'getBackgroundHostGrants' | 'forgetBackgroundHostGrant'>

/** Takes back the yes for the machines that are meant, and returns what Jarn says then. */
export async function forgetMachines(jarn: Grants, named: string): Promise<string> {
  const grants = await jarn.getBackgroundHostGrants()
  const hosts = grants.map(({ host }) => host).filter((host) => isMeant(host, named))
  if (hosts.length === 0)
    return `There is no standing yes for ${named}, so I already ask before looking around there.`
  for (const host of hosts) await jarn.forgetBackgroundHostGrant(host)
  return `Done. I will ask again before looking around on ${listWords(hosts)}.`
}
