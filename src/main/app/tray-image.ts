import type { SystemImage } from '../../platform/images.ts'
import type { Platform } from '../../platform/platform.ts'

const FILE = 'trayTemplate.png'

/** The same picture at twice its size, for when no file is found. */
const FALLBACK_TRAY_PNG_BASE64 =
  'iVBORw0KGgoAAAANSUhEUgAAACQAAAAkBAMAAAATLoWrAAAAMFBMVEVMaXEAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAACbsZG/AAAAD3RSTlMAJxzCs9Hr+FiJ3TVJbAzf2ytKAAAACXBIWXMAAFiVAABYlQHZbTfTAAAA9ElEQVQoz2NgIBZINKKzhP//N0RlMeb///9NAIXF/B8IDBiQWfIgxkcGZFY/iPGt/v//7/kg1g+YEAL8gClHgI8wQxHAAGo1AkCcY48s9AUkwoOq8QBQiBVVKAAotB9V6DdQaD6QdlL5DyN/Qk1XYPoPIz8DhdYDaQaG/zDyF1CoHlXoOwOEg6TxP1QVkvHfoWYhgV/o/oHYOB/sWxAB9v9PmOsvdP3/v4IX5nqwHy8w7L3NwAvzIzgkfiowMDDNh4UEgz+IVXLnrDs8vBieIlsYBxZiikeIfFWAJIUnCCE/WII5ChOJQSSnnVag2F48m4F4AACG53d2AXt5jAAAAABJRU5ErkJggg=='

type TrayPlatform = Pick<Platform, 'application' | 'images' | 'os'>

export function trayIconCandidates({ application, os: { path } }: TrayPlatform): string[] {
  const { application: source, resources } = application.paths
  return [
    // The system can't read pictures out of the packed archive.
    path.join(resources, 'app.asar.unpacked', 'resources'),
    path.join(source, 'resources'),
    path.join(path.dirname(source), 'resources'),
    path.join(resources, 'resources'),
    resources,
  ].map((folder) => path.join(folder, FILE))
}

function fallbackTrayImage({ images, os }: TrayPlatform): SystemImage | null {
  try {
    const png = Buffer.from(FALLBACK_TRAY_PNG_BASE64, 'base64')
    return images.fromPng(png, { scaleFactor: 2, template: os.name === 'darwin' })
  } catch {
    return null
  }
}

/** The tray's icon; null when there is no picture at all. */
export function trayImage(platform: TrayPlatform): SystemImage | null {
  for (const file of trayIconCandidates(platform)) {
    const image = platform.images.fromFile(file)
    if (image) return image
  }
  return fallbackTrayImage(platform)
}
