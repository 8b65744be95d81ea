import { escapeRegExp, wholeWords } from '../../../shared/util/phrase-pattern.ts'
import { wordSet } from '../../../shared/util/words.ts'
import type { RemoteHost } from './remote-host.ts'

/** Words of machine names that tell no machine from another. */
const GENERIC = wordSet(
  'box machine server mac macbook imac mini studio air pro computer laptop desktop host local lan home work the old new linux ubuntu debian windows',
)
/** "The shop server" is more often a program of the project "shop" than a machine. */
const PROJECT_WORDS = wordSet(
  'admin api app backend blog build client dashboard data demo dev docs frontend mobile prod production shop site staging store test web website',
)
const MACHINE = 'box|machine|server|mac|computer|host|vm'
const MACHINE_CUE =
  /\b(?:ssh|remote(?:ly)?|tailscale|uptime|other (?:machine|computer|mac)|log(?:ged)? in(?:to)?)\b/i

function mentionOf(goal: string, name: string): string | undefined {
  if (wholeWords(name).test(goal)) return name
  const words = name
    .toLowerCase()
    .split(/[-_.]+/)
    .filter((word) => word.length >= 3 && !GENERIC.has(word) && !/^\d+$/.test(word))
  for (const word of words) {
    const [found = ''] =
      new RegExp(
        String.raw`\b(?:the|my|our|on|to|from|that)\s+(?:(?:mac|macbook|linux|ubuntu|windows|home|work|old|new|other)\s+)?${escapeRegExp(word)}\b(?:\s+(?:${MACHINE})\b)?`,
        'i',
      ).exec(goal) ?? []
    const isMachine = / (?:box|machine|mac|computer|host|vm)$/i.test(found) || MACHINE_CUE.test(goal)
    if (found && (isMachine || !PROJECT_WORDS.has(word))) return found.trim()
  }
  return undefined
}

/** The machines that the goal names, also by a word of their name ("my build box"). */
export const hostsNamedInGoal = (goal: string, hosts: readonly RemoteHost[]): RemoteHost[] =>
  hosts.flatMap((host) => {
    const mentionedAs = mentionOf(goal, host.name)
    return mentionedAs ? [{ ...host, mentionedAs }] : []
  })
