/*
 * Finds the picture for the tray icon. It tries the candidate paths in order and takes the first
 * that loads, then falls back to a picture embedded in the code, so a damaged installation can
 * still show an icon.
 */
import type { SystemImage } from '../../platform/images.ts'
import type { Platform } from '../../platform/platform.ts'
import { resourceCandidates } from '../surfaces/resource-files.ts'

const FILE = 'trayTemplate.png'

/** The icon at twice its size, used when no file is found. */
const FALLBACK_TRAY_PNG_BASE64 =
  'iVBORw0KGgoAAAANSUhEUgAAACQAAAAkBAMAAAATLoWrAAAAMFBMVEVMaXEAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAACbsZG/AAAAD3RSTlMAM7fynRmMCeNwYkV62CppvrQfAAAACXBIWXMAABYlAAAWJQFJUiTwAAABDUlEQVQokaWRvUoDQRSFj5A1CSLaWi0EO4u8QGQXX2DTWCdvEGtBtDeg1haWlhErrdPYKVhY5hHW3YkxCbpHZubujyNi4SnOXD6Yy73nAr/rdsclK+Smg1bJvoOa5LmD6pPPA7eZn+BPVL+Pppfffh62STK9LsnamSbk/KZAkSXkrDJmrlDQVUG4sMQLSqS67j/Kog0y3W+LnQAYhzH5hp5YVusgyEbkKzbElrECk8cq+vAJJgPyHcdiM4MicomR2DRHbOkBtJWokEWDKtK9gsys2JctFrHCOPR1+QIc6TepdQCs6zLteibZJ3tok8TcJKvk5Hdl91OJ0HvIydDGpbW19xyo3e2LH9f9r74ASVITu+DZxDkAAAAASUVORK5CYII='

type TrayPlatform = Pick<Platform, 'application' | 'images' | 'os'>

function fallbackTrayImage({ images, os }: TrayPlatform): SystemImage | null {
  try {
    const png = Buffer.from(FALLBACK_TRAY_PNG_BASE64, 'base64')
    // A scale factor of 2 halves the displayed size, so 36 pixels show as 18. Only macOS gets a
    // template image, which the system recolours to suit the menu bar.
    return images.fromPng(png, { scaleFactor: 2, template: os.name === 'darwin' })
  } catch {
    // A picture that can't be decoded must not stop the tray from being created, so the failure
    // becomes null.
    return null
  }
}

/** The tray's icon; null when there is no picture at all. */
export function trayImage(platform: TrayPlatform): SystemImage | null {
  for (const file of resourceCandidates(platform, FILE)) {
    const image = platform.images.fromFile(file)
    // A file that gives no image is passed over and the next candidate is tried.
    if (image) return image
  }
  return fallbackTrayImage(platform)
}
