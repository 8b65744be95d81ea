import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, statfsSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect } from 'vitest'
import { soon } from './soon.testing.ts'

/** The file system uses memory only for what is written. */
const ROOMY = 'size=4g'

/** A folder that can have a file system of its own, which a test then fills. Only root can mount one. */
export function diskForTests() {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-disk-'))
  const mount = (...options: string[]) => spawnSync('mount', [...options, folder]).status === 0
  let mounted = false
  afterAll(() => {
    if (mounted) spawnSync('umount', [folder])
    rmSync(folder, { recursive: true })
  })

  return {
    folder,
    mount(): void {
      mounted = mount('-t', 'tmpfs', '-o', ROOMY, 'jarn-disk')
    },
    isMounted: () => mounted,
    fill: () =>
      soon(() => {
        const { blocks, bfree, bsize } = statfsSync(folder)
        return mount('-o', `remount,size=${(blocks - bfree) * bsize}`)
      }).toBe(true),
    makeRoom: () => expect(mount('-o', `remount,${ROOMY}`)).toBe(true),
  }
}
