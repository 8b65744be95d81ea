import { STORAGE, STORAGE_PATH } from './bridge-script.ts'

const { apply } = Reflect
const { getItem, setItem, removeItem } = Storage.prototype

/**
 * Fills this page's local storage with what all pages have stored, and sends its changes. Returns the function
 * that takes the changes of all pages, in the order in which the main process received them.
 */
export function shareStorage(send: (message: unknown[]) => void) {
  const storage = localStorage
  // A change of this page that has not come back yet is newer than any that arrives before it.
  const underWay: Record<string, number> = Object.create(null)

  function write(key: string, value: string | null) {
    if (value === null) apply(removeItem, storage, [key])
    else apply(setItem, storage, [key, value])
  }

  function change(key: string, value: string | null) {
    if (apply(getItem, storage, [key]) === value) return
    write(key, value)
    underWay[key] = (underWay[key] ?? 0) + 1
    send([STORAGE.change, key, value])
  }

  send([STORAGE.follow, load(storage)])
  Storage.prototype.setItem = function (key, value) {
    if (this === storage) change(`${key}`, `${value}`)
    else apply(setItem, this, [key, value])
  }
  Storage.prototype.removeItem = function (key) {
    if (this === storage) change(`${key}`, null)
    else apply(removeItem, this, [key])
  }

  return (key: string, value: string | null, isOwn: boolean) => {
    if (isOwn) underWay[key]!--
    else if (!underWay[key]) write(key, value)
  }
}

/** Synchronous, because the page's scripts read the storage at once. Returns the revision. */
function load(storage: Storage): number {
  const request = new XMLHttpRequest()
  request.open('GET', STORAGE_PATH, false)
  request.send()
  const [revision, entries] = JSON.parse(request.responseText)
  storage.clear()
  for (const [key, value] of entries) storage.setItem(key, value)
  return revision
}
