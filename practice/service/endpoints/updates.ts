import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import querystring from 'node:querystring'
import { pipeline } from 'node:stream/promises'
import { open } from '../../../service/http/endpoint.ts'
import { Refusal } from '../../../service/http/refusal.ts'

/** Which files belong to which feed; the first kind is the one that a client without a choice takes. */
const FEEDS = new Map([
  ['latest-mac.yml', ['.zip', '.dmg']],
  ['latest.yml', ['.exe']],
])

const versionIn = (name: string) => /\d+\.\d+\.\d+(?:-(?:alpha|beta|rc)(?:\.\d+)*)?/.exec(name)?.[0]

async function sha512(path: string) {
  const hash = createHash('sha512')
  await pipeline(createReadStream(path), hash)
  return hash.digest('base64')
}

/** Announces the version whose file was put into the folder last. */
async function buildFeed(folder: string, names: string[], endings: string[]): Promise<string | undefined> {
  const files = await Promise.all(
    names
      .filter((name) => versionIn(name) && endings.some((ending) => name.endsWith(ending)))
      .map(async (name) => {
        const { size, mtime } = await stat(join(folder, name))
        return { name, size, mtime }
      }),
  )
  const newest = files.sort((a, b) => b.mtime.getTime() - a.mtime.getTime())[0]
  if (!newest) return undefined
  const version = versionIn(newest.name)
  const kind = ({ name }: { name: string }) => endings.findIndex((ending) => name.endsWith(ending))
  const release = await Promise.all(
    files
      .filter(({ name }) => versionIn(name) === version)
      .sort((a, b) => kind(a) - kind(b))
      .map(async ({ name, size }) => ({ url: name, sha512: await sha512(join(folder, name)), size })),
  )
  const { stringify } = await import('yaml')
  return stringify({
    version,
    files: release,
    path: release[0]!.url,
    sha512: release[0]!.sha512,
    releaseDate: newest.mtime.toISOString(),
  })
}

/** The files of the folder "updates", and a feed made of them unless one lies there. */
export const GET = open(async ({ url }, { settings }) => {
  const folder = join(settings.folder, 'updates')
  const wanted = querystring.unescape(url.pathname.slice('/updates/'.length))
  const names = await readdir(folder).catch((): string[] => [])
  // Only a name that the folder lists is ever opened.
  if (names.includes(wanted)) {
    const path = join(folder, wanted)
    const headers = {
      'content-type': 'application/octet-stream',
      'content-length': String((await stat(path)).size),
    }
    return { headers, body: createReadStream(path) }
  }
  const feed = await buildFeed(folder, names, FEEDS.get(wanted) ?? [])
  if (!feed) throw new Refusal(404, 'no_such_file', `There is no update file "${wanted}".`)
  return { headers: { 'content-type': 'text/yaml' }, body: feed }
})
