import { existsSync, renameSync } from 'node:fs'
import { join, parse } from 'node:path'

/** Moves an entry into the practice Mac's Trash, under a name that is free there. */
export function moveToTrash(path: string, home: string): void {
  const { base, name, ext } = parse(path)
  let target = join(home, '.Trash', base)
  for (let number = 2; existsSync(target); number++) target = join(home, '.Trash', `${name} ${number}${ext}`)
  renameSync(path, target)
}
