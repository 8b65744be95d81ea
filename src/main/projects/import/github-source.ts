import { githubSlug } from '../../world/readers/projects/git-info.ts'

export interface GitHubSource {
  /** "owner/name" */
  slug: string
  name: string
  /** What git clones. */
  address: string
}

/** Reads the address of a repository on GitHub, or of one of its pages. */
export function githubSource(source: string): GitHubSource | null {
  const given = source.trim()
  const slug = /^(?:(?:https?|ssh):\/\/|git@|github\.com\/)\S+$/i.test(given)
    ? githubSlug(given.replace(/^github\.com\//i, 'https://$&').replace(/[?#].*$/, ''))
    : undefined
  const name = slug?.split('/')[1]
  if (!slug || !name) return null
  const isSsh = /^(?:ssh:|git@)/i.test(given)
  return { slug, name, address: isSsh ? given : `https://github.com/${slug}.git` }
}
