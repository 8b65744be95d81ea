/*
 * Lists the subfolders of "apps" and "packages" that have a readable package.json, in sorted order
 * and with "apps" first.
 */
import { entriesOf, readText } from '../../storage/read-files.ts'
import type { PathRules } from './project-folder.ts'

const PER_GROUP = 12
const PACKAGES_MAX = 8

/** The folders of a monorepo's packages. */
export async function workspacePackages(
  { path }: Pick<PathRules, 'path'>,
  folder: string,
): Promise<string[]> {
  const found: string[] = []
  for (const group of ['apps', 'packages']) {
    const names = (await entriesOf(path.join(folder, group))).map(({ name }) => name).sort()
    const folders = names.slice(0, PER_GROUP).map((name) => path.join(folder, group, name))
    // One byte is enough, as only the presence of the manifest matters.
    const manifests = await Promise.all(folders.map((each) => readText(path.join(each, 'package.json'), 1)))
    found.push(...folders.filter((_, at) => manifests[at] !== null))
  }
  // Eight packages in "apps" leave no room for "packages".
  return found.slice(0, PACKAGES_MAX)
}
