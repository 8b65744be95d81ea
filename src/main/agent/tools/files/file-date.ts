import { readBytes, statOf } from './disk.ts'

const PICTURE = /\.(?:jpe?g|heic|heif|tiff?|png|webp|dng)$/i
/** Cameras write their data in front of the picture. */
const HEAD_BYTES = 128 * 1024
/** How cameras write a time. The earliest in a picture is when it was taken; others tell of changes. */
const CAMERA_TIME = /(\d{4}):([01]\d):([0-3]\d) ([0-2]\d:[0-5]\d):[0-5]\d\0/g

const pad = (value: number) => String(value).padStart(2, '0')

/** "2024-08-02 10:14": when a picture was taken, or else when the file was last changed. Empty when it can't be read. */
async function fileDate(path: string): Promise<string> {
  const stats = await statOf(path)
  // The system would download a file that is only in the cloud.
  const isInCloudOnly = !!stats && stats.size > 0 && stats.blocks === 0
  const head = PICTURE.test(path) && !isInCloudOnly ? await readBytes(path, HEAD_BYTES) : null
  const [taken] = [...(head?.toString('latin1') ?? '').matchAll(CAMERA_TIME)]
    .map(([, year, month, day, time]) => `${year}-${month}-${day} ${time}`)
    .filter((each) => !each.startsWith('0000'))
    .sort()
  const changed = taken ? undefined : stats?.mtime
  if (!changed) return taken ?? ''
  const day = [changed.getFullYear(), pad(changed.getMonth() + 1), pad(changed.getDate())].join('-')
  return `${day} ${pad(changed.getHours())}:${pad(changed.getMinutes())}`
}

/** Adds its date to the line of each file. Folders and remarks stay as they are. */
export const withDates = (lines: readonly string[], pathOf: (line: string) => string): Promise<string[]> =>
  Promise.all(
    lines.map(async (line) =>
      /^…|\/$/.test(line) ? line : `${line}  ${await fileDate(pathOf(line))}`.trimEnd(),
    ),
  )
