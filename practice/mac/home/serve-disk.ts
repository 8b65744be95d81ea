/*
 * Lets a page work with the disk over HTTP. A request with a `watch` parameter gets a stream of
 * change events, and any other needs the disk header and a JSON body that names a disk method and
 * its arguments. An error thrown before the head is sent becomes a 400 with its message as plain
 * text.
 */
import { watch } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { json } from 'node:stream/consumers'
import { DISK_HEADER, type DiskCall, type ServedDisk } from '../apps/disk.ts'

/** Sends one server-sent event at once, and one for each change of the folder's entries. */
function streamChanges(disk: ServedDisk, folder: string, response: ServerResponse) {
  if (disk.find(folder)?.kind !== 'folder') throw new Error('Not a directory')
  const notify = () => response.write('data: changed\n\n')
  // Watch callbacks run on a later turn, so none can write before the head below. Without an error
  // listener, a failing watcher would throw outside the request.
  const watcher = watch(folder, { persistent: false }, notify).on('error', notify)
  response.writeHead(200, { 'content-type': 'text/event-stream' }).on('close', () => watcher.close())
  notify()
}

/** Answers the screen page's calls to the disk. */
export async function serveDisk(
  disk: ServedDisk,
  url: URL,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  try {
    const folder = url.searchParams.get('watch')
    if (folder !== null) return streamChanges(disk, folder, response)
    if (!request.headers[DISK_HEADER]) throw new Error('Permission denied')
    const { name, args } = (await json(request)) as DiskCall
    // Own properties only, so an inherited name such as `toString` is refused.
    if (!Object.hasOwn(disk, name)) throw new Error('Invalid argument')
    const result = await (disk[name] as (...args: string[]) => unknown)(...args)
    // `JSON.stringify(undefined)` gives no text, so a method without a result is answered with
    // `null`.
    response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(result ?? null))
  } catch (error) {
    response.writeHead(400, { 'content-type': 'text/plain; charset=utf-8' }).end((error as Error).message)
  }
}
