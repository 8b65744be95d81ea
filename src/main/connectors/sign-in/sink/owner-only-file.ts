import type { OperatingSystem } from '../../../../platform/operating-system.ts'

/** The file may be readable by other accounts of this computer. */
export class OwnerOnlyError extends Error {}

interface WindowsUser {
  name: string
  sid: string
}

/** Whether a listing of a file's rights by icacls names this user and nobody else. */
export function aclIsOwnerOnly(listing: string, path: string, user: WindowsUser): boolean {
  const own = [user.name.toLowerCase(), user.sid.toLowerCase()]
  const principals = listing.split('\n').flatMap((text) => {
    let line = text.trim().toLowerCase()
    if (line.startsWith(path.toLowerCase())) line = line.slice(path.length).trim()
    const rights = line.indexOf(':(')
    return rights > 0 ? line.slice(0, rights) : []
  })
  const isOwn = (principal: string) => own.some((id) => principal === id || principal.endsWith(` ${id}`))
  return principals.length > 0 && principals.every(isOwn)
}

/** On Windows, takes every other account's rights to the file away. Other systems have the file's mode for that. */
export async function restrictToCurrentUser(
  path: string,
  os: Pick<OperatingSystem, 'name' | 'path' | 'run'>,
  environment = process.env,
): Promise<void> {
  if (os.name !== 'win32') return
  const folder = os.path.join(environment.SystemRoot || 'C:\\Windows', 'System32')
  async function run(tool: string, args: string[], problem: string): Promise<string> {
    const result = await os.run(os.path.join(folder, tool), args).catch(() => null)
    if (result?.code !== 0) throw new OwnerOnlyError(problem)
    return result.stdout
  }

  const unknownUser = 'Could not read the signed-in Windows user, so the file was not made private.'
  const row = await run('whoami.exe', ['/user', '/fo', 'csv', '/nh'], unknownUser)
  const [, name, sid] = /"([^"]+)","([^"]+)"/.exec(row) ?? []
  if (!name || !sid) throw new OwnerOnlyError(unknownUser)
  const refused = 'Windows refused to make the file private to you.'
  await run('icacls.exe', [path, '/inheritance:r', '/grant:r', `*${sid}:F`, '/q'], refused)
  const listing = await run('icacls.exe', [path], refused)
  if (!aclIsOwnerOnly(listing, path, { name, sid }))
    throw new OwnerOnlyError('The file is still readable by another Windows account.')
}
