import { realpath } from 'node:fs/promises'
import { dirname, isAbsolute, join, relative, sep } from 'node:path'
import { ToolFailure } from '../services/session/failures.ts'

const leadsOut = (path: string) => path === '..' || path.startsWith(`..${sep}`) || isAbsolute(path)

/** The real path of the nearest folder that exists. */
async function realParent(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch {
    return realParent(dirname(path))
  }
}

/** Returns the path relative to the vault. Throws for one that leads out of it, also through a link. */
export async function pathInVault(vault: string, path: string): Promise<string> {
  const inner = relative(vault, isAbsolute(path) ? path : join(vault, path))
  const real = relative(await realParent(vault), await realParent(join(vault, inner)))
  if (path.includes('\0') || leadsOut(inner) || leadsOut(real))
    throw new ToolFailure('That path is not in the Obsidian vault.')
  return inner
}
