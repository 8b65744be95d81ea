import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Hands the helper a screenshot as a file that only the user can read, and deletes it afterwards. */
export async function withScreenshotFile<Result>(
  prefix: string,
  jpeg: Uint8Array,
  use: (path: string) => Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), prefix))
  try {
    const path = join(folder, 'screen.jpg')
    await writeFile(path, jpeg, { mode: 0o600 })
    return await use(path)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
