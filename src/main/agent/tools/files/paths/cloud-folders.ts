/**
 * How many components lead from the home folder of a Mac to the folder in which a cloud's service keeps the user's files.
 * 0 for a path that belongs to none.
 */
export function cloudRootLength(parts: readonly string[]): number {
  const [library, storage, service = '', inner] = parts.map((part) => part.toLowerCase())
  if (library !== 'library' || !service || service.startsWith('.')) return 0
  // Beside the user's files, Google Drive has folders of its own.
  if (storage === 'cloudstorage') return service.startsWith('googledrive-') ? 4 : 3
  if (storage !== 'mobile documents') return 0
  if (service === 'com~apple~clouddocs') return 3
  // What an app keeps beside this folder is data that Finder doesn't show.
  return inner === 'documents' ? 4 : 0
}

/** Whether the path, below home, is one of these folders or lies in it. */
export function isInCloud(parts: readonly string[]): boolean {
  const length = cloudRootLength(parts)
  return length > 0 && parts.length >= length
}

/** Whether the path, below home, is a folder whose entries are the services, or the parts of Google Drive. */
export const listsClouds = (parts: readonly string[]): boolean =>
  /^library\/cloudstorage(?:\/googledrive-[^/]+)?$/i.test(parts.join('/'))
