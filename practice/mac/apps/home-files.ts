/** The home folder as the screen's page reaches it, through the server that served the page. */
import { DISK_HEADER, DISK_PATH, type Disk, type DiskCall } from './disk.ts'
import { FileTree } from './file-tree.ts'

// The request is synchronous, so an app has finished a file operation when its click or key event returns.
function remote<Name extends keyof Disk>(name: Name): Disk[Name] {
  return ((...args: string[]) => {
    const request = new XMLHttpRequest()
    request.open('POST', DISK_PATH, false)
    request.setRequestHeader(DISK_HEADER, '1')
    request.send(JSON.stringify({ name, args } satisfies DiskCall))
    if (request.status !== 200) throw new Error(request.responseText)
    return JSON.parse(request.responseText)
  }) as Disk[Name]
}

export const files = new FileTree({
  home: remote('home'),
  find: remote('find'),
  list: remote('list'),
  read: remote('read'),
  readPdf: remote('readPdf'),
  write: remote('write'),
  makeFolder: remote('makeFolder'),
  copy: remote('copy'),
  move: remote('move'),
  remove: remote('remove'),
})

/** Calls the listener when the watch has begun and whenever the folder's entries change. Returns an unsubscribe function. */
export function watchFolder(path: string, listener: () => void): () => void {
  const changes = new EventSource(`${DISK_PATH}?${new URLSearchParams({ watch: path })}`)
  changes.onmessage = listener
  return () => changes.close()
}
