/** Who commits in a repository, by the settings `user.name` and `user.email`. Both are empty when git knows neither. */
export interface GitUser {
  name: string
  email: string
}

/** Prints the settings as `parseGitUser` reads them. Git fails when there are none. */
export const READ_GIT_USER = ['config', '--null', '--get-regexp', String.raw`^user\.(name|email)$`]

export function parseGitUser(output: string): GitUser {
  const entries = output.split('\0').map((entry) => entry.split('\n'))
  // The last value of a setting is the one that counts.
  const last = (wanted: string) => entries.findLast(([key]) => key === wanted)?.[1]?.trim() ?? ''
  return { name: last('user.name'), email: last('user.email') }
}

const isSame = (given: string, own: string): boolean => !!own && given.toLowerCase() === own.toLowerCase()

/** One of both is enough: GitHub writes another address into what it merges. Without a known user, every author counts. */
export const isGitUser = (user: GitUser, author: GitUser): boolean =>
  (!user.name && !user.email) || isSame(author.name, user.name) || isSame(author.email, user.email)

/** The text as a pattern of `git log --basic-regexp`, in which a "\\" before most other characters has a meaning. */
const literal = (text: string): string => text.replace(/[\\.*[^$]/g, String.raw`\$&`)

/** Lets `git log` choose the commits for which `isGitUser` is true. */
export const authoredBy = ({ name, email }: GitUser): string[] => {
  const patterns = [name && `^${literal(name)} <`, email && `<${literal(email)}>`].filter(Boolean)
  const authors = patterns.map((pattern) => `--author=${pattern}`)
  return authors.length > 0 ? ['--basic-regexp', '--regexp-ignore-case', '--no-mailmap', ...authors] : []
}
