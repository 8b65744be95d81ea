import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { parse } from 'ini'
import { asObject, textOr } from '../../../shared/util/json.ts'

export const firefoxFolder = (home: string): string => join(home, 'Library', 'Application Support', 'Firefox')

/** The folder of the profile that Firefox opens by default. */
export async function firefoxProfileFolder(home: string): Promise<string | undefined> {
  const sections = Object.entries(
    parse(await readFile(join(firefoxFolder(home), 'profiles.ini'), 'utf8').catch(() => '')),
  )
  const named = (prefix: string) =>
    sections.filter(([name]) => name.startsWith(prefix)).map(([, keys]) => asObject(keys) ?? {})
  const profiles = named('Profile').filter(({ Path }) => Path)
  const profile = profiles.find(({ Default }) => Default === '1') ?? profiles[0]
  const path = textOr(named('Install').find(({ Default }) => Default)?.Default ?? profile?.Path, '')
  return path ? resolve(firefoxFolder(home), path) : undefined
}
