/*
 * Unpacks a zip file entry by entry. Each entry is counted against the limits, then checked
 * against the destination folder, and only then written. Symbolic links are collected on the way
 * and created after the archive is closed. An error stops the work and leaves what was already
 * written, so the caller has to clean up.
 */
import { createWriteStream } from 'node:fs'
import { mkdir, symlink } from 'node:fs/promises'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { openPromise } from 'yauzl'

const ENTRIES_MAX = 300_000
const BYTES_MAX = 8 * 1024 ** 3
/** What macOS puts beside the content. */
const MAC_EXTRAS = /(?:^|\/)(?:__MACOSX(?:\/|$)|\.DS_Store$)/

/**
 * Unix modes keep the file type in their top bits; the mask isolates them, to tell a link from a
 * regular file.
 */
const [KIND, LINK] = [0o170000, 0o120000]

const isInside = (folder: string, path: string) => path === folder || path.startsWith(folder + sep)

/** Unpacks a zip file into an empty folder, and writes nothing outside of it. */
export async function unzip(archive: string, folder: string, signal?: AbortSignal): Promise<void> {
  const zip = await openPromise(archive)
  /** Made last, so that no file is written through one. */
  const links: { path: string; target: string }[] = []
  let entries = 0
  let bytes = 0
  try {
    for await (const entry of zip.eachEntry()) {
      signal?.throwIfAborted()
      // Counts the size that the entry declares, before anything is written. Skipped macOS extras
      // count too.
      bytes += entry.uncompressedSize
      if (++entries > ENTRIES_MAX || bytes > BYTES_MAX) throw new Error('The zip file is too large.')
      const { fileName } = entry
      if (MAC_EXTRAS.test(fileName)) continue
      const path = join(folder, fileName)
      if (!isInside(folder, resolve(path))) throw new Error(`The zip file holds an unsafe path: ${fileName}`)
      if (fileName.endsWith('/')) {
        await mkdir(path, { recursive: true })
        continue
      }
      await mkdir(dirname(path), { recursive: true })
      // The upper half of the attributes holds the Unix mode, when the archive has one. Of the
      // permissions only "executable" is kept.
      const mode = entry.externalFileAttributes >>> 16
      const content = await zip.openReadStreamPromise(entry)
      // A link's content is its target. Regular files open with wx, so a second entry of the same
      // name fails instead of overwriting the first.
      if ((mode & KIND) === LINK) links.push({ path, target: await text(content) })
      else
        await pipeline(content, createWriteStream(path, { flags: 'wx', mode: mode & 0o111 ? 0o755 : 0o644 }))
    }
  } finally {
    zip.close()
  }
  for (const { path, target } of links) {
    // For a link /p/a/l to ../b the place is /p/b, inside /p, and the link is written as ../b. A
    // target such as /etc resolves outside, and the link is left out without an error.
    const place = resolve(dirname(path), target)
    if (isInside(folder, place)) await symlink(relative(dirname(path), place) || '.', path)
  }
}
