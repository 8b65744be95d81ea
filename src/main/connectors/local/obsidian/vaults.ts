import { join } from 'node:path'
import { asObject, numberOr, parseJson, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import type { FolderReader } from '../../../desktop/folder-reader.ts'

/** Returns the folders of the user's vaults: the one that is open first, then the one that was used last. */
export async function listVaults(
  reader: Pick<FolderReader, 'exists' | 'text'>,
  home: string,
): Promise<string[]> {
  const settings = await reader.text(join(home, 'Library/Application Support/obsidian/obsidian.json'))
  const known = objectsOf(Object.values(asObject(asObject(parseJson(settings ?? ''))?.vaults) ?? {}))
  const sorted = known.toSorted(
    (one, other) =>
      Number(other.open === true) - Number(one.open === true) || numberOr(other.ts, 0) - numberOr(one.ts, 0),
  )
  const vaults: string[] = []
  for (const { path } of sorted) {
    const folder = textOr(path, '')
    if (folder && (await reader.exists(folder))) vaults.push(folder)
  }
  return vaults
}
