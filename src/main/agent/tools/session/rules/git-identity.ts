/**
 * Finds the user.name and user.email values that a shell line sets through git config, and builds
 * a refusal for values that match neither the user's words nor the signed-in GitHub account.
 * identityRefusal takes the sets from gitIdentitySets, keeps the foreign ones and returns
 * undefined when none are left.
 */
const SET_IDENTITY =
  /\bgit\s+config(?:\s+(?:--(?:global|system|local|worktree)|--file(?:=|\s+)\S+))*(?:\s+--(?:replace-all|add))?\s+user\.(name|email)\s+(?:"([^"]*)"|'([^']*)'|([^\s;&|]+))/gi
const NO_REPLY = 'users.noreply.github.com'

export interface GitHubAccount {
  login: string
  name: string | null
  id: number | null
  email: string | null
}

interface IdentitySet {
  key: string
  value: string
}

export function gitIdentitySets(line: string): IdentitySet[] {
  // The value comes from whichever of the three quoting groups matched, and an empty one is
  // dropped. "git config user.email && ls" gives no set, because a bare value can't begin with
  // "&".
  return [...line.matchAll(SET_IDENTITY)].flatMap(([, key, double, single, bare]) => {
    const value = (double ?? single ?? bare ?? '').trim()
    return value ? { key: key!.toLowerCase(), value } : []
  })
}

const comparable = (text: string) => text.normalize('NFKC').trim().toLowerCase()
const plainAddress = ({ login }: GitHubAccount) => `${login}@${NO_REPLY}`
const numberedAddress = ({ login, id }: GitHubAccount) => id !== null && `${id}+${login}@${NO_REPLY}`

/** Refuses a line that gives the user a git name or address which neither they nor their account show. */
export function identityRefusal(
  line: string,
  { said, gh }: { said: string; gh: GitHubAccount | null },
): string | undefined {
  // Without an account the record is empty, so only the user's own words can clear a value.
  const known: Record<string, readonly (string | null | false)[]> = gh
    ? { name: [gh.name, gh.login], email: [gh.email, numberedAddress(gh), plainAddress(gh)] }
    : {}
  const foreign = gitIdentitySets(line).filter(({ key, value }) => {
    const wanted = comparable(value)
    return (
      !comparable(said).includes(wanted) && !known[key]?.some((each) => each && comparable(each) === wanted)
    )
  })
  if (foreign.length === 0) return undefined
  const sets = foreign.map(({ key, value }) => `user.${key} "${value}"`).join(', ')
  const advice = gh
    ? `the signed-in GitHub account is ${gh.login}${gh.name ? ` (${gh.name})` : ''}: use its name and ${numberedAddress(gh) || plainAddress(gh)}, or ask the user`
    : `read the signed-in GitHub account first (gh api user: its name and id+login@${NO_REPLY}), or ask the user for their name and email`
  return `this sets a git identity no source shows is the user's (${sets}); nothing ran. ${advice}`
}
