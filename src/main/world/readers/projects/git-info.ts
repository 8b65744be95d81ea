import { join, resolve } from 'node:path'
import hostedGitInfo from 'hosted-git-info'
import { isDir, readText } from '../../../storage/read-files.ts'

export interface GitInfo {
  remote?: string
  branch?: string
}

/** Users with several accounts give each a host name of its own in their SSH settings. */
const SSH_HOST_ALIAS = /(?<=@github\.com)-[\w.-]+(?=:)/i

/** "owner/name" of a GitHub remote. */
export function githubSlug(address: string | undefined): string | undefined {
  const remote = address?.replace(SSH_HOST_ALIAS, '')
  // The library would also take a relative path such as "a/b" for a repository on GitHub.
  const hosted = remote && /github\.com[:/]/i.test(remote) ? hostedGitInfo.fromUrl(remote) : undefined
  return hosted?.type === 'github' ? `${hosted.user}/${hosted.project}` : undefined
}

function originUrl(config: string): string | undefined {
  let inOrigin = false
  for (const line of config.split('\n').map((each) => each.trim())) {
    if (line.startsWith('[')) inOrigin = /^\[remote\s+"origin"\]$/.test(line)
    const url = inOrigin && /^url\s*=\s*(\S+)$/.exec(line)?.[1]
    if (url) return url
  }
  return undefined
}

/** In a linked worktree, ".git" is a file that names the git folder. */
async function gitFolderOf(folder: string): Promise<string | undefined> {
  const dotGit = join(folder, '.git')
  if (await isDir(dotGit)) return dotGit
  const named = /^gitdir:\s*(.+)$/m.exec((await readText(dotGit, 4096)) ?? '')?.[1]
  return named && resolve(folder, named.trim())
}

/** The git folder that all worktrees of a repository share. */
const commonFolderOf = async (gitFolder: string): Promise<string> =>
  resolve(gitFolder, (await readText(join(gitFolder, 'commondir'), 4096))?.trim() ?? '')

/** Undefined when the folder is not the top of a checkout. Reads git's files without running git. */
export async function commonGitFolder(folder: string): Promise<string | undefined> {
  const gitFolder = await gitFolderOf(folder)
  return gitFolder && commonFolderOf(gitFolder)
}

export const originOf = async (commonFolder: string): Promise<string | undefined> =>
  originUrl((await readText(join(commonFolder, 'config'), 64_000)) ?? '')

/** Reads git's files without running git. Resolves to null when the path is not a folder. */
export async function gitInfo(folder: string): Promise<GitInfo | null> {
  if (!(await isDir(folder))) return null
  const gitFolder = await gitFolderOf(folder)
  if (!gitFolder) return {}
  const [remote, head] = await Promise.all([
    commonFolderOf(gitFolder).then(originOf),
    readText(join(gitFolder, 'HEAD'), 1024),
  ])
  return { remote, branch: /^ref:\s*refs\/heads\/(\S+)/.exec(head ?? '')?.[1] }
}
