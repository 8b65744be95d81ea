import { mkdir, stat } from 'node:fs/promises'
import { join, relative, resolve } from 'node:path'
import { expandHome } from '../../../shared/util/expand-home.ts'
import { normText } from '../../../shared/util/norm-text.ts'

const PATH_MAX = 1024
const NAMES_TRIED = 50
const SLUG_MAX = 40

const isDirectory = (path: string): Promise<boolean> =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  )

/** An existing folder inside the home folder. Null for any other path. */
export async function projectFolder(raw: string, home: string): Promise<string | null> {
  const given = raw.trim()
  if (!given || given.length > PATH_MAX) return null
  const path = resolve(home, expandHome(given, home))
  const inHome = relative(home, path)
  const isInside = inHome !== '' && !inHome.startsWith('..') && resolve(home, inHome) === path
  return isInside && (await isDirectory(path)) ? path : null
}

/** Creates an empty folder for a new project. Null when too many of the same name exist. */
export async function freshFolder(name: string, home: string): Promise<string | null> {
  const slug = normText(name).replaceAll(' ', '-').slice(0, SLUG_MAX).replace(/-$/, '') || 'new-project'
  await mkdir(join(home, 'Documents'), { recursive: true })
  for (let number = 1; number <= NAMES_TRIED; number++) {
    const path = join(home, 'Documents', number === 1 ? slug : `${slug}-${number}`)
    try {
      await mkdir(path)
      return path
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
  return null
}
