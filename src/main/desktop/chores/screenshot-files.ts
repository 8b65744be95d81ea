/*
 * Names and saves screenshots, and describes their folder in words. Saving captures first, then
 * creates the folder, then tries numbered names until a write succeeds. Capturing, file access and
 * the clock are passed in, and what they throw comes back as an error result.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import { messageOf } from '../../../shared/util/message-of.ts'

/**
 * The name without a number counts as the first attempt, so the last one tried ends in "(50)".
 */
const NAME_ATTEMPTS = 50

const two = (value: number) => String(value).padStart(2, '0')

/** The name that the system's own shortcut would give. */
export function screenshotFileName(time: Date, platform: SystemName): string {
  const date = `${time.getFullYear()}-${two(time.getMonth() + 1)}-${two(time.getDate())}`
  const [hour, minute, second] = [time.getHours(), two(time.getMinutes()), two(time.getSeconds())]
  // `hour % 12` is 0 at midnight and at noon, and `|| 12` turns that into 12: hour 0 gives 12 AM,
  // hour 12 gives 12 PM and hour 21 gives 9 PM.
  return platform === 'darwin'
    ? `Screenshot ${date} at ${hour % 12 || 12}.${minute}.${second} ${hour < 12 ? 'AM' : 'PM'}.png`
    : `Screenshot ${date} ${two(hour)}${minute}${second}.png`
}

export interface SaveScreenshotDeps {
  capturePng(): Promise<Uint8Array | null | undefined>
  folder(): Promise<string> | string
  mkdir(folder: string): Promise<unknown>
  /** Only its last path component is used. */
  name?: string
  now(): Date
  platform: SystemName
  join(folder: string, name: string): string
  /** Rejects with the code EEXIST when the file exists. */
  writeFile(path: string, bytes: Uint8Array): Promise<void>
}

export async function saveScreenshot(
  deps: SaveScreenshotDeps,
): Promise<{ ok: true; path: string; folder: string } | { ok: false; error: string }> {
  try {
    const bytes = await deps.capturePng()
    // Stops before the folder is created, so a failed capture leaves nothing behind.
    if (!bytes?.length) return { ok: false, error: 'capture-failed' }
    const folder = await deps.folder()
    await deps.mkdir(folder)
    // Splits at both kinds of slash on every platform, so `../../.ssh/key.PNG` leaves `key.PNG`. A
    // name that ends in a slash leaves nothing, and the default name is used.
    const given = deps.name?.split(/[\\/]/).at(-1)?.trim()
    // The ending is taken off so that the number can go before it, as in `key (2).png`.
    const base = (given || screenshotFileName(deps.now(), deps.platform)).replace(/\.png$/i, '')
    for (let attempt = 1; attempt <= NAME_ATTEMPTS; attempt++) {
      const path = deps.join(folder, `${base}${attempt > 1 ? ` (${attempt})` : ''}.png`)
      try {
        await deps.writeFile(path, bytes)
        return { ok: true, path, folder }
      } catch (error) {
        // Only a taken name is worth another attempt. Other errors go to the outer catch, which
        // returns their message.
        if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
      }
    }
    return { ok: false, error: 'name-taken' }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** The folder in words that can be spoken. */
export function screenshotFolderLabel(folder: string, home: string, platform: SystemName): string {
  const separator = platform === 'win32' ? '\\' : '/'
  // The separator after the home folder keeps `/homework` from counting as part of `/home`.
  const isInHome = folder.toLowerCase().startsWith(`${home}${separator}`.toLowerCase())
  const parts = isInHome ? folder.slice(home.length).split(separator).filter(Boolean) : []
  const last = parts.at(-1)
  if (!last) return 'your screenshots folder'
  if (parts.length === 1) return last === 'Desktop' ? 'your Desktop' : `your ${last} folder`
  return parts.join('/') === 'Pictures/Screenshots' ? 'Pictures, in Screenshots' : last
}
