import type { Commit } from './git-reads.ts'

const SHORT_ID = 7
/** Up to the minute. */
const TIME_CHARS = 16

/** One line for each commit, with its page when the repository ("owner/name") is on GitHub. */
export const commitLines = (commits: readonly Commit[], githubRepo?: string): string =>
  commits
    .map(({ sha, at, author, subject }) => {
      const time = at ? `${new Date(at).toISOString().slice(0, TIME_CHARS)}Z` : ''
      const page = githubRepo ? ` https://github.com/${githubRepo}/commit/${sha}` : ''
      return `${sha.slice(0, SHORT_ID)} ${time} ${author}: ${subject}${page}`
    })
    .join('\n')
